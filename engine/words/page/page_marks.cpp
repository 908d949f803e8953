#include "engine/words/page/page_marks.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/text_characters.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/page/mark_context.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Odds are logarithms, so that they add up. Above 0 a mark has a tail, as commas and semicolons do.
// What each sign is worth was fitted to books, manuals and drawn pages with their true text.
struct PageMark {
  InNumber in_number = InNumber::kNone;
  double odds_around = 0;  // by all but its depth

  Rect box = {};
  char reading = 0;
  double x_height = 0;
  double depth = 0;  // below the baseline, in heights of small letters
  double lean = 0;   // also in these
  bool has_broken_tail = false;
  double odds = 0;  // by everything
};

EngineVector<PageMark> g_marks;  // of the lines so far
const ReadingState g_marks_state(g_marks);

bool IsDouble(char reading) {
  return reading == ':' || reading == ';';
}

int64_t Size(const PageMark& mark) {
  return int64_t{mark.box.Width()} * mark.box.Height();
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

// How much wider the blank behind the word is than behind others of its line, in heights of small
// letters: many pages part sentences by wider blanks than words.
double ExtraBlankBehind(const WordChunk& marked) {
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
  if (marked.next == nullptr || others.size() < kFewest) return 0;
  const double extra = blank_behind(marked) - Median(others);
  return std::clamp(extra / marked.line->references.x_height, 0.0, 1.0);
}

bool HasInk(int32_t left, int32_t right, int32_t y) {
  while (left <= right && !BitRowTest(CurrentPage().Row(y), left)) ++left;
  return left <= right;
}

// Of the two dots of a colon or a semicolon only the lower one may have a tail. The widest gap
// parts them, as a worn tail has gaps, too.
Rect LowerDot(Rect box) {
  int32_t above = box.top, widest = 0;
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    if (!HasInk(box.left, box.right, y)) continue;
    if (y - above > widest) {
      widest = y - above;
      box.top = y;
    }
    above = y;
  }
  box.bottom = above;
  return box;
}

// Thin tails break, and what is left of them lies below the mark as specks that belong to no
// letter. Ink that goes on beside the mark is none of them.
Rect WithBrokenTail(Rect dot, int32_t x_height) {
  const Rect page = CurrentPage().Box();
  const int32_t lowest = std::min(dot.bottom + x_height / 3, page.bottom);
  const int32_t left = std::max(dot.left - dot.Width() / 2, page.left);
  const int32_t beside = std::min(dot.right + 1, page.right);
  for (int32_t y = dot.bottom + 1; y <= lowest; ++y) {
    if (!HasInk(left, dot.right, y)) continue;
    if (HasInk(left, left, y) || HasInk(beside, beside, y)) break;
    dot.bottom = y;
  }
  return dot;
}

bool HasGap(const Rect& mark) {
  bool is_white = false;
  for (int32_t y = mark.top; y <= mark.bottom; ++y) {
    const bool has_ink = HasInk(mark.left, mark.right, y);
    if (has_ink && is_white) return true;
    is_white = !has_ink;
  }
  return false;
}

// How far the lower half of the mark's ink lies to one side of the upper one, in columns. A dot is
// round, and of a comma even the stump leans.
double LeanOf(const Rect& mark) {
  double ink[2] = {}, sum[2] = {};
  for (int32_t y = mark.top; y <= mark.bottom; ++y) {
    const int32_t from_middle = 2 * y - mark.top - mark.bottom;
    if (from_middle == 0) continue;
    for (int32_t x = mark.left; x <= mark.right; ++x) {
      if (!HasInk(x, x, y)) continue;
      ++ink[from_middle > 0];
      sum[from_middle > 0] += x;
    }
  }
  return ink[0] > 0 && ink[1] > 0 ? std::abs(sum[0] / ink[0] - sum[1] / ink[1]) : 0;
}

void NoteMark(const TextLineRec& line, const Letter& letter, InNumber in_number, double odds) {
  const std::optional<double> baseline = BaselineAt(line, letter.box.MiddleX());
  if (!baseline) return;
  const double x_height = line.references.x_height;
  double depth = (letter.box.bottom - *baseline) / x_height;
  if (8 * depth < -1) return;  // a raised dot, or dirt
  const char reading = letter.Text()[0];
  const Rect box = line.references.level.OnPage(letter.box);
  const bool has_ink = PageHasPixels() && RectIntersection(box, CurrentPage().Box()) == box;
  Rect dot = has_ink && IsDouble(reading) ? LowerDot(box) : box;
  // Below decimal points and colons, specks are more often dirt.
  const bool may_be_comma = in_number == InNumber::kNone && !IsDouble(reading);
  if (has_ink && may_be_comma) dot = WithBrokenTail(dot, line.references.x_height);
  depth += (dot.bottom - box.bottom) / x_height;
  // A tail makes the mark higher than wide. What is only lower has none, as on typewriters.
  constexpr double kEdge = 0.1;  // as edges fall between rows
  g_marks.push_back({.in_number = in_number,
                     .odds_around = odds,
                     .box = box,
                     .reading = reading,
                     .x_height = x_height,
                     .depth = std::min(depth, (dot.Height() - dot.Width()) / x_height + kEdge),
                     .lean = has_ink ? LeanOf(dot) / x_height : 0,
                     .has_broken_tail = has_ink && HasGap(dot)});
}

// --- What the page tells ---

double Share(double odds) {
  return 1 / (1 + std::exp(-odds));
}

// By all but its place on the line.
bool IsFullStop(const PageMark& mark) {
  return !IsDouble(mark.reading) && mark.odds_around < 0;
}

// How many pixels the dots take that end sentences and shortened words; 0 without any.
int64_t FullStopSize(std::span<const PageMark> marks) {
  EngineVector<int64_t> sizes;
  for (const PageMark& mark : marks) {
    if (IsFullStop(mark)) sizes.push_back(Size(mark));
  }
  return sizes.empty() ? 0 : Median(sizes);
}

// How deep the tails of a page hang, how far its full stops stray, and how many tails it has lost.
// The more it keeps, the surer a mark without one is a full stop. It begins with what most pages
// are like.
class Tails {
 public:
  Tails() = default;
  explicit Tails(std::span<const PageMark> marks) {
    constexpr double kOfMost = 3;    // counts like so many marks
    constexpr double kFarthest = 3;  // what lies lower is none
    const int64_t full_stop = FullStopSize(marks);
    double count = kOfMost, sum = kOfMost * depth_, lost = 0, broken = 0, sentences = 0;
    double full_stops = kOfMost, squares = kOfMost * stray_ * stray_;
    for (const PageMark& mark : marks) {
      const double share = Share(mark.odds);
      if (mark.depth > LeastDepth(mark)) {
        kept_ += share;
        count += share;
        sum += share * mark.depth;
        if (mark.has_broken_tail) broken += share;
      } else {
        if (Size(mark) > full_stop) lost += share;  // worn heads of commas are no neat dots
        sentences += 1 - Share(mark.odds_around);
      }
      if (IsFullStop(mark)) {
        const double rows = std::clamp(mark.depth * mark.x_height, 0.0, kFarthest);
        full_stops += 1 - share;
        squares += (1 - share) * rows * rows;
      }
    }
    stray_ = std::sqrt(squares / full_stops);
    depth_ = sum / count;
    lost_ += std::min(lost, sentences);  // a list of abbreviations has none
    lost_ = std::max(lost_, broken);     // where many break, some go
  }

  double Odds(const PageMark& mark) const {
    constexpr double kOfDepth = 88, kMost = 7;
    constexpr double kLeanOfDots = 0.02, kMostByLean = 0.06;  // the edges of dots are uneven
    const double least = std::min(2 * std::log(lost_ / kept_), 0.0);
    const double lean = std::clamp(mark.lean - kLeanOfDots, 0.0, kMostByLean);
    return std::clamp(kOfDepth * (mark.depth + lean - LeastDepth(mark)), least, kMost);
  }

 private:
  // In small print a full stop that lies a row or two too low has no tail, either. But where all of
  // them stand on the line, short tails count.
  double LeastDepth(const PageMark& mark) const {
    constexpr double kPart = 0.3, kMostRows = 1.6, kStrays = 3;
    return std::max(kPart * depth_, std::min(kMostRows, kStrays * stray_) / mark.x_height);
  }

  double depth_ = 0.29;
  double stray_ = 1;  // below the baseline, in rows
  double lost_ = 0.5, kept_ = 8;
};

bool IsInAmount(const PageMark& mark) {
  return mark.in_number == InNumber::kEndsThousands || mark.in_number == InNumber::kBeginsDecimals;
}

// A page writes its numbers alike: its thousands end with a comma and the decimals begin with a
// point, or the other way round. But what looks like thousands may be a measure or a code, however
// many amounts there are.
class NumberHabit {
 public:
  explicit NumberHabit(std::span<const PageMark> marks) {
    double with_commas = 1, with_points = 1;  // for pages that have few
    for (const PageMark& mark : marks) {
      if (!IsInAmount(mark)) continue;
      const double share = Share(mark.odds);
      const double commas = mark.in_number == InNumber::kEndsThousands ? share : 1 - share;
      with_commas += commas;
      with_points += 1 - commas;
    }
    odds_ = std::clamp(std::log(with_commas / with_points), -kMost, kMost);
  }

  double Odds(const PageMark& mark) const {
    return !IsInAmount(mark) ? 0 : mark.in_number == InNumber::kEndsThousands ? odds_ : -odds_;
  }

 private:
  static constexpr double kMost = 1.7;

  double odds_;
};

// What the page tells depends on which marks have tails, and the other way round.
void FindTails(std::span<PageMark> marks) {
  constexpr int kRounds = 3;
  Tails tails;
  for (int round = 0; round < kRounds; ++round) {
    for (PageMark& mark : marks) mark.odds = mark.odds_around + tails.Odds(mark);
    const NumberHabit numbers(marks);
    for (PageMark& mark : marks) mark.odds += numbers.Odds(mark);
    tails = Tails(marks);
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
         IsFigure(text.back()) && FirstReadingIs(letter.next, kDigit);
}

}  // namespace

void NotePageMarks(const TextLineRec& line) {
  constexpr double kReading = 1.3, kBlank = -2.5;
  if (!line.references.is_known || line.references.x_height <= 0) return;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    std::string text;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      const bool is_end_mark = IsEndMark(*letter, text);
      if (is_end_mark || IsMarkOfTime(*letter, text)) {
        const char reading = letter->Text()[0];
        double odds = HasTail(reading) ? kReading : -kReading;
        odds += is_end_mark ? TailOddsByWords(*word, text, IsDouble(reading)) +
                                  kBlank * ExtraBlankBehind(*word)
                            : kTailOddsInTime;
        NoteMark(line, *letter, InNumber::kNone, odds);
      } else if (const InNumber place = PlaceInNumber(*word, *letter); place != InNumber::kNone) {
        NoteMark(line, *letter, place, TailOddsInNumber(*word, place));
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
