#include "engine/words/run/word_noise.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/tick_shape.h"
#include "engine/lines/worn_dot.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/building/filler_runs.h"
#include "engine/words/building/word_building.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/line_print.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kWeakReading = 170;

// Whether the last line that could begin with a bullet did.
bool g_lines_have_bullets = false;
const ReadingState g_bullets_state(g_lines_have_bullets);

bool HasMark(const WordChunk& word, int marks) {
  return (word.marks & marks) != 0;
}

// The word is one speck. Its own ink says nothing of the strokes around it, and those of the line
// may be of a larger type.
bool IsLoneSpeck(const WordChunk& word) {
  const int64_t stroke =
      std::min(word.line->references.median_stroke_width, SpacingOf(word).letter_height / 4);
  return word.blobs != nullptr && word.blobs->next == nullptr &&
         3 * int64_t{word.blobs->pixel_count} < stroke * stroke;
}

// --- Bullets ---

// Those of a list are all of one size, as dust isn't.
bool StartsWithBullet(const TextLineRec& line, const Rect& like) {
  const auto are_alike = [](int32_t size, int32_t other) {
    return std::abs(size - other) <= std::max(1, other / 5);
  };
  const Letter* letter = line.first_word != nullptr ? line.first_word->letters : nullptr;
  return letter != nullptr && FindOfClass(*letter, kBullet) != nullptr &&
         are_alike(letter->box.Width(), like.Width()) &&
         are_alike(letter->box.Height(), like.Height());
}

// A line at the same left edge that begins with a like bullet, in one direction. Upwards the search
// ends with the first other line beyond the tenth.
bool HasBulletNearby(const WordChunk& word, bool upwards) {
  const int tolerance = SpacingOf(word).letter_width;
  int lines_left = 10;
  const TextLineRec* line = upwards ? word.line->previous : word.line->next;
  for (; line != nullptr; line = upwards ? line->previous : line->next) {
    const bool is_aligned = std::abs(line->box.left - word.box.left) <= tolerance &&
                            line->first_word != nullptr && line->first_word->letters != nullptr;
    if (is_aligned) {
      if (StartsWithBullet(*line, word.box)) return true;
      if (upwards && lines_left < 0) return false;
    }
    --lines_left;
  }
  return false;
}

// Without a bullet nearby, by what follows the word.
bool LooksLikeBullet(const WordChunk& word, const WordChunk& next, bool had_bullets) {
  const TextLineRec& line = *word.line;
  if (line.previous != nullptr) return false;
  const int gap = next.box.left - word.box.right;
  if (line.next != nullptr) {
    const int indent = 4 * line.spacing.letter_width;
    return had_bullets || (gap < indent && line.next->box.left + indent > word.box.left);
  }
  const int height = word.box.Height(), next_height = next.box.Height();
  return next_height / 4 < height && height < next_height / 2 && height + height / 2 < gap &&
         gap < 3 * height;
}

bool BulletTest(const WordChunk& word) {
  const bool had_bullets = std::exchange(g_lines_have_bullets, false);
  const int least_height = CurrentResolution().min_char_height;
  const Letter& letter = *word.letters;
  if (word.line->first_word != &word || word.box.left <= least_height || letter.next != nullptr ||
      FindOfClass(letter, kBullet) == nullptr ||
      word.box.Down() > 2 * SpacingOf(word).letter_height) {
    return false;
  }
  const WordChunk* next = word.next;
  while (next != nullptr && next->box.Down() < least_height) next = next->next;
  if (next == nullptr) return false;
  const int shared_rows =
      std::min(word.box.bottom, next->box.bottom) - std::max(word.box.top, next->box.top);
  if (2 * shared_rows < std::min(word.box.Down(), next->box.Down())) return false;

  g_lines_have_bullets = letter.guesses->FirstCode() == kBulletMark ||
                         HasBulletNearby(word, true) || HasBulletNearby(word, false) ||
                         LooksLikeBullet(word, *next, had_bullets);
  return g_lines_have_bullets;
}

// Whether a mark like a bullet or a dash may be a word by itself.
bool ShortMarkAccept(const WordChunk& word, const Guess& mark) {
  const int margin = CurrentResolution().min_char_height;
  const PageRecord& page = CurrentPage();
  const bool is_inside = word.box.left > margin && word.box.top > margin &&
                         word.box.right < page.width - margin &&
                         word.box.bottom < page.height - margin;
  const Guess& first = *word.letters->guesses;
  if (CharClassTest(mark.FirstCode(), kStandsAlone) && mark.confidence > kWeakReading &&
      is_inside &&
      (HasMark(word, kNearLargeBlobs) || !CharShapeTest(mark.FirstCode(), kSmallMark)) &&
      first.Text() == mark.Text()) {
    return true;
  }
  const bool is_dash = first.text[0] == '-' || CharIsLongDash(first.FirstCode());
  return BulletTest(word) || (is_dash && LineHasText(*word.line));
}

// --- Size ---

struct WordSize {
  int height = 0;
  int width = 0;
};

// From the other words of the line that are set in its type, or from what is known of its font.
WordSize WordMinSize(const WordChunk& word) {
  const RecognitionResolution& resolution = CurrentResolution();
  const WordChunk* reference = nullptr;
  const WordChunk* with_font = nullptr;
  int letters = 0;
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    const bool is_same_type = other->own_spacing.has_value() == word.own_spacing.has_value();
    if (other == &word || !is_same_type || (other->flags & kSpecialOrJoined) != 0) continue;
    const int count = WordLetterCount(*other);
    if ((other->flags & (kMatchedLexicon | kFitsPattern)) != 0 && count > 2) {
      letters += count;
      reference = other;
    }
    if (with_font == nullptr && other->font_id != 0) with_font = other;
    if (with_font != nullptr && letters > 3) break;
  }
  if (reference != nullptr && letters > 3) {
    WordSize size{static_cast<int>((reference->box.Down() + 1) / 2.3 + 0.5),
                  2 * resolution.min_char_width};
    if (with_font == nullptr) size.height = std::min(size.height, resolution.min_char_height);
    return size;
  }

  WordSize size;
  if (const FontRecord* font = with_font != nullptr ? FontRecordGet(with_font->font_id) : nullptr) {
    const int third = font->third_height.mean, first = font->big_height.mean;
    size.height = third != 0 ? third - third / 4 : first - first / 2;
    const int narrow = font->widths[0].mean;
    size.width = narrow != 0 ? narrow / 2 : font->fourth_height.mean / 4;
  }
  if (word.previous != nullptr || word.next != nullptr) {
    const int half = SpacingOf(word).letter_width / 2;
    if (size.height == 0) size.height = half;
    if (size.width == 0) size.width = half;
  }
  return {std::max(size.height, resolution.min_char_height),
          std::max(size.width, resolution.min_char_width)};
}

bool IsTooSmall(const WordChunk& word) {
  const WordSize least = WordMinSize(word);
  if (word.box.Across() < least.width) {
    const Guess* guess = word.letters != nullptr ? word.letters->guesses : nullptr;
    while (guess != nullptr &&
           !(guess->IsSingleChar() && CharShapeTest(guess->FirstCode(), kSingleStroke))) {
      guess = guess->next;
    }
    if (!HasMark(word, kNearLargeBlobs) || guess == nullptr) return true;
  }
  return word.box.Down() < least.height;
}

// --- What the letters say ---

bool HasFairLetter(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses != nullptr && letter->guesses->confidence > kWeakReading) return true;
  }
  return false;
}

// The word stands between the rows of its near neighbours.
bool StandsInLine(const WordChunk& word) {
  if (!HasMark(word, kBlobLetterSize) || !HasMark(word, kNearLargeBlobs)) return false;
  Rect band;
  const auto add = [&band](const WordChunk* neighbour, int gap) {
    if (neighbour == nullptr || gap >= CurrentResolution().wide_gap) return;
    const Letter* first = neighbour->letters;
    if (first != nullptr && first->guesses != nullptr &&
        first->guesses->confidence > kWeakReading) {
      BoxUnion(band, neighbour->box);
    }
  };
  if (word.previous != nullptr) add(word.previous, word.box.left - word.previous->box.right);
  if (word.next != nullptr) add(word.next, word.next->box.left - word.box.right);
  if (band.IsEmpty()) return false;
  const LineReferences& line = word.line->references;
  if (line.is_known) {
    band.top = std::min(band.top, line.baseline - line.x_height);
    band.bottom = std::max(band.bottom, line.baseline);
  }
  const int reach = band.Down() * 3 / 4;  // that of an f beside an e
  return word.box.top + reach > band.top && word.box.bottom - reach < band.bottom;
}

// ".1", though the point may look like a comma, and the figure like a letter.
bool IsDecimalPoint(const Letter& letter) {
  const int mark = letter.guesses->FirstCode();
  if ((mark != '.' && mark != ',') || letter.next == nullptr) return false;
  const Guess* digit = FindOfClass(*letter.next, kDigit);
  return digit != nullptr && digit->confidence > kWeakReading;
}

bool IsGoodCharacter(int code, bool in_first, bool in_last) {
  constexpr std::string_view kOpening = "([{", kClosing = ")]}";
  const char character = static_cast<char>(code);
  return CharClassTest(code, kLetterOrDigit) ||
         (in_first && kOpening.find(character) != std::string_view::npos) ||
         (in_last && kClosing.find(character) != std::string_view::npos) ||
         (in_last && !in_first && character == '.');
}

struct LetterCounts {
  int letters = 0;
  int good = 0;  // characters of text in readings that are not too weak
};

LetterCounts CountLetters(const WordChunk& word) {
  LetterCounts counts;
  int unread = 0, by_classifier = 0, dashes = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++counts.letters;
    const Guess* guess = letter->guesses;
    if (guess == nullptr) {
      ++unread;
      continue;
    }
    if (guess->sources == kFromClassifier) ++by_classifier;
    if (guess->confidence <= kWeakReading) continue;
    if (IsDecimalPoint(*letter)) ++counts.good;
    if (letter->guesses->FirstCode() == '-') ++dashes;
    for (const char character : guess->Text()) {
      if (IsGoodCharacter(static_cast<uint8_t>(character), letter == word.letters,
                          letter->next == nullptr)) {
        ++counts.good;
      }
    }
  }
  if (counts.good > 0) counts.good += dashes;  // as in the page number "-8-"
  if (unread >= 2 && unread + by_classifier == counts.letters) counts.good -= counts.letters / 4;
  return counts;
}

// "36", "7.50" or "22p" in figures of which some hang below the baseline: they count as weak where
// the page hasn't shown yet that its figures do. Dirt doesn't read as two characters or more, and
// one of them well.
bool ReadsSurelyAsNumber(const WordChunk& word) {
  constexpr int kSureReading = 600;
  int characters = 0;
  bool has_sure = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const bool is_sure = letter->guesses != nullptr && letter->guesses->confidence > kSureReading;
    const bool is_unit = characters > 0 && is_sure && FirstReadingIs(letter, kLetterOrDigit);
    if (is_unit || FirstReadingIs(letter, kDigit)) {
      ++characters;
      has_sure |= is_sure;
    } else if (characters == 0 || (letter->Text() != "." && letter->Text() != ",")) {
      return false;
    }
  }
  return characters > 1 && has_sure;
}

bool LettersAreNoText(const WordChunk& word) {
  constexpr int kFairMark = 301, kSureMark = 701, kSmallArea = 26;
  if (ReadsSurelyAsNumber(word)) return false;
  const LetterCounts counts = CountLetters(word);
  const bool has_few = counts.good <= (counts.letters + 1) / 3;
  const Letter* first = word.letters;
  if (first == nullptr || first->guesses == nullptr) return has_few;
  if (!has_few) return false;
  const int area = first->box.Across() * first->box.Down();
  const Guess& guess = *first->guesses;
  if (guess.confidence >= kFairMark && guess.text[0] == '>' && area >= kSmallArea) return false;
  int sure = 0;  // at least half of "</li>" and "])"
  for (const Letter* letter = first; letter != nullptr; letter = letter->next) {
    sure += LetterTopConfidence(letter) >= kSureMark;
  }
  return (guess.confidence < kSureMark && 2 * sure < counts.letters) || area < kSmallArea;
}

// Alone in a part of a compound zone, like a number in the cell of a table.
bool IsAloneInItsPart(const WordChunk& word) {
  if (!ZoneTypeIsCompound(word.zone_id)) return false;
  const int part = ZoneChainFindOverlap(word.zone_id, word.box);
  if (part <= 0) return false;
  const Rect box = ZoneGetBox(part);
  return (word.previous == nullptr || word.previous->box.right < box.left) &&
         (word.next == nullptr || word.next->box.left > box.right);
}

// The reading of its first letter as a mark that is a word by itself, or null.
Guess* FindLoneMark(const WordChunk& word) {
  Guess* const mark = FindOfClass(*word.letters, kStandsAlone | kBullet);
  return mark != nullptr && ShortMarkAccept(word, *mark) ? mark : nullptr;
}

bool IsTallAndAlone(const WordChunk& word) {
  return word.previous == nullptr && word.next == nullptr &&
         word.box.Down() >= 2 * CurrentResolution().min_char_height;
}

// The brace that ends a block of code, however narrow it is.
bool IsLoneBrace(const WordChunk& word) {
  constexpr int kSureReading = 700;
  const Guess* guess = word.letters->guesses;
  return IsTallAndAlone(word) && guess != nullptr && guess->confidence > kSureReading &&
         CharIsBracket(guess->FirstCode());
}

// A bar alone in its line is a letter or a digit, such as the number of page 1, though it may look
// more like an apostrophe.
Guess* FindLoneStroke(const WordChunk& word, RunMode mode) {
  if (mode == kFirstRun || !IsTallAndAlone(word)) return nullptr;
  Guess* stroke = word.letters->guesses;
  while (stroke != nullptr && !(stroke->IsSingleChar() && stroke->confidence > kWeakReading &&
                                CharShapeTest(stroke->FirstCode(), kSingleStroke))) {
    stroke = stroke->next;
  }
  return stroke;
}

// From the baseline up to where the tall letters of its line end, as scratches, rules and most bars
// don't.
bool StandsLikeCapital(const WordChunk& word) {
  const LineReferences& line = word.line->references;
  const Rect& box = word.letters->box;
  const int height = line.baseline - line.top;
  return line.is_known && 8 * std::abs(box.bottom - line.baseline) <= height &&
         8 * std::abs(box.top - line.top) <= height;
}

// The 1 of a table's last column, far from the other words of its row.
bool IsFigureOfRow(const WordChunk& word) {
  constexpr int kSureReading = 700;
  return LetterTopConfidence(word.letters) > kSureReading &&
         FirstReadingIs(word.letters, kLetterOrDigit) && StandsLikeCapital(word);
}

// "I can", where an I is a mere bar. Typed bars stand between words.
Guess* FindLeadingI(const WordChunk& word) {
  const Letter& letter = *word.letters;
  const WordChunk* next = word.next;
  const bool leads_text = word.previous == nullptr && next != nullptr &&
                          next->box.left - word.box.right < CurrentResolution().wide_gap &&
                          FirstReadingIs(next->letters, kSmallLetter);
  return leads_text && letter.Text() == "|" && StandsLikeCapital(word)
             ? LetterFindGuess(letter, "I")
             : nullptr;
}

// A dot of ". . .": alone it would be dirt.
bool IsDotOfRow(const WordChunk& word) {
  const Letter& letter = *word.letters;
  if (letter.guesses == nullptr || letter.guesses->FirstCode() != '.' ||
      !StandsOnBaseline(*word.line, letter)) {
    return false;
  }
  const int reach = CurrentResolution().wide_gap;
  const WordChunk *previous = word.previous, *next = word.next;
  int count = 0;
  return (previous != nullptr && word.box.left - previous->box.right < reach &&
          FillerNeighbourTest(word, previous, WordSide::kLeft, count)) ||
         (next != nullptr && next->box.left - word.box.right < reach &&
          FillerNeighbourTest(word, next, WordSide::kRight, count));
}

// A mark that French sets apart from the word before it.
bool IsMarkBehindWord(const WordChunk& word) {
  constexpr std::string_view kMarks = ":;!?";
  constexpr int kSureReading = 700;
  const WordChunk* previous = word.previous;
  const Guess* guess = word.letters->guesses;
  return previous != nullptr && guess != nullptr && guess->IsSingleChar() &&
         guess->confidence > kSureReading && kMarks.find(guess->text[0]) != kMarks.npos &&
         word.box.left - previous->box.right < CurrentResolution().wide_gap &&
         FirstReadingIs(previous->letters, kLetterOrDigit);
}

// How many letters of the word read as this mark.
int CountMarks(std::string_view mark, const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += letter->Text() == mark && letter->guesses->confidence > kWeakReading;
  }
  return count;
}

// Dust doesn't leave several stars. "***" may part paragraphs, and others stand around a word or
// hide one, "****END****" and "**/**", whose characters may be worn.
bool HasManyStars(const WordChunk& word) {
  constexpr int kMany = 3;
  const int stars = CountMarks("*", word), letters = WordLetterCount(word);
  return stars > 1 && (stars == letters || (stars >= kMany && 3 * stars >= letters));
}

// The dots of "and so on ..." stand in a row at the line's foot, as dirt seldom does.
bool IsEllipsis(const WordChunk& word) {
  const int letters = WordLetterCount(word);
  if (letters < 3 || CountMarks(".", word) < letters || !LineHasText(*word.line)) return false;
  const Letter* letter = word.letters;
  while (letter != nullptr && StandsOnBaseline(*word.line, *letter)) letter = letter->next;
  return letter == nullptr;
}

// "git add ." and "cd ..": in a typed line full stops may be a word. They stand at its foot, each
// in the middle of its place, as dirt hardly ever does.
bool IsTypedDots(const WordChunk& word) {
  const TypedPlaces& places = word.line->references.places;
  if (places.IsNone()) return false;
  const auto is_dot = [&](const Letter& letter) {
    const std::optional<int32_t> foot = BaselineUnder(*word.line, letter);
    const double place = (letter.box.left + letter.box.right + 1) / 2.0 - places.start;
    const double off_middle = std::remainder(place - places.pitch / 2, places.pitch);
    return LetterFindGuess(letter, ".") != nullptr && foot &&
           8 * std::abs(*foot - letter.box.bottom) <= word.line->references.x_height &&
           8 * std::abs(off_middle) <= places.pitch &&
           !IsLessThanADot(letter.box, LetterPixelCount(letter), word.line->references);
  };
  const Letter* letter = word.letters;
  while (letter != nullptr && is_dot(*letter)) letter = letter->next;
  return letter == nullptr;
}

// Lines so low are only built of marks that the text around them tells from dirt.
bool IsInLineOfMarks(const WordChunk& word) {
  return word.line->box.Down() < CurrentResolution().min_char_height;
}

// Out in the margin, where neither the lines around it nor others have anything.
bool IsAloneInMargin(const WordChunk& word, const WordChunk& text) {
  const int tolerance = SpacingOf(word).letter_width;
  const auto begins_with_text = [&](const TextLineRec* line) {
    return line != nullptr && std::abs(line->box.left - text.box.left) <= tolerance;
  };
  return text.box.left - word.box.left > tolerance && begins_with_text(word.line->previous) &&
         begins_with_text(word.line->next) && !HasBulletNearby(word, true) &&
         !HasBulletNearby(word, false);
}

// Dust of this size reads as a bullet. But those are larger than a full stop where they begin a
// line, and none ends one.
bool IsStrayBullet(const WordChunk& word, RunMode mode) {
  const Letter* letter = word.letters;
  const LineReferences& line = word.line->references;
  if (letter == nullptr || letter->next != nullptr || FindOfClass(*letter, kBullet) == nullptr ||
      !line.is_known) {
    return false;
  }
  const bool is_bullet = letter->FirstCode() == kBulletMark;  // or it may still become one
  const auto is_text = [](const WordChunk* other) { return HasMark(*other, kBlobLetterSize); };
  const WordChunk *before = word.previous, *behind = word.next;
  while (before != nullptr && !is_text(before)) before = before->previous;
  while (behind != nullptr && !is_text(behind)) behind = behind->next;
  if (before != nullptr) return is_bullet && behind == nullptr;
  return behind != nullptr && ((is_bullet && 3 * letter->box.Height() < line.x_height) ||
                               (mode != kFirstRun && IsAloneInMargin(word, *behind)));
}

// A thin rule between the cells of a table, or at the side of a box. Typed bars are hardly higher
// than brackets.
bool IsRuleBesideText(const WordChunk& word) {
  constexpr int kThin = 10;  // times as high as wide
  const LineReferences& line = word.line->references;
  return line.is_known && (word.previous != nullptr || word.next != nullptr) &&
         word.box.Down() >= kThin * word.box.Across() && 4 * word.box.Down() > 11 * line.x_height;
}

// The ticks and crosses of a table, whatever they read as, stand as far from others as cells do.
// One that explains them is text, too: "/ = included".
bool IsTickMark(const WordChunk& word) {
  const Blob* const ink = word.blobs;
  if (ink == nullptr || ink->next != nullptr || word.letters == nullptr || word.line == nullptr) {
    return false;
  }
  const int32_t height = ink->box.Height(), letter_height = SpacingOf(word).letter_height;
  if (2 * height < letter_height || height > 2 * letter_height) return false;
  const WordChunk *before = word.previous, *behind = word.next;
  const bool is_explained = before == nullptr && behind != nullptr && behind->letters != nullptr &&
                            behind->letters->Text() == "=";
  // Before the text of a line it would be the mark of a list, or a number.
  const bool stands_apart =
      (before == nullptr ? behind == nullptr : word.box.left - before->box.right > letter_height) &&
      (behind == nullptr || behind->box.left - word.box.right > letter_height);
  return (is_explained || stands_apart) && (BlobIsTick(*ink) || BlobIsCross(*ink));
}

struct Verdict {
  bool is_noise = false;
  bool is_unreadable = false;  // but printed
  Guess* mark = nullptr;       // a word by itself, as its one letter is to be read
  Guess* stroke = nullptr;     // a letter or digit, likewise
};

Verdict JudgeNoise(const WordChunk& word, RunMode mode) {
  constexpr Verdict kText, kNoise{.is_noise = true};
  if (IsInLineOfMarks(word)) return kText;
  if (IsTickMark(word) && FindLoneMark(word) == nullptr) return kText;  // a star has that shape
  if (IsLoneSpeck(word) || IsStrayBullet(word, mode)) return kNoise;
  const int letters = WordLetterCount(word);
  if (letters == 1 && HasMark(word, kBlobSplitPiece) && !HasMark(word, kNearLargeBlobs)) {
    return kNoise;
  }
  if (letters == 1 && IsRuleBesideText(word)) return kNoise;
  if (letters == 1) {
    if (Guess* const capital = FindLeadingI(word)) return {.stroke = capital};
  }
  if (letters == 1 || letters == 2) {
    if (Guess* const mark = FindLoneMark(word)) return {.mark = mark};
  }
  if (HasManyStars(word) || IsEllipsis(word) || IsTypedDots(word)) return kText;
  if (letters == 1) {
    if (IsLoneBrace(word) || IsFigureOfRow(word)) return kText;
    if (Guess* const stroke = FindLoneStroke(word, mode)) return {.stroke = stroke};
    if (IsDotOfRow(word) || IsMarkBehindWord(word)) return kText;
  }
  const bool is_inner = word.previous != nullptr && word.next != nullptr;
  const bool stands_in_line = StandsInLine(word);
  const bool is_too_small =
      !((is_inner || stands_in_line) && HasFairLetter(word)) && IsTooSmall(word);
  const bool is_no_text = mode == kFinalRun && !stands_in_line && LettersAreNoText(word);
  if (!is_too_small && !is_no_text) return kText;
  return IsPrint(word) ? Verdict{.is_unreadable = true} : kNoise;
}

// --- What becomes of the word ---

// A small bullet looks like a full stop, but stands higher.
void PreferRaisedBullet(const WordChunk& word) {
  const LineReferences& line = word.line->references;
  Letter* const letter = word.letters;
  if (letter == nullptr || letter->next != nullptr || letter->Text() != "." || !line.is_known ||
      4 * (line.baseline - letter->box.bottom) <= line.x_height) {
    return;
  }
  Guess* bullet = letter->guesses;
  while (bullet != nullptr && bullet->FirstCode() != kBulletMark) bullet = bullet->next;
  if (bullet != nullptr) LetterMakeFirstGuess(*letter, bullet, kMarkAccepted);
}

// What nobody could read mustn't look as if somebody had.
void ForgetWeakReadings(WordChunk& word) {
  constexpr int kFairReading = 400;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (LetterTopConfidence(letter) >= kFairReading) continue;
    LetterFreeGuesses(*letter);
    word.verification_flags |= kNotReadable;
  }
}

void RejectWord(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* guess = GuessAlloc();
    GuessSetText(*guess, CodeText(kRejectedCode));
    GuessSetConfidence(*guess, kFullConfidence, 0);
    guess->next = letter->guesses;
    letter->guesses = guess;
  }
  word.flags |= kWordFinished | kMatchedLexicon | kPassesDone | kWordVerified | kPunctuationDone |
                kFontPassDone | kLetterPassDone;
}

// A word that is near large blobs stays so only while they are really there.
void CheckNeighbourMarks(WordChunk& word) {
  const auto check = [](WordChunk* neighbour, const WordChunk* behind, int gap) {
    if (neighbour == nullptr || (neighbour->marks & kNearLargeBlobs) == 0) return;
    if (behind == nullptr || gap >= CurrentResolution().wide_gap ||
        (behind->marks & kBlobLetterSize) == 0) {
      neighbour->marks &= static_cast<uint16_t>(~kNearLargeBlobs);
    }
  };
  if (WordChunk* previous = word.previous) {
    const WordChunk* behind = previous->previous;
    check(previous, behind, behind != nullptr ? previous->box.left - behind->box.right : 0);
  }
  if (WordChunk* next = word.next) {
    const WordChunk* behind = next->next;
    check(next, behind, behind != nullptr ? behind->box.left - next->box.right : 0);
  }
}

}  // namespace

bool WordNoisePass(WordChunk& word, RunMode mode) {
  Verdict verdict;
  if (!IsAloneInItsPart(word)) {
    if (word.previous == nullptr && word.next == nullptr) PreferRaisedBullet(word);
    verdict = JudgeNoise(word, mode);
  }
  if (verdict.is_noise) {
    RejectWord(word);
    CheckNeighbourMarks(word);
    return true;
  }
  if (verdict.is_unreadable) ForgetWeakReadings(word);
  Letter* const letter = word.letters;
  if (verdict.mark != nullptr) {
    LetterMakeFirstGuess(*letter, verdict.mark, kMarkAccepted);
    word.flags |= kWordFinished | kMatchedLexicon;
  } else if (verdict.stroke != nullptr && verdict.stroke != letter->guesses) {
    LetterPreferGuess(*letter, verdict.stroke, letter->guesses, verdict.stroke->FirstCode());
  }
  word.marks |= kBlobLetterSize;
  return false;
}

}  // namespace dorvane
