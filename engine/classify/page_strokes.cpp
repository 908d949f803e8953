/*
 * Tells the strokes 1, I, l and i apart by how those that are certain look on the same page.
 * NotePageStrokes files a word's strokes in g_strokes: as proven where the word leaves no doubt,
 * or as open with two kinds to choose from. After the last word, SettlePageStrokes compares each
 * open group with the proven outlines and returns the strokes whose reading changes; a group
 * without a clear answer stays as it was read. Settling removes nothing, so PageStrokesReset has
 * to come before the next page.
 */
#include "engine/classify/page_strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numeric>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/stroke_letter.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// How far a stroke's ink reaches to both sides of its stem's middle, from top to bottom, as parts
// of its height.
constexpr size_t kBands = 8;
using Outline = std::array<float, 2 * kBands>;

Outline OutlineOf(const Letter& letter) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  EngineVector<int> middles;
  // Only the middle third, away from the serifs at the ends. first + last is twice a row's middle,
  // so half pixels survive until the median is halved.
  for (size_t row = rows.size() / 3; row < rows.size() * 2 / 3; ++row) {
    if (rows[row].HasInk()) middles.push_back(rows[row].first + rows[row].last);
  }
  const float middle = middles.empty() ? static_cast<float>(letter.box.MiddleX())
                                       : static_cast<float>(Median(middles)) / 2;
  const auto height = static_cast<float>(rows.size());
  Outline outline{};
  std::array<float, kBands> counts{};
  for (size_t row = 0; row < rows.size(); ++row) {
    if (!rows[row].HasInk()) continue;
    const size_t band = row * kBands / rows.size();
    outline[2 * band] += (middle - static_cast<float>(rows[row].first)) / height;
    outline[2 * band + 1] += (static_cast<float>(rows[row].last) - middle) / height;
    ++counts[band];
  }
  // Two values share a band's count. A band without ink is divided by 1 and stays 0.
  for (size_t i = 0; i < outline.size(); ++i) outline[i] /= std::max(counts[i / 2], 1.0f);
  return outline;
}

struct PageStroke {
  Rect box;
  char reading;
  bool has_all_serifs;  // as only a capital has
  Outline outline;
};

// Strokes side by side that are an I each, or another kind each.
struct OpenStrokes {
  EngineVector<PageStroke> strokes;
  char other_kind;
  char first_kind = 'I';
  bool is_likely_capital = false;
};

// The place of a kind here is its index in proven, so only these four may be looked up there.
constexpr std::string_view kKinds = "1Ili";

struct {
  std::array<EngineVector<Outline>, kKinds.size()> proven;
  EngineVector<OpenStrokes> open;
} g_strokes;

// An i only if its dot has run into it.
bool IsStroke(const Letter& letter) {
  return letter.Text().size() == 1 && letter.piece_count == 1 && letter.HasInk() &&
         kKinds.find(letter.Text()) != kKinds.npos;
}

struct WordContent {
  int strokes = 0, digits = 0, letters = 0;
  bool is_told = false;           // by its neighbours what its strokes are
  bool has_strange_mark = false;  // "-l" and "l'" are no numbers
};

WordContent ContentOf(const WordChunk& word) {
  WordContent content;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Asked first, so a 1 that is a single piece of ink counts among the strokes and not as a
    // digit.
    if (IsStroke(*letter)) {
      ++content.strokes;
      content.is_told |= (letter->guesses->marks & kToldByNeighbours) != 0;
    } else if (FirstReadingIs(letter, kDigit)) {
      ++content.digits;
    } else if (FirstReadingIs(letter, kLetterClass)) {
      ++content.letters;
    } else {
      content.has_strange_mark |= !IsMarkOfNumbers(*letter);
    }
  }
  return content;
}

// Strokes of one kind differ little in some places, and much in others.
Outline UsualDifferences() {
  constexpr float kLeast = 0.01f;
  Outline differences{};
  // Starts at 1 so that a page without proven strokes doesn't divide by 0.
  float count = 1;
  for (const EngineVector<Outline>& kind : g_strokes.proven) {
    Outline mean{};
    for (const Outline& outline : kind) {
      for (size_t i = 0; i < mean.size(); ++i) {
        mean[i] += outline[i] / static_cast<float>(kind.size());
      }
    }
    for (const Outline& outline : kind) {
      for (size_t i = 0; i < mean.size(); ++i) differences[i] += std::abs(outline[i] - mean[i]);
    }
    count += static_cast<float>(kind.size());
  }
  // kLeast keeps the divisor in Difference above 0 where all outlines agree. A place that is off
  // by 0.05 in each of 9 outlines gives 0.01 + 0.45 / 10 = 0.055.
  for (float& difference : differences) difference = kLeast + difference / count;
  return differences;
}

float Difference(const Outline& a, const Outline& b, const Outline& usual) {
  float sum = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    // Measured in usual differences, so a place that varies much anyway counts little.
    const float difference = (a[i] - b[i]) / usual[i];
    sum += difference * difference;
  }
  return sum;
}

// From the few of the kind that look most like it. Infinite when the page has fewer.
float DifferenceFrom(char kind, const PageStroke& stroke, const Outline& usual) {
  constexpr size_t kNearest = 3;
  std::array<float, kNearest> nearest;
  nearest.fill(std::numeric_limits<float>::infinity());
  for (const Outline& outline : g_strokes.proven[kKinds.find(kind)]) {
    const float difference = Difference(stroke.outline, outline, usual);
    // The farthest of the three is replaced and the order restored, so back() stays the one to
    // beat. With fewer than three outlines an infinity remains and makes the sum infinite.
    if (difference >= nearest.back()) continue;
    nearest.back() = difference;
    std::ranges::sort(nearest);
  }
  return std::accumulate(nearest.begin(), nearest.end(), 0.0f);
}

// What all of them are; 0 where the page doesn't tell.
char KindOf(const OpenStrokes& open, const Outline& usual) {
  constexpr float kClear = 1.3f, kClearForLikely = 2;
  float first = 0, other = 0, small_i = 0;
  for (const PageStroke& stroke : open.strokes) {
    first += DifferenceFrom(open.first_kind, stroke, usual);
    other += DifferenceFrom(open.other_kind, stroke, usual);
    small_i += DifferenceFrom('i', stroke, usual);
  }
  // On a page with too few of them, small_i is infinite and rules out nothing; where i fits better
  // than both kinds, neither is chosen.
  if (std::isinf(first) || std::isinf(other) || small_i < std::min(first, other)) return 0;
  // A first of 10 needs an other above 13 to win; at 12 the strokes stay as they were read.
  if (first < other) return first * kClear < other ? open.first_kind : 0;
  // Turning a likely capital into the other kind takes twice the difference instead of 1.3 times,
  // and one stroke with all its serifs forbids it for the whole group.
  const float clear = open.is_likely_capital ? kClearForLikely : kClear;
  const bool is_capital = std::ranges::any_of(open.strokes, &PageStroke::has_all_serifs);
  return !is_capital && other * clear < first ? open.other_kind : 0;
}

PageStroke PageStrokeOf(const WordChunk& word, const Letter& letter) {
  return {BoxOnPage(word, letter.box), letter.guesses->text[0],
          IsRuledOut('1', letter) && IsRuledOut('l', letter), OutlineOf(letter)};
}

// "I5" may read "15", but no 1 is a plain bar or has the serifs of a capital.
bool MayStartCode(const WordChunk& word, const Letter& letter) {
  return &letter == word.letters && letter.next != nullptr &&
         (IsPlainBar(letter) || IsRuledOut('1', letter));
}

void NoteProven(const WordChunk& word, bool is_number) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!IsStroke(*letter)) continue;
    const char reading = letter->guesses->text[0];
    // A number proves only its 1s, and a known word only the other kinds; a stroke that
    // contradicts its word teaches nothing.
    if ((reading == '1') != is_number) continue;
    if (is_number && MayStartCode(word, *letter)) {
      g_strokes.open.push_back({{PageStrokeOf(word, *letter)}, '1'});
      continue;
    }
    g_strokes.proven[kKinds.find(reading)].push_back(OutlineOf(*letter));
  }
}

// "II" may be a number, and "Ill" may be "III".
void NoteWordOfStrokes(const WordChunk& word, bool is_known) {
  const auto reads_l = [](const Letter& letter) { return letter.Text() == "l"; };
  OpenStrokes open{.strokes = {}, .other_kind = '1'};
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (is_known && reads_l(*letter)) open.other_kind = 'l';
  }
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!IsStroke(*letter) || (open.other_kind == 'l' && !reads_l(*letter))) continue;
    open.strokes.push_back(PageStrokeOf(word, *letter));
  }
  // "I" before "think"
  open.is_likely_capital =
      word.letters->next == nullptr &&
      (word.next == nullptr || FirstReadingIs(word.next->letters, kSmallLetter));
  g_strokes.open.push_back(std::move(open));
}

// The first letter of names such as "Ilford", and all among capitals, as in "ICI", may be capitals
// though they were read otherwise.
void NoteStrangeWord(const WordChunk& word) {
  const Letter* before = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr;
       before = letter, letter = letter->next) {
    if (!IsStroke(*letter) || (letter->Text() != "l" && letter->Text() != "1")) continue;
    const bool begins_name = before == nullptr && FirstReadingIs(letter->next, kSmallLetter);
    const bool is_among_capitals =
        (before == nullptr || FirstReadingIs(before, kCapital)) &&
        (letter->next == nullptr || FirstReadingIs(letter->next, kCapital));
    if (!begins_name && !is_among_capitals) continue;
    g_strokes.open.push_back({{PageStrokeOf(word, *letter)}, letter->guesses->text[0]});
  }
}

// "Al" is a name, and "A1" a road.
bool MayBeCode(const WordChunk& word) {
  // A letter or digit after the l makes it a longer word: "Al." passes and "All" doesn't.
  const Letter* second = word.letters->next;
  return FirstReadingIs(word.letters, kCapital) && second != nullptr && second->Text() == "l" &&
         !FirstReadingIs(second->next, kLetterOrDigit);
}

}  // namespace

void NotePageStrokes(const WordChunk& word) {
  const WordContent content = ContentOf(word);
  // Strokes already told by their neighbours are neither evidence nor in question here.
  if (content.strokes == 0 || content.is_told) return;
  // Fitting a pattern isn't enough as proof of a word's letters.
  const bool is_known = (word.flags & kMatchedLexicon) != 0 && (word.flags & kFitsPattern) == 0;
  // The order of the cases matters: "Al" has to be taken as open before a match in the lexicon
  // could make its l proven. Digits mixed with two or more letters match no case, and such a word
  // is passed over.
  if (content.digits + content.letters == 0) {
    if (!content.has_strange_mark) NoteWordOfStrokes(word, is_known);
  } else if (content.letters == 1 && MayBeCode(word)) {
    g_strokes.open.push_back({{PageStrokeOf(word, *word.letters->next)}, '1', 'l'});
  } else if (content.letters == 0 || (content.digits == 0 && is_known)) {
    NoteProven(word, content.letters == 0);
  } else if (content.digits == 0) {
    NoteStrangeWord(word);
  }
}

EngineVector<SettledCharacter> SettlePageStrokes() {
  EngineVector<SettledCharacter> settled;
  if (g_strokes.open.empty()) return settled;
  // Drawn from all proven strokes of the page, so words noted later would shift the measure for
  // each open group.
  const Outline usual = UsualDifferences();
  for (const OpenStrokes& open : g_strokes.open) {
    const char kind = KindOf(open, usual);
    for (const PageStroke& stroke : open.strokes) {
      if (kind != 0 && kind != stroke.reading) {
        settled.push_back({stroke.box, stroke.reading, kind});
      }
    }
  }
  return settled;
}

void PageStrokesReset() {
  g_strokes = {};
}

}  // namespace dorvane
