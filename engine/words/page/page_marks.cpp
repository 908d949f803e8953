#include "engine/words/page/page_marks.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/page/mark_context.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Odds are logarithms, so that they add up. Above 0 a mark has a tail, as commas and semicolons do.
struct PageMark {
  size_t word;  // the same for marks of one word
  InNumber in_number = InNumber::kNone;
  double words_odds = 0;             // by the words around it
  std::optional<double> blank = {};  // behind it, see BlankBehind()

  Rect box = {};
  char reading = 0;
  double depth = 0;  // below the baseline, in heights of small letters
  double lean = 0;   // how far its foot lies beside its top, in the same
  double odds = 0;   // by everything
};

constexpr double kWholeTail = 0.14;     // how deep it reaches at least
constexpr double kProvenFullStop = -2;  // by its words

EngineVector<PageMark> g_marks;  // of the lines so far
const ReadingState g_marks_state(g_marks);

bool IsDouble(char reading) {
  return reading == ':' || reading == ';';
}

bool HasTail(char reading) {
  return reading == ',' || reading == ';';
}

// --- Where a mark stands ---

// Raised figures don't, and may make the line's own baseline run too high.
bool StandsOnLine(const TextLineRec& line, const Letter& letter) {
  return FirstReadingIs(&letter, kLetterOrDigit) &&
         CharExtentTest(letter.FirstCode(), kBottomAtBaseline) && StandsOnBaseline(line, letter) &&
         10 * letter.box.Height() >= 9 * line.references.x_height;
}

// The baseline as the letters around the column have it, more exactly than in whole rows.
std::optional<double> BaselineAt(const TextLineRec& line, int32_t x) {
  constexpr int32_t kReach = 12;  // in heights of small letters
  constexpr double kEnoughForSlope = 8;
  const int32_t reach = kReach * line.references.x_height;
  double n = 0, sum_x = 0, sum_y = 0, sum_xx = 0, sum_xy = 0;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (word->box.right < x - reach || word->box.left > x + reach) continue;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (!StandsOnLine(line, *letter)) continue;
      const double dx = letter->box.MiddleX() - x, y = letter->box.bottom;
      ++n;
      sum_x += dx;
      sum_y += y;
      sum_xx += dx * dx;
      sum_xy += dx * y;
    }
  }
  if (n == 0) return std::nullopt;
  const double spread = n * sum_xx - sum_x * sum_x;
  const bool has_slope = n >= kEnoughForSlope && spread > 0;
  return has_slope ? (sum_y * sum_xx - sum_x * sum_xy) / spread : sum_y / n;
}

// The column around which the ink of these rows lies; nothing without ink.
std::optional<double> MiddleOfInk(const Rect& box) {
  int64_t ink = 0, sum = 0;
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    for (int32_t x = box.left; x <= box.right; ++x) {
      if (!BitRowTest(CurrentPage().Row(y), x)) continue;
      ++ink;
      sum += x;
    }
  }
  if (ink == 0) return std::nullopt;
  return static_cast<double>(sum) / static_cast<double>(ink);
}

// Of the two dots of a colon or a semicolon only the lower one may have a tail.
Rect LowerDot(const Rect& box) {
  Rect dot = {box.left, box.bottom, box.right, box.bottom};
  while (dot.top > box.top && MiddleOfInk({box.left, dot.top - 1, box.right, dot.top - 1})) {
    --dot.top;
  }
  return dot;
}

// How far the foot lies beside the top. Even the stump of a tail lies to one side, while full stops
// are round or square.
double LeanOfMark(const Rect& box) {
  const int32_t half = box.Height() / 2;
  const auto top = MiddleOfInk({box.left, box.top, box.right, box.top + half - 1});
  const auto foot = MiddleOfInk({box.left, box.bottom - half + 1, box.right, box.bottom});
  return top && foot ? 2 * (*foot - *top) : 0;
}

// How much wider the blank behind the word is than behind others of its line, in heights of small
// letters.
std::optional<double> BlankBehind(const WordChunk& marked) {
  constexpr size_t kFewest = 2;
  const auto blank_behind = [](const WordChunk& word) {
    return static_cast<double>(word.next->box.left - word.box.right);
  };
  EngineVector<double> others;
  for (const WordChunk* word = marked.line->first_word; word->next != nullptr; word = word->next) {
    const Letter* last = word->letters;
    while (last != nullptr && last->next != nullptr) last = last->next;
    if (FirstReadingIs(last, kLetterOrDigit)) others.push_back(blank_behind(*word));
  }
  if (marked.next == nullptr || others.size() < kFewest) return std::nullopt;
  return (blank_behind(marked) - Median(others)) / marked.line->references.x_height;
}

// For one of which all is known but how it looks.
void NoteMark(const TextLineRec& line, const Letter& letter, PageMark mark) {
  const std::optional<double> baseline = BaselineAt(line, letter.box.MiddleX());
  if (!baseline) return;
  const double x_height = line.references.x_height;
  const double depth = (letter.box.bottom - *baseline) / x_height;
  if (8 * depth < -1) return;  // a raised dot, or dirt
  mark.reading = letter.Text()[0];
  mark.box = line.references.level.OnPage(letter.box);
  const bool has_ink =
      PageHasPixels() && RectIntersection(mark.box, CurrentPage().Box()) == mark.box;
  const Rect dot = has_ink && IsDouble(mark.reading) ? LowerDot(mark.box) : mark.box;
  // A tail makes the mark higher than wide. What is only lower has none, as on typewriters.
  constexpr double kEdge = 0.1;  // as edges fall between rows
  mark.depth = std::min(depth, (dot.Height() - dot.Width()) / x_height + kEdge);
  if (has_ink) mark.lean = LeanOfMark(dot) / x_height;
  g_marks.push_back(mark);
}

// --- What the page tells ---

double ShareWithTail(double odds) {
  return 1 / (1 + std::exp(-odds));
}

// Many pages part sentences by wider blanks than words. Whether this one does, those full stops
// tell that their words prove.
constexpr double kBlankBehindComma = 0.1;

double BlankBehindFullStops(std::span<const PageMark> marks) {
  constexpr size_t kFewest = 3;
  EngineVector<double> blanks;
  for (const PageMark& mark : marks) {
    if (mark.blank && mark.words_odds < kProvenFullStop) blanks.push_back(*mark.blank);
  }
  return blanks.size() < kFewest ? kBlankBehindComma : Median(blanks);
}

double TailOddsByBlank(const PageMark& mark, double behind_full_stops) {
  constexpr double kLeastReach = 0.06, kMostOdds = 3;
  const double reach = (behind_full_stops - kBlankBehindComma) / 2;
  if (!mark.blank || reach < kLeastReach) return 0;
  return kMostOdds * std::clamp((kBlankBehindComma + reach - *mark.blank) / reach, -1.0, 1.0);
}

// A typewriter sets each full stop a little higher or lower. How low they hang without a tail,
// those tell that their words prove.
double DepthOfFullStops(std::span<const PageMark> marks) {
  constexpr double kEdge = 0.03;
  constexpr size_t kFewest = 3;
  EngineVector<double> depths;
  for (const PageMark& mark : marks) {
    if (!HasTail(mark.reading) && mark.words_odds < kProvenFullStop) depths.push_back(mark.depth);
  }
  if (depths.size() < kFewest) return 0;
  const auto low = depths.begin() + static_cast<ptrdiff_t>(3 * (depths.size() - 1) / 4);
  std::nth_element(depths.begin(), low, depths.end());
  return std::max(*low - kEdge, 0.0);
}

// How deep one hangs that is no accident. Commas of some types reach twice as deep as others, so
// it's a share of that. Of those tried, this one told the marks of scanned books and of drawn pages
// best.
double DepthOfClearTails(std::span<const PageMark> marks, double without_tail) {
  constexpr double kShare = 0.33;
  constexpr double kUsualDepth = 0.3, kOfUsual = 3;  // which counts like so many commas
  double count = kOfUsual, sum = kOfUsual * kUsualDepth;
  for (const PageMark& mark : marks) {
    const double depth = mark.depth - without_tail;
    if (depth < kWholeTail) continue;
    ++count;
    sum += depth;
  }
  return kShare * sum / count;
}

// Where the tails are whole, a mark without one is no comma. How far that holds: 0 on worn pages, 1
// on clean ones. Worn tails leave stumps. Where one has left nothing, the words must ask for it,
// and only prose does: a list may hold "ca. small", but no ends of sentences. Nor do they count
// where some tails are whole: "2 in. wide" asks, too.
double TrustInTails(std::span<const PageMark> marks, double without_tail) {
  constexpr double kStump = 0.07, kAsksForComma = 1;
  constexpr double kOfWorn = 2, kSomeWhole = 3;
  constexpr double kUsual = 4;  // for pages that have few
  double stumps = 0, whole = kUsual, asked = 0, sentences = 0;
  for (const PageMark& mark : marks) {
    const double depth = mark.depth - without_tail;
    const bool ends_sentence = mark.words_odds < kProvenFullStop;
    sentences += ends_sentence;
    whole += depth >= kWholeTail;
    stumps += kStump < depth && depth < kWholeTail && !ends_sentence;
    asked += depth <= kStump && mark.words_odds >= kAsksForComma;
  }
  if (whole >= kUsual + kSomeWhole) asked = 0;
  return std::max(1 - kOfWorn * (stumps + std::min(asked, sentences)) / whole, 0.0);
}

// By what is left of a tail. The weights tell the marks of printed manuals best, most of them in
// thin print.
double TailOddsByShape(const PageMark& mark, double without_tail, double clear_tail, double trust) {
  constexpr double kOfDepth = 40, kOfLean = 22, kOfNone = -1.3, kOfTrust = 7;
  constexpr double kMostDepth = 0.3, kUnclear = 0.04;
  const double depth = mark.depth - without_tail;
  return kOfDepth * std::clamp(depth, 0.0, kMostDepth) + kOfLean * std::max(mark.lean, 0.0) +
         kOfNone + kOfTrust * trust * std::clamp((depth - clear_tail) / kUnclear, -1.0, 1.0);
}

// A page writes its numbers alike: its thousands end with a comma and the decimals begin with a
// point, or the other way round.
class NumberHabit {
 public:
  explicit NumberHabit(std::span<const PageMark> marks) {
    double with_commas = 1, with_points = 1;  // for pages that have few
    for (const PageMark& mark : marks) {
      if (mark.in_number == InNumber::kNone) continue;
      const double share = ShareWithTail(mark.odds);
      const double commas = mark.in_number == InNumber::kEndsThousands ? share : 1 - share;
      with_commas += commas;
      with_points += 1 - commas;
    }
    odds_ = std::log(with_commas / with_points);
  }

  double Odds(const PageMark& mark) const {
    return mark.in_number == InNumber::kNone            ? 0
           : mark.in_number == InNumber::kEndsThousands ? odds_
                                                        : -odds_;
  }

 private:
  double odds_;
};

// In "1,150.00" one mark is a comma and the other is none, which both may have lost their looks.
void CompareWithinNumbers(std::span<PageMark> marks) {
  constexpr double kClear = 3;
  for (size_t i = 1; i < marks.size(); ++i) {
    PageMark &thousands = marks[i - 1], &decimals = marks[i];
    if (thousands.word != decimals.word || thousands.in_number != InNumber::kEndsThousands ||
        decimals.in_number != InNumber::kBeginsDecimals) {
      continue;
    }
    const double odds = thousands.odds - decimals.odds;
    if (std::abs(odds) < kClear) continue;
    thousands.odds = odds;
    decimals.odds = -odds;
  }
}

void FindTails(std::span<PageMark> marks) {
  const double without_tail = DepthOfFullStops(marks);
  const double clear_tail = DepthOfClearTails(marks, without_tail);
  const double trust = TrustInTails(marks, without_tail);
  const double behind_full_stops = BlankBehindFullStops(marks);
  for (PageMark& mark : marks) {
    mark.odds = mark.words_odds + TailOddsByBlank(mark, behind_full_stops) +
                TailOddsByShape(mark, without_tail, clear_tail, trust);
  }
  const NumberHabit numbers(marks);
  for (PageMark& mark : marks) mark.odds += numbers.Odds(mark);
  CompareWithinNumbers(marks);
}

// A mark at the end of a word, before any quotation marks.
bool IsEndMark(const Letter& letter, const std::string& text) {
  constexpr std::string_view kMarks = ".,:;";
  const std::string_view reading = letter.Text();
  const bool is_mark = reading.size() == 1 && kMarks.find(reading[0]) != kMarks.npos;
  if (!is_mark || text.empty() || text.ends_with("..")) return false;
  const Letter* behind = letter.next;
  while (behind != nullptr && IsClosingBehindMark(behind->FirstCode())) behind = behind->next;
  return behind == nullptr;
}

// "13:37".
bool IsMarkOfTime(const Letter& letter, const std::string& text) {
  return letter.Text().size() == 1 && IsDouble(letter.Text()[0]) && !text.empty() &&
         CharClassTest(static_cast<uint8_t>(text.back()), kDigit) &&
         FirstReadingIs(letter.next, kDigit);
}

}  // namespace

void NotePageMarks(const TextLineRec& line) {
  constexpr double kOfTime = -3;
  if (!line.references.is_known || line.references.x_height <= 0) return;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    const size_t first_mark = g_marks.size();
    std::string text;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (IsEndMark(*letter, text)) {
        NoteMark(line, *letter,
                 {.word = first_mark,
                  .words_odds = TailOddsByWords(*word, text, IsDouble(letter->Text()[0])),
                  .blank = IsShortened(text) ? std::nullopt : BlankBehind(*word)});
      } else if (const InNumber place = PlaceInNumber(*word, *letter); place != InNumber::kNone) {
        NoteMark(
            line, *letter,
            {.word = first_mark, .in_number = place, .words_odds = TailOddsInNumber(*word, place)});
      } else if (IsMarkOfTime(*letter, text)) {
        NoteMark(line, *letter, {.word = first_mark, .words_odds = kOfTime});
      }
      const bool is_opening_mark = text.empty() && !FirstReadingIs(letter, kLetterOrDigit);
      if (!is_opening_mark) text += letter->Text();
    }
  }
}

EngineVector<SettledCharacter> SettlePageMarks() {
  FindTails(g_marks);
  EngineVector<SettledCharacter> settled;
  for (const PageMark& mark : g_marks) {
    if ((mark.odds > 0) == HasTail(mark.reading)) continue;
    const std::string_view forms = IsDouble(mark.reading) ? ":;" : ".,";
    settled.push_back({mark.box, mark.reading, forms[mark.odds > 0], "page marks"});
  }
  return settled;
}

}  // namespace dorvane
