/*
 * Tells whether figures are old-style, with some rising above the small letters and some sinking
 * below the baseline, or lining, and how far apart their middles stand. NoteFigureStyle adds a
 * word's votes and steps to running totals and sets the style; SelectFigureStyle sets it without
 * adding anything. The heights depend on that shared setting, so the style has to be selected
 * before the figures of a word are measured. FigureStep turns the gathered steps into the distance
 * to expect.
 */
#include "engine/classify/figure_style.h"

#include <algorithm>
#include <array>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/number_characters.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

struct FigureVotes {
  int old_style = 0;
  int lining = 0;
};
FigureVotes g_votes;
const ReadingState g_votes_state(g_votes);

// How far the middles of neighbours lie apart, in hundredths of their height.
class FigureSteps {
 public:
  void Add(int step) {
    if (step < kNarrowest || step >= kEnd) return;
    ++counts_[static_cast<size_t>(step - kNarrowest)];
    ++total_;
  }

  // The middle one, or `usual` while few are known.
  int Median(int usual) const {
    // At least one step must be known for the loop below to end inside the array. It stops at the
    // first step with more than half of them at or before it: 78, 79, 79 and 83 give 79.
    constexpr int kFew = 3;
    if (total_ < kFew) return usual;
    size_t i = 0;
    for (int passed = counts_[0]; 2 * passed <= total_; passed += counts_[i]) ++i;
    return kNarrowest + static_cast<int>(i);
  }

 private:
  static constexpr int kNarrowest = 45, kEnd = 100;
  std::array<int, kEnd - kNarrowest> counts_{};
  int total_ = 0;
};

// Pairs without a 1, pairs that end in one and pairs that begin with one. A pair of two ones goes
// into none of them.
struct {
  FigureSteps of_others;
  FigureSteps to_one;
  FigureSteps from_one;
} g_steps;
const ReadingState g_steps_state(g_steps);

constexpr int kNone = -1;

// The code of the digit, not its value: '7' gives 55. Callers test for a negative result.
int DigitOf(const Letter& letter) {
  constexpr int kReadable = 400;
  const Guess* guess = letter.guesses;
  const bool is_digit = guess != nullptr && guess->IsSingleChar() &&
                        guess->confidence >= kReadable && CharClassTest(guess->FirstCode(), kDigit);
  return is_digit ? guess->FirstCode() : kNone;
}

// In a number, an old-style 1 may still read as a small I, and a 0 as an o.
int DigitMeantBy(const Letter& letter) {
  if (!FirstReadingIs(&letter, kLetterOrDigit)) return kNone;
  if (LetterFindGuess(letter, "I") != nullptr) return '1';
  const bool is_low_zero = FirstReadingIs(&letter, kSmallLetter) && FigureLike(letter) == '0';
  return is_low_zero ? '0' : DigitOf(letter);
}

bool IsNumber(const WordChunk& word) {
  bool has_digit = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    has_digit |= DigitOf(*letter) >= 0;
    if (DigitMeantBy(*letter) < 0 && FirstReadingIs(letter, kLetterClass)) return false;
  }
  return has_digit;
}

// Two neighbours whose old-style forms end at different lines can't be mistaken.
void Vote(const Letter& left, const Letter& right, bool is_number, FigureVotes& votes) {
  const auto digit_of = is_number ? DigitMeantBy : DigitOf;
  const int digit = digit_of(left), next = digit_of(right);
  if (digit < 0 || next < 0) return;
  const auto stands = [](int code, int line) {
    return (OldStyleExtent(code) & (kTopMask | kBottomMask) & line) != 0 ? 1 : 0;
  };
  // 1 when only the left form goes below the baseline, -1 when only the right one does, 0 when
  // they are alike. The sign later turns the measured difference so that it's positive when the
  // boxes differ as old-style forms would: bottoms at 100 and 110 with -1 give +10.
  const int lower = stands(digit, kBottomAtDescender) - stands(next, kBottomAtDescender);
  const int higher = stands(digit, kTopAtCapitalLine) - stands(next, kTopAtCapitalLine);
  if (lower == 0 && higher == 0) return;
  const int height = std::min(left.box.Height(), right.box.Height());
  if (2 * height <= std::max(left.box.Height(), right.box.Height())) return;  // a quotation mark
  const int steps =
      lower * (left.box.bottom - right.box.bottom) + higher * (right.box.top - left.box.top);
  const int lines = (lower != 0) + (higher != 0);
  // At a height of 30 and one differing line, a step of 5 or more votes for old style and one of 3
  // or less, also a negative one, for lining. A step of 4 gives no vote.
  if (6 * steps >= lines * height) ++votes.old_style;
  if (10 * steps <= lines * height) ++votes.lining;
}

FigureVotes VotesOf(const WordChunk& word) {
  FigureVotes votes;
  const bool is_number = IsNumber(word);
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->next != nullptr) Vote(*letter, *letter->next, is_number, votes);
  }
  return votes;
}

// A number shows its own style. Bold type may have another one than the text around it.
void Select(const FigureVotes& of_word) {
  // A tie, which includes a word without votes, falls back on the totals. When these are tied too,
  // the figures count as lining.
  const bool is_clear = of_word.old_style != of_word.lining;
  const FigureVotes& votes = is_clear ? of_word : g_votes;
  SetFiguresAreOldStyle(votes.old_style > votes.lining);
}

void Measure(const Letter& left, const Letter& right) {
  const int digit = DigitOf(left), next = DigitOf(right);
  // The step between two ones would mix both departures that FigureStep adds up, so it's left out.
  if (digit < 0 || next < 0 || (digit == '1' && next == '1')) return;
  if (!AreFiguresOfOneSize(left, right)) return;
  const int height = FigureHeight(left, right);
  // Middles 24 apart at a height of 30 make a step of 80.
  const int step = 100 * (right.box.MiddleX() - left.box.MiddleX()) / height;
  FigureSteps& steps = digit == '1'  ? g_steps.from_one
                       : next == '1' ? g_steps.to_one
                                     : g_steps.of_others;
  steps.Add(step);
}

// Old-style ones that are as high as an x.
bool IsLow(const Letter& digit) {
  return FiguresAreOldStyle() &&
         OldStyleExtent(digit.FirstCode()) == (kTopAtXLine | kBottomAtBaseline);
}

}  // namespace

void NoteFigureStyle(const WordChunk& word) {
  const FigureVotes votes = VotesOf(word);
  g_votes.old_style += votes.old_style;
  g_votes.lining += votes.lining;
  // Must come before the measuring, since FigureHeight stretches low figures only while the style
  // is old.
  Select(votes);
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->next != nullptr) Measure(*letter, *letter->next);
  }
}

void SelectFigureStyle(const WordChunk& word) {
  Select(VotesOf(word));
}

// The full height a figure stands for: a low one of 20 counts as 28.
int FigureHeight(const Letter& digit) {
  const int height = digit.box.Height();
  return IsLow(digit) ? height * 7 / 5 : height;
}

int FigureHeight(const Letter& left, const Letter& right) {
  // The taller neighbour shows the full height itself, which is better than an estimate from the
  // low one.
  if (IsLow(left) != IsLow(right)) return (IsLow(left) ? right : left).box.Height();
  return std::max(FigureHeight(left), FigureHeight(right));
}

bool AreFiguresOfOneSize(const Letter& left, const Letter& right) {
  const auto [lower, higher] = std::minmax({FigureHeight(left), FigureHeight(right)});
  // A low 20, taken as 28, goes with a 30, as 112 >= 90; a raised 18 in lining type doesn't, as 72
  // < 90.
  return 4 * lower >= 3 * higher;
}

// In multiples of the figure height. Each 1 adds its own departure from the usual step: with
// medians of 79, 72 to a one and 74 from a one, "11" gives 79 - 7 - 5 = 67, or 0.67. While fewer
// than three steps with a 1 are known, that departure is 0.
double FigureStep(int left, int right) {
  constexpr int kInMostTypes = 79;
  const int usual = g_steps.of_others.Median(kInMostTypes);
  const int more_to_one = right == '1' ? g_steps.to_one.Median(usual) - usual : 0;
  const int more_from_one = left == '1' ? g_steps.from_one.Median(usual) - usual : 0;
  return (usual + more_to_one + more_from_one) / 100.0;
}

}  // namespace dorvane
