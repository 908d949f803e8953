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

constexpr double kUnknown = -1000;

// Odds are logarithms, so that they add up. Above 0 a mark has a tail, as commas and semicolons do.
struct PageMark {
  Rect box;
  char reading;
  double depth;       // below the baseline
  double height;      // of a colon or a semicolon, that of its lower half; or kUnknown
  double lean;        // how far its foot lies beside its top; or kUnknown
  double words_odds;  // by the words around it
  InNumber in_number;
  size_t word;           // the same for marks of one word
  double look_odds = 0;  // by everything but its reading
  double odds = 0;       // by everything
};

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

// Of letters like x; 0 where there are few.
int32_t HeightOfSmallLetters(const TextLineRec& line) {
  constexpr size_t kFewestLetters = 4;
  EngineVector<int32_t> heights;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (FirstReadingIs(letter, kSmallLetter) &&
          CharExtentGet(letter->FirstCode(), kTopMask | kBottomMask) ==
              (kTopAtXLine | kBottomAtBaseline)) {
        heights.push_back(letter->box.Height());
      }
    }
  }
  return heights.size() < kFewestLetters ? 0 : Median(heights);
}

// That of a colon or a semicolon is how much it's higher than an x, until those of the page are
// known.
double HeightOfMark(const TextLineRec& line, const Letter& letter) {
  const int32_t height = letter.box.Height();
  if (!IsDouble(letter.Text()[0])) return height;
  const int32_t colon = HeightOfSmallLetters(line);
  return colon > 0 ? height - colon : kUnknown;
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

// Even the stump of a tail lies to one side, while full stops are round or square.
double LeanOfMark(const Rect& box) {
  if (!PageHasPixels() || RectIntersection(box, CurrentPage().Box()) != box) return kUnknown;
  const int32_t half = box.Height() / 2;
  const auto top = MiddleOfInk({box.left, box.top, box.right, box.top + half - 1});
  const auto foot = MiddleOfInk({box.left, box.bottom - half + 1, box.right, box.bottom});
  return top && foot ? 2 * (*foot - *top) : kUnknown;
}

void NoteMark(const TextLineRec& line, const Letter& letter, double words_odds, InNumber in_number,
              size_t word) {
  const std::optional<double> baseline = BaselineAt(line, letter.box.MiddleX());
  if (!baseline) return;
  const double depth = letter.box.bottom - *baseline;
  if (8 * depth < -line.references.x_height) return;  // a raised dot, or dirt
  const char reading = letter.Text()[0];
  const Rect box = line.references.level.OnPage(letter.box);
  g_marks.push_back({box, reading, depth, HeightOfMark(line, letter),
                     IsDouble(reading) ? kUnknown : LeanOfMark(box), words_odds, in_number, word});
}

// --- How marks of both kinds look ---

constexpr double kVarianceOfEdges = 0.2;  // as they fall between rows

double ShareWithTail(double odds) {
  return 1 / (1 + std::exp(-odds));
}

// Some marks' values, each with a weight.
struct Sample {
  void Add(double value, double weight) {
    count += weight;
    sum += weight * value;
    squares += weight * value * value;
  }
  double Mean() const { return sum / count; }
  double Variance() const {
    return std::max(squares / count - Mean() * Mean(), 0.0) + kVarianceOfEdges;
  }

  double count = 0, sum = 0, squares = 0;
};

double LogDensity(double value, double mean, double variance) {
  return -0.5 * ((value - mean) * (value - mean) / variance + std::log(variance));
}

// One measure of the marks. All full stops have nearly the same, while commas have lost more or
// less of their tails.
class Measure {
 public:
  Measure(std::span<const PageMark> marks, double PageMark::*value);

  // From the odds of the marks so far.
  void Learn(std::span<const PageMark> marks);

  double Odds(const PageMark& mark) const;
  double WithoutTail() const { return plain_; }

 private:
  // Whether it shows what the others should be like.
  bool IsMeasured(const PageMark& mark) const {
    return value_ == &PageMark::depth || !IsDouble(mark.reading);
  }

  double VarianceOfFullStops(std::span<const PageMark> marks) const;

  double PageMark::*value_;
  double plain_ = 0;  // without a tail
  double plain_variance_ = kVarianceOfEdges;
  Sample tailed_;
};

// Of the marks that read as full stops, those that are none lie above the others.
Measure::Measure(std::span<const PageMark> marks, double PageMark::*value) : value_(value) {
  constexpr size_t kKnown = 2;  // full stops that stand on the baseline, for pages that have few
  EngineVector<double> values;
  for (const PageMark& mark : marks) {
    if (IsMeasured(mark) && !HasTail(mark.reading)) values.push_back(mark.*value);
  }
  if (value == &PageMark::depth) values.insert(values.end(), kKnown, 0);
  if (values.empty()) return;
  const auto low = values.begin() + static_cast<ptrdiff_t>(values.size() / 4);
  std::nth_element(values.begin(), low, values.end());
  plain_ = *low;
  plain_variance_ = VarianceOfFullStops(marks);
}

// A typewriter sets each a little higher or lower, and inks it more or less. Those that their words
// prove tell how much.
double Measure::VarianceOfFullStops(std::span<const PageMark> marks) const {
  constexpr double kLikely = -1.5, kSure = -3, kEnough = 4;
  Sample proven;
  for (const PageMark& mark : marks) {
    if (IsMeasured(mark) && !HasTail(mark.reading) && mark.words_odds <= kLikely) {
      proven.Add(mark.*value_, mark.words_odds / kSure);
    }
  }
  return proven.count < kEnough ? kVarianceOfEdges : proven.Variance();
}

void Measure::Learn(std::span<const PageMark> marks) {
  constexpr double kShortTail = 1, kLongTail = 4;  // for pages that have few
  Sample plain;
  plain.Add(plain_, 1);
  tailed_ = {};
  tailed_.Add(plain_ + kShortTail, 1);
  tailed_.Add(plain_ + kLongTail, 1);
  for (const PageMark& mark : marks) {
    if (!IsMeasured(mark)) continue;
    const double share = ShareWithTail(mark.odds);
    plain.Add(mark.*value_, 1 - share);
    tailed_.Add(mark.*value_, share);
  }
  plain_ = plain.Mean();
}

double Measure::Odds(const PageMark& mark) const {
  constexpr double kMost = 5;
  if (mark.*value_ == kUnknown && value_ == &PageMark::height) return 0;
  const double value = std::max(mark.*value_, plain_);
  return std::clamp(LogDensity(value, tailed_.Mean(), tailed_.Variance()) -
                        LogDensity(value, plain_, plain_variance_),
                    -kMost, kMost);
}

// Full stops don't lean. Where the tails of a typeface point, those of its commas that are known
// tell.
class Lean {
 public:
  void Learn(std::span<const PageMark> marks) {
    constexpr double kOfFullStops = 0.5, kOfCommas = 1;  // to either side, for pages that have few
    plain_ = tailed_ = {};
    for (const int side : {-1, 1}) {
      plain_.Add(side * kOfFullStops, 1);
      tailed_.Add(side * kOfCommas, 1);
    }
    for (const PageMark& mark : marks) {
      if (mark.lean == kUnknown) continue;
      const double share = ShareWithTail(mark.odds);
      plain_.Add(mark.lean, 1 - share);
      tailed_.Add(mark.lean, share);
    }
  }

  double Odds(const PageMark& mark) const {
    constexpr double kMost = 4;
    constexpr double kWithoutTail = 0.3;  // the share of commas that have lost all of it
    if (mark.lean == kUnknown) return 0;
    const double odds = LogDensity(mark.lean, tailed_.Mean(), tailed_.Variance()) -
                        LogDensity(mark.lean, 0, plain_.Variance());
    return std::log((1 - kWithoutTail) * std::exp(std::min(odds, kMost)) + kWithoutTail);
  }

 private:
  Sample plain_, tailed_;
};

// Full stops seldom read as commas. But on a worn page they may do so as often as commas, and then
// the reading tells nothing.
class ReadingTrust {
 public:
  void Learn(std::span<const PageMark> marks) {
    constexpr double kTailed = 0.4, kPlain = 0.035;  // that read as having one, on most worn pages
    constexpr double kWeight = 8;
    Sample tailed, plain;
    tailed.Add(kTailed, kWeight);
    plain.Add(kPlain, kWeight);
    for (const PageMark& mark : marks) {
      const double share = ShareWithTail(mark.look_odds);
      tailed.Add(HasTail(mark.reading), share);
      plain.Add(HasTail(mark.reading), 1 - share);
    }
    odds_of_tail_ = std::clamp(std::log(tailed.Mean() / plain.Mean()), 0.0, kMost);
  }

  double Odds(const PageMark& mark) const {
    constexpr double kWithoutTail = -0.5;
    return HasTail(mark.reading) ? odds_of_tail_ : kWithoutTail;
  }

 private:
  static constexpr double kMost = 2.5;

  double odds_of_tail_ = kMost;
};

// A page writes its numbers alike: its thousands end with a comma and the decimals begin with a
// point, or the other way round.
class NumberHabit {
 public:
  void Learn(std::span<const PageMark> marks) {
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
  double odds_ = 0;
};

// In "1,150.00" one mark is a comma and the other is none, which both may have lost their looks.
void CompareWithinNumbers(std::span<PageMark> marks) {
  constexpr double kClear = 1.5;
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

// A tail makes the mark both lower and higher. What is only lower stands where the baseline runs
// too high, and what is only higher is a full stop in bold type.
void LimitToTail(PageMark& mark, const Measure& depths, const Measure& heights) {
  constexpr double kMostOfWornTail = 1.5, kMostOfWornHead = 0.5;
  if (mark.height == kUnknown) return;
  const double higher = std::max(mark.height - heights.WithoutTail(), 0.0);
  const double lower = std::max(mark.depth - depths.WithoutTail(), 0.0);
  mark.depth = std::min(mark.depth, depths.WithoutTail() + higher + kMostOfWornTail);
  mark.height = std::min(mark.height, heights.WithoutTail() + lower + kMostOfWornHead);
}

// Colons are as high as an x, or lower in some types, and semicolons are higher by a tail.
void MeasureLowerHalves(std::span<PageMark> marks, double full_stop) {
  const auto is_known = [](const PageMark& mark) {
    return IsDouble(mark.reading) && mark.height != kUnknown;
  };
  constexpr double kEdge = 1;  // as edges fall between rows
  double colon = 0;
  for (const PageMark& mark : marks) {
    if (is_known(mark)) colon = std::min(colon, mark.height + kEdge);
  }
  for (PageMark& mark : marks) {
    if (is_known(mark)) mark.height += full_stop - colon;
  }
}

// What is sure of some marks tells how both kinds look, and that tells more marks.
void FindTails(std::span<PageMark> marks) {
  constexpr int kRounds = 8;
  constexpr double kAsRead = 10;
  Measure depths(marks, &PageMark::depth), heights(marks, &PageMark::height);
  MeasureLowerHalves(marks, heights.WithoutTail());
  for (PageMark& mark : marks) {
    LimitToTail(mark, depths, heights);
    mark.odds = HasTail(mark.reading) ? kAsRead : -kAsRead;
  }
  Lean leans;
  NumberHabit numbers;
  ReadingTrust trust;
  for (int round = 0; round < kRounds; ++round) {
    depths.Learn(marks);
    heights.Learn(marks);
    leans.Learn(marks);
    numbers.Learn(marks);
    for (PageMark& mark : marks) {
      // What is lower is higher, too, so that the height tells little more.
      mark.look_odds = mark.words_odds + numbers.Odds(mark) + depths.Odds(mark) +
                       heights.Odds(mark) / 2 + leans.Odds(mark);
    }
    trust.Learn(marks);
    for (PageMark& mark : marks) mark.odds = mark.look_odds + trust.Odds(mark);
    CompareWithinNumbers(marks);
  }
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
        NoteMark(line, *letter, TailOddsByWords(*word, text, IsDouble(letter->Text()[0])),
                 InNumber::kNone, first_mark);
      } else if (const InNumber place = PlaceInNumber(*word, *letter); place != InNumber::kNone) {
        NoteMark(line, *letter, TailOddsInNumber(*word, place), place, first_mark);
      } else if (IsMarkOfTime(*letter, text)) {
        NoteMark(line, *letter, kOfTime, InNumber::kNone, first_mark);
      }
      const bool is_opening_mark = text.empty() && !FirstReadingIs(letter, kLetterOrDigit);
      if (!is_opening_mark) text += letter->Text();
    }
  }
}

EngineVector<SettledCharacter> SettlePageMarks() {
  constexpr double kClear = 0.4;
  FindTails(g_marks);
  EngineVector<SettledCharacter> settled;
  for (const PageMark& mark : g_marks) {
    if (std::abs(mark.odds) < kClear || (mark.odds > 0) == HasTail(mark.reading)) continue;
    const std::string_view forms = IsDouble(mark.reading) ? ":;" : ".,";
    settled.push_back({mark.box, mark.reading, forms[mark.odds > 0]});
  }
  return settled;
}

}  // namespace dorvane
