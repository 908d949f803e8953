/*
 * Measures the white between letters and words, and from it tells where a word may be split, how
 * far it may reach for its neighbours and whether two words are one number. GapBetween corrects
 * the distance of two boxes for slant and overhang and fills the table of gaps; the thresholds
 * come from the line's spacing or, for a word alone, from its own letters. StandInOneNumber rules
 * out a unit first, then compares figures by their places and by the white inside both words.
 * WordGapSides needs the statistics that LetterSpacingStats made of the same word. The words
 * themselves are only read.
 */
#include "engine/words/measure/letter_gaps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/figure_style.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/prep/preprocessing.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/measure/word_white.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// The code of a first reading of one character, 0 without.
int SingleCode(const Letter& letter) {
  return letter.guesses != nullptr && letter.guesses->IsSingleChar() ? letter.guesses->FirstCode()
                                                                     : 0;
}

// --- Gaps between letters ---

// What a word says of its letters' slant.
struct WordSlant {
  // Without a baseline a word doesn't count as italic, since the corrections for slant are
  // measured from there.
  explicit WordSlant(const WordChunk& word)
      : baseline(word.baseline_row), is_italic(word.baseline_row > 0 && WordIsItalic(word)) {}

  int baseline;  // 0 or less: unknown
  bool is_italic;
};

// A slanted letter leans over the gap behind it.
int LeanToTheRight(const Letter& letter, const WordSlant& slant) {
  // The last character of a joined letter is the one beside the gap. The tall stroke of b, h and k
  // stands at their left and doesn't lean over it.
  const int code = letter.LastCode();
  if (!slant.is_italic || code == 0 || code == 'b' || code == 'h' || code == 'k') return 0;
  const int height = slant.baseline - letter.box.top;
  // A quarter of the height above the baseline, rounded: 30 rows widen the gap by 8.
  return height > 0 ? (height + 2) / 4 : 0;
}

// How far the letter's foot reaches to the left of what stands on the baseline. An underscore has
// nothing there.
int FootLength(const Letter& letter, int baseline) {
  if (letter.combs == nullptr || letter.box.top >= baseline) return 0;
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  // Starts at the right edge and moves left with the ink of each row down to the baseline. If the
  // box begins at 100 and that ink at 104, the foot is 4 long.
  int left = letter.box.right;
  for (int y = letter.box.top; y <= std::min(baseline, letter.box.bottom); ++y) {
    const InkExtent& ink = rows[static_cast<size_t>(y - letter.box.top)];
    if (ink.HasInk()) left = std::min(left, ink.first);
  }
  return left - letter.box.left;
}

// And its foot reaches into the gap before it; a t begins further to the right than it seems.
int ReachToTheLeft(const Letter& letter, const WordSlant& slant) {
  if (!slant.is_italic || letter.guesses == nullptr) return 0;
  const int height = slant.baseline - letter.box.top;
  const int depth = letter.box.bottom - slant.baseline;
  const int code = letter.guesses->FirstCode();
  // The correction for a t is negative and narrows the gap: 27 rows above the baseline give -5.
  if (code == 't') return height > 0 ? -(height + 3) / 6 : 0;
  if (code == 'q' || depth <= 0) return 0;
  // Only letters that go below the baseline get here. A depth of 10 gives 3, unless the outline
  // shows a longer foot.
  return std::max((depth + 2) / 4, FootLength(letter, slant.baseline));
}

// Digits stand in places of one width, and slashes have no blanks beside them: nothing hangs over
// in 27/12/2022.
bool IsInNumberOrPath(const Letter& left, const Letter& right) {
  constexpr uint32_t kOfNumber = kDigit | kAfterDigit;
  const int before = left.LastCode(), behind = right.FirstCode();
  return before == '/' || behind == '/' ||
         (CharClassTest(before, kOfNumber) && CharClassTest(behind, kOfNumber));
}

bool MayHangOver(const Letter& left, const Letter& right) {
  constexpr int kLikelyReading = 400;
  constexpr std::string_view kReachingBack = "jVW";
  // HangsOver has its own check for numbers and paths. The one below keeps the weaker signs, a
  // second reading or the letter behind, from counting there.
  if (HangsOver(left, right)) return true;
  if (IsInNumberOrPath(left, right)) return false;
  const Guess* second = left.guesses != nullptr ? left.guesses->next : nullptr;
  if (second != nullptr && second->confidence > kLikelyReading &&
      CharShapeTest(second->LastCode(), kLeansRight)) {
    return true;
  }
  return right.guesses != nullptr &&
         kReachingBack.find(right.guesses->text[0]) != std::string_view::npos;
}

// What the outlines of two letters leave free within their boxes.
int WhiteWithin(const Letter& left, const Letter& right) {
  const int height = std::max(left.box.Height(), right.box.Height());
  const double white = WhiteBetween(left, right, height) * height;
  // The distance of the boxes is taken off because GapBetween has it in its sum already. With
  // boxes 3 apart and 9 of white, 6 are added to a gap of 2.
  return static_cast<int>(std::lround(white)) - (right.box.left - left.box.right);
}

int GapBetween(const Letter& left, const WordSlant& left_slant, const Letter& right,
               const WordSlant& right_slant, int baseline) {
  // Right edges belong to the box, so boxes that touch have a gap of 0 and overlapping ones a
  // negative gap.
  int gap = right.box.left - left.box.right - 1;
  gap += LeanToTheRight(left, left_slant) + ReachToTheLeft(right, right_slant);
  if (baseline > 0 && MayHangOver(left, right)) {
    // Behind a slanted letter the addition is an even number, about an eighth of box.Down(): 31
    // gives 40 / 8 = 5, then 6 / 2 = 3, and adds 6.
    gap +=
        left_slant.is_italic ? 2 * (((left.box.Down() + 9) / 8 + 1) / 2) : WhiteWithin(left, right);
  }
  return gap;
}

// --- Spacing ---

// A sum of widths, and how many there are.
struct WidthMean {
  void Add(int width) {
    sum += width;
    ++count;
  }
  // The mean of nothing is 0, which lets callers take the largest of several means without asking
  // which exist.
  int Mean() const { return count > 0 ? sum / count : 0; }

  int sum = 0;
  int count = 0;
};

// The columns that a character takes when all are as wide as an ordinary one.
struct Cell {
  int left;
  int right;
};
Cell CellOf(const Letter& letter, int ordinary_width) {
  const int code = letter.FirstCode();
  const bool fills_it = CharShapeTest(code, kWide) ||
                        (CharShapeTest(code, kOrdinaryWidth) && !CharShapeTest(code, kNarrow));
  if (fills_it) return {letter.box.left, letter.box.right};
  // A narrow character gets a whole place around its middle: at middle 50 and an ordinary width of
  // 20, it takes 40 to 60.
  const int middle = letter.box.MiddleX();
  return {middle - ordinary_width / 2, middle + ordinary_width / 2};
}

// The threshold for a word that is alone in its line, from its own letters.
int OwnGapThreshold(const WordChunk& word) {
  constexpr int kManyLetters = 20;
  WidthMean ordinary, wide, strokes, gaps;
  const Letter* previous = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (previous != nullptr) gaps.Add(letter->box.left - previous->box.right - 1);
    previous = letter;
    const int code = SingleCode(*letter);
    if (CharShapeTest(code, kOrdinaryWidth)) {
      ordinary.Add(letter->box.Width());
    } else if (CharShapeTest(code, kWide)) {
      wide.Add(letter->box.Width());
    } else if (CharShapeTest(code, kSingleStroke)) {
      strokes.Add(letter->box.Width());
    }
  }
  // The three kinds are brought to about one measure. Strokes 5 wide, ordinary letters of 24 and
  // wide ones of 36 give 5, 12 and 12, so the threshold is 12.
  int threshold = std::max({strokes.Mean(), ordinary.Mean() / 2, wide.Mean() / 3});
  if (ordinary.count + wide.count + strokes.count > kManyLetters && word.line != nullptr) {
    threshold = std::max(threshold, SpacingOf(word).letter_gap);
  }
  // A widely spaced word must not fall apart at its usual gaps, so the threshold is at least a
  // quarter above their mean: 12 gives 15.
  return std::max(threshold, gaps.Mean() + gaps.Mean() / 4);
}

// How much white stands between the figures of a number at most, as a part of their height. A 1 may
// take a narrow place, or leave much of a wide one free: its own neighbours tell. Raised ones stand
// closer together.
class NumberWhite {
 public:
  explicit NumberWhite(const Letter& figure) : figure_(figure) {}

  void Add(const WordChunk& word) {
    for (const Letter* left = word.letters; left != nullptr && left->next != nullptr;
         left = left->next) {
      const Letter& right = *left->next;
      // Only neighbours that both read as digits, and are of the size of the figure in question,
      // serve as samples.
      if (!FirstReadingIs(left, kDigit) || !FirstReadingIs(&right, kDigit)) continue;
      if (!AreFiguresOfOneSize(figure_, *left) || !AreFiguresOfOneSize(figure_, right)) continue;
      std::optional<double>& widest = widest_[OnesOf(*left, right)];
      widest = std::max(widest.value_or(0), Between(*left, right));
      int& step = widest_steps_[OnesOf(*left, right)];
      step = std::max(step, StepOf(*left, right));
    }
  }

  // Whether there is clearly more between these two. A 1 takes no more room than other figures.
  bool IsExceededBetween(const Letter& left, const Letter& right) const {
    constexpr double kClearly = 0.17, kFarther = 0.125;
    // Steps of pairs with fewer ones count as well. With a single 1 in the pair, these are the
    // steps without a 1 and those with one.
    const std::span steps = std::span(widest_steps_).first(OnesOf(left, right) + 1);
    const int widest_step = std::ranges::max(steps);
    const double little = kFarther * FigureHeight(left, right);
    // For figures 40 high, 5 are allowed on top of the widest step: after 30, a step of 36 is too
    // far. A widest step of 0 means that there was no sample.
    if (widest_step > 0 && StepOf(left, right) > widest_step + little) return true;
    const auto& [of_others, beside_one, of_ones] = widest_;
    std::optional<double> widest = widest_[OnesOf(left, right)];
    // Only a pair of two ones can get here without samples of its own. Its white is continued from
    // the others: 0.12 without a 1 and 0.20 beside one give 0.28.
    if (!widest && beside_one && of_others) widest = 2 * *beside_one - *of_others;
    // Without any sample nothing is exceeded, and the white doesn't speak against one number.
    return widest && Between(left, right) > *widest + kClearly;
  }

 private:
  // Finished letters have no outline any more, so that the white between their boxes counts.
  static double Between(const Letter& left, const Letter& right) {
    return WhiteBetween(left, right, FigureHeight(left, right));
  }

  static int StepOf(const Letter& left, const Letter& right) {
    return right.box.MiddleX() - left.box.MiddleX();
  }

  // The result is 0, 1 or 2 and is used directly as an index into both arrays.
  static size_t OnesOf(const Letter& left, const Letter& right) {
    return size_t{ReadsAsStroke(&left)} + size_t{ReadsAsStroke(&right)};
  }

  const Letter& figure_;                         // of the size that counts
  std::array<std::optional<double>, 3> widest_;  // by how many of the two are a 1
  std::array<int, 3> widest_steps_{};            // from middle to middle, too
};

// Alone, a 1 may read as an I, but so may bars and slashes. Joined with a finished word, letters
// that weren't read yet never would be.
bool MayBeOneBeside(const Letter& digit, const WordChunk& number, const WordChunk& word) {
  // The word must have at least one letter. It passes as a 1 only up to 9/8 of the digit's height:
  // beside a digit of 40 rows, up to 45.
  for (const Letter* letter = number.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) return false;
  }
  const Letter& letter = *word.letters;
  return FirstReadingIs(&digit, kDigit) && letter.next == nullptr && ReadsAsStroke(&letter) &&
         letter.Text() != "|" && LetterFindGuess(letter, "/") == nullptr &&
         8 * letter.box.Height() <= 9 * digit.box.Height();
}

bool MayBeFigure(const Letter& letter) {
  return FirstReadingIs(&letter, kDigit) || ReadsAsStroke(&letter);
}

int TopOfFigures(const WordChunk& number) {
  // IsUnitBehind calls this only when the first letter is a digit, so the start value is the top
  // of a figure.
  int top = number.letters->box.top;
  for (const Letter* letter = number.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kDigit)) top = std::min(top, letter->box.top);
  }
  return top;
}

// StandInOneNumber needs letters on both sides, which is checked first. When it gives no answer,
// the words aren't one number.
bool IsOneNumber(const WordChunk& left, const WordChunk& right) {
  return left.letters != nullptr && right.letters != nullptr &&
         StandInOneNumber(left, right).value_or(false);
}

bool ConsistsOf(const WordChunk& word, uint32_t char_class, uint32_t except) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!CharClassTest(letter->FirstCode(), char_class) ||
        CharClassTest(letter->FirstCode(), except)) {
      return false;
    }
  }
  // An empty word consists of nothing. GapLimitsOf relies on this, as AttachMarks looks at the
  // first letter unchecked.
  return word.letters != nullptr;
}

// Alone, a comma and a bar look like an apostrophe, but reach below the middle of their neighbour.
bool IsNoApostrophe(const WordChunk& mark, const WordChunk& neighbour) {
  constexpr std::string_view kRaised = "'\x91\x92";
  // Beside a word from row 100 to 140, a mark whose bottom lies below row 120 is no apostrophe.
  return kRaised.find(static_cast<char>(mark.letters->FirstCode())) != std::string_view::npos &&
         2 * mark.box.bottom > neighbour.box.top + neighbour.box.bottom;
}

// The word has an opening bracket that this one closes.
bool ClosesBracketOf(const WordChunk& word, int code) {
  const std::string_view pair = code == ')' ? "()" : code == ']' ? "[]" : "";
  int open = 0;
  for (const Letter* letter = word.letters; letter != nullptr && !pair.empty();
       letter = letter->next) {
    // Opening brackets count up and closing ones down, so in "(a)" nothing is left open, while
    // "(a" leaves one.
    open += (letter->FirstCode() == pair[0]) - (letter->FirstCode() == pair[1]);
  }
  return open > 0;
}

// Marks that were printed apart from their word go to the nearer side. In "[ a ]", however, a
// bracket is hardly nearer to one side than to the other.
void AttachMarks(const WordChunk& word, GapLimits& limits) {
  constexpr int kFar = 32'767;
  const LineSpacing& spacing = SpacingOf(word);
  const int reach = spacing.letter_width +
                    (spacing.line_class != kProportionalLine ? spacing.letter_width / 8 : 0);
  // A side without a word is so far away that the test against the reach fails, and the missing
  // neighbour isn't looked at.
  const int before = word.previous != nullptr ? word.box.left - word.previous->box.right : kFar;
  const int behind = word.next != nullptr ? word.next->box.left - word.box.right : kFar;
  const int code = word.letters->FirstCode();
  const auto is_nearer = [code](int gap, int other) {
    // A bracket must be nearer by a third: 10 against 14 isn't enough, 10 against 16 is. At equal
    // distances a mark goes to neither side.
    return CharIsBracket(code) ? 3 * gap < 2 * other : gap < other;
  };
  const bool closes_bracket = word.previous != nullptr && ClosesBracketOf(*word.previous, code);
  // A bracket that closes one in the word before needs no such margin, since its place is known
  // from the pair.
  if ((closes_bracket ? before < behind : is_nearer(before, behind)) && before < reach) {
    limits.attaches_left =
        CharClassTest(code, kClosingMark) && !IsNoApostrophe(word, *word.previous);
  }
  if (is_nearer(behind, before) && behind < reach) {
    limits.attaches_right = CharClassTest(code, kOpeningMark) && !IsNoApostrophe(word, *word.next);
  }
}

}  // namespace

bool IsMostlyNumber(const WordChunk& word) {
  int letters = 0, digits = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    if (CharClassTest(letter->FirstCode(), kDigit | kNumbering)) ++digits;
  }
  // More than half is needed: 3 of 4 or 3 of 5. An empty word is no number.
  return digits > letters / 2;
}

bool WordIsItalic(const WordChunk& word) {
  // A negative value for the word overrules the marks of its letters.
  if (word.italic < 0) return false;
  int letters = 0, italic = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    if (letter->guesses != nullptr && letter->guesses->style.italic == kMarkYes) ++italic;
  }
  // More than half of all letters must be marked, and those without a reading count against it. Of
  // 4 letters it takes 3.
  return italic >= letters / 2 + 1;
}

bool HangsOver(const Letter& left, const Letter& right) {
  return CharShapeTest(left.LastCode(), kLeansRight) && !IsInNumberOrPath(left, right);
}

// The word must have a letter. A word of 3 letters fills four places: 0 for the gap before it, 1
// and 2 for those inside and 3 for the gap behind it.
LetterGapTable LetterGapTableOf(const WordChunk& word) {
  LetterGapTable table;
  const WordSlant slant(word);
  const Letter* last = word.letters;
  table.gaps[0] = LetterGapTable::kNoPreviousWord;
  if (word.previous != nullptr && word.previous->letters != nullptr) {
    // The neighbour brings its own slant and baseline, as an upright word may stand beside an
    // italic one.
    const WordSlant previous(*word.previous);
    table.gaps[0] =
        GapBetween(*LastLetter(*word.previous), previous, *last, slant, previous.baseline);
  }
  // The count rises with each gap that is stored and ends as the index of the gap behind. It stops
  // at kMostLetters, which keeps the index within bounds.
  for (table.letters = 1; last->next != nullptr && table.letters < LetterGapTable::kMostLetters;
       last = last->next) {
    table.gaps[static_cast<size_t>(table.letters++)] =
        GapBetween(*last, slant, *last->next, slant, slant.baseline);
  }
  int& behind = table.gaps[static_cast<size_t>(table.letters)];
  behind = LetterGapTable::kNoNextWord;
  if (word.next != nullptr && word.next->letters != nullptr) {
    const WordSlant next(*word.next);
    behind = GapBetween(*last, slant, *word.next->letters, next, next.baseline);
  }
  return table;
}

// The word must belong to a line, whose estimates are read unchecked.
int SplitGapThreshold(const WordChunk& word) {
  constexpr int kEnoughSamples = 4;
  const LineSpacing& spacing = SpacingOf(word);
  int threshold = spacing.word_gap_floor;
  const Estimate* estimate = word.line->estimate;
  const EstEntry* gap = estimate != nullptr ? estimate->lists[kWordGap] : nullptr;
  // Searches the list for the first gap with enough samples whose half is above the floor. The
  // estimate can therefore only raise the threshold: with a floor of 10, a gap of 26 gives 13.
  while (gap != nullptr && (gap->sample_count < kEnoughSamples || gap->value <= 2 * threshold)) {
    gap = gap->next;
  }
  if (gap != nullptr) threshold = gap->value / 2;
  const bool is_italic = WordIsItalic(word);
  // Italic words are split at a quarter less, but not below the word gap of the line: 13 becomes
  // 10.
  if (is_italic) threshold = std::max(threshold - (threshold + 2) / 4, spacing.word_gap);
  threshold = std::max(threshold, CurrentResolution().min_letter_gap - 1);
  // Only a word without neighbours in its line, and not from a dot matrix printer, is measured by
  // its own letters.
  if (word.previous != nullptr || word.next != nullptr || DotMatrixFlag()) return threshold;

  const int own = OwnGapThreshold(word);
  if (!is_italic) return own != 0 ? std::min(threshold, own) : threshold;
  const int upright = own - (own + 2) / 4;
  // The word's own threshold can only lower the one from the line, and 0 means that its letters
  // gave none.
  return upright != 0 ? std::min(threshold, upright) : threshold;
}

GapLimits GapLimitsOf(const WordChunk& word) {
  GapLimits limits;
  const LineSpacing& spacing = SpacingOf(word);
  const int width = spacing.letter_width;
  const FontRecord* font = word.font_id != 0 ? FontRecordGet(word.font_id) : nullptr;
  const bool is_monospaced = font != nullptr && font->pitch.FirstLeads();
  limits.outer = width;
  // A wide gap of 16 gives 16 + 2 + 1 = 19 for join, and from that 2 + 4 + 1 = 7 for tight, unless
  // the width is less.
  limits.join = spacing.wide_word_gap + spacing.wide_word_gap / 8 + 1;
  if (spacing.line_class != kProportionalLine || is_monospaced) limits.outer += limits.outer / 4;
  // Taken before join is raised for numbers further down, so tight doesn't grow with it.
  limits.tight = std::min(limits.join / 8 + limits.join / 4 + 1, width & ~1);
  if (ConsistsOf(word, kPunctuation, kStandsAlone)) AttachMarks(word, limits);

  const WordChunk* previous = word.previous;
  // What follows is for numbers and words that fit a pattern, unless the word before is marked as
  // standing beside numbers.
  if (((word.flags & kFitsPattern) == 0 && !IsMostlyNumber(word)) ||
      (previous != nullptr && (previous->verification_class & kBesideNumbers) != 0)) {
    return limits;
  }
  // Replaces the value from above, including the addition for fixed pitch. A width of 32 gives 48,
  // and join becomes at least 36 / 4 = 9.
  limits.outer = width + (width + 1) / 2;
  const int digit_width = width + width / 8;
  limits.join = std::max(limits.join, digit_width / 4);
  return limits;
}

bool WordEndMarkTest(const WordChunk& word, int gap, int letter_gap) {
  const Letter* last = word.letters;
  if (last == nullptr) return false;
  if (last->next == nullptr) {
    // A bullet alone ends its word at any gap.
    if (last->FirstCode() == kBulletMark) return true;
  } else {
    // Opening marks may stand before the one that counts.
    while (last != nullptr && CharClassTest(last->FirstCode(), kOpeningMark) &&
           !CharClassTest(last->FirstCode(), kStandsAlone)) {
      last = last->next;
    }
    // Exactly one character may follow the opening marks: "(a" goes on, "(ab" doesn't, nor does a
    // word of opening marks alone.
    if (last == nullptr || last->next != nullptr) return false;
  }
  if (last->guesses == nullptr) return false;
  const int code = last->guesses->FirstCode();
  // At a letter gap of 8, a mark that stands alone needs 6 of white and any other character more
  // than 12. Other punctuation doesn't pass.
  if (CharClassTest(code, kStandsAlone)) return gap >= letter_gap / 2 + letter_gap / 4;
  return !CharClassTest(code, kPunctuation) && gap > letter_gap + letter_gap / 2;
}

// Tells a unit such as l from a last digit 1. Both look like a stroke, so the decision rests on
// its distance, the blank of the line and how far it rises above the figures.
bool IsUnitBehind(const WordChunk& number, const WordChunk& word) {
  constexpr double kLeastOfFigure = 0.22, kLeastOfLetter = 0.12;  // of the height
  const Letter &last = *LastLetter(number), &unit = *word.letters;
  double blank = number.blank_behind.value_or(0);  // as the whole line tells
  if (blank <= 0 || unit.next != nullptr || !ReadsAsStroke(&unit) ||
      !FirstReadingIs(number.letters, kDigit) || !MayBeFigure(last)) {
    return false;
  }
  if (ReadsAsStroke(&last)) {
    // In "11", both are alike.
    const bool is_as_wide = std::abs(unit.box.Width() - last.box.Width()) <= 1;
    // The alike pair must be ruled out first, or the white around a 1 would make its twin a unit.
    if (is_as_wide && StandAlike(unit.box, last.box, 1)) return false;
    blank /= 2;  // a 1 leaves some white itself
  }
  const int height = FigureHeight(last);
  const int step = unit.box.MiddleX() - last.box.MiddleX();
  const double beyond_place = step - FigureStep('0', '0') * height;
  const int rise = TopOfFigures(number) - unit.box.top;
  const double least = FirstReadingIs(&unit, kDigit) ? kLeastOfFigure : kLeastOfLetter;
  // The three are added, so several weak signs can do together. With figures 40 high, 2 + 3 + 1 =
  // 6 is enough for a letter, which needs more than 4.8, but not for a stroke that reads as a
  // digit, which needs more than 8.8.
  return beyond_place + blank + rise > least * height;
}

// Both words need letters. No value means that these two characters say nothing about a number.
std::optional<bool> StandInOneNumber(const WordChunk& left_word, const WordChunk& right_word) {
  const Letter &left = *LastLetter(left_word), &right = *right_word.letters;
  // As parts of the figures' height.
  constexpr double kWidestGap[] = {0.28, 0.45, 0.55};  // by how many of the two are a 1
  constexpr double kWidestStep = 0.17, kWidestWithBlank = 0.25, kWidestBesideMark = 0.25;
  int before = left.LastCode(), behind = right.FirstCode();
  // A lone stroke beside digits is taken for a 1 from here on, which lets it pass the tests for
  // digits.
  if (MayBeOneBeside(right, right_word, left_word)) before = '1';
  if (MayBeOneBeside(left, left_word, right_word)) behind = '1';
  const int gap = right.box.left - left.box.right - 1;
  const double blank = left_word.blank_behind.value_or(0);  // as the whole line tells
  // Must come before the test for digits, where a unit that reads as a 1 would be joined to its
  // number.
  if (IsUnitBehind(left_word, right_word)) return false;
  const bool is_digit_before = CharClassTest(before, kDigit);
  const bool is_digit_behind = CharClassTest(behind, kDigit);
  if (is_digit_before && is_digit_behind) {
    const int height = FigureHeight(left, right);
    // A figure that ends more than a quarter of the height above the foot of the other is a raised
    // note number. Old-style figures may differ like this within a number.
    const bool is_note_number = right.box.bottom < left.box.bottom - height / 4 &&
                                !(FiguresAreOldStyle() && MayStandBesideHanging(left, right));
    if (is_note_number) return false;
    const int ones = (before == '1') + (behind == '1');
    const int step = right.box.MiddleX() - left.box.MiddleX();
    const double usual = FigureStep(before, behind);
    // With figures 40 high, the gap may be 11 without a 1, 18 beside one and 22 between two. The
    // step is tested too, since a narrow 1 can hide in a wide gap.
    if (gap > height * kWidestGap[ones] || step > height * (usual + kWidestStep)) {
      return false;
    }
    // "NR3 1GN"
    if (ones < 2 && step + blank > height * (usual + kWidestWithBlank)) return false;
    // The general limits have passed; now the pair must also fit the spacing inside the two words
    // themselves.
    NumberWhite white(left);
    white.Add(left_word);
    white.Add(right_word);
    return !white.IsExceededBetween(left, right);
  }
  // Half of what the digit leaves free in its place belongs to its own side. If the step is 0.6
  // and the height 40, a digit 16 wide leaves (24 - 16) / 2 = 4.
  const auto free_in_place = [](const Letter& digit, int code) {
    return (FigureStep(code, code) * FigureHeight(digit) - digit.box.Width()) / 2;
  };
  const auto is_beside_mark = [&](const Letter& digit, int code) {
    // In that case a gap of 13 counts as 9 and is within the 10 allowed beside a mark.
    return gap - free_in_place(digit, code) <= FigureHeight(digit) * kWidestBesideMark;
  };
  constexpr uint32_t kOfNumber = kAfterDigit | kNumbering;
  if (is_digit_before && CharClassTest(behind, kOfNumber)) return is_beside_mark(left, before);
  if (is_digit_behind && CharClassTest(before, kOfNumber)) {
    // "91, 189": an old-style 1 takes no more room than it needs.
    const double most = std::max(FigureHeight(right) / 10.0, free_in_place(right, behind));
    return blank <= most && is_beside_mark(right, behind);
  }
  return std::nullopt;
}

// False means that a letter had no reading of a single character, or that there were none, and the
// statistics are left as they were. They should come in fresh, because the largest gap is only
// ever raised.
bool LetterSpacingStats(const WordChunk& word, SpacingStats& stats) {
  WidthMean ordinary, wide;
  int letters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    const int code = SingleCode(*letter);
    if (code == 0) return false;
    // Narrow letters are left out of both means but still counted as letters, so that a word with
    // one of them isn't taken for monospaced.
    if (CharShapeTest(code, kNarrow)) continue;
    if (CharShapeTest(code, kOrdinaryWidth)) {
      ordinary.Add(letter->box.Width());
    } else if (CharShapeTest(code, kWide)) {
      wide.Add(letter->box.Width());
    }
  }
  if (letters == 0) return false;
  stats.ordinary_width = ordinary.Mean();
  stats.wide_width = wide.Mean();
  // Wide letters may exceed the ordinary ones by less than a tenth: with 30 and 32, 3 > 2 holds;
  // with 30 and 33 it doesn't.
  stats.is_monospaced = ordinary.count == letters ||
                        (ordinary.count + wide.count == letters &&
                         stats.ordinary_width / 10 > stats.wide_width - stats.ordinary_width);

  WidthMean gaps;
  const Letter* first = word.letters;
  Cell cell = CellOf(*first, stats.ordinary_width);
  stats.left = cell.left;
  for (const Letter* letter = first->next; letter != nullptr; letter = letter->next) {
    const Cell next = CellOf(*letter, stats.ordinary_width);
    const int gap = next.left - cell.right - 1;
    // Places that touch or overlap say nothing of the spacing and would pull the mean down.
    if (gap >= 1) gaps.Add(gap);
    stats.largest_gap = std::max(stats.largest_gap, gap);
    cell = next;
  }
  stats.right = cell.right;
  // At least 1, also for a single letter, so that limits derived from it don't become 0.
  stats.mean_gap = std::max(gaps.Mean(), 1);
  stats.largest_gap = std::max(stats.largest_gap, stats.mean_gap);
  return true;
}

WideSides WordGapSides(const WordChunk& word, const SpacingStats& stats) {
  // An ordinary width of 24 gives at least 9, even when the letters stand closely together.
  int limit = std::max(stats.largest_gap, stats.ordinary_width / 3 + 1);
  if (stats.is_monospaced) limit = std::max(limit, 2 * stats.mean_gap);
  const auto is_narrow = [](const Letter* letter) {
    return letter != nullptr && CharShapeTest(SingleCode(*letter), kNarrow);
  };
  WideSides sides;
  if (const WordChunk* previous = word.previous) {
    const Letter* last = LastLetter(*previous);
    // A narrow letter at the edge is measured from its place, as CellOf does within the word,
    // because the white beside it would make the gap look wide.
    const int gap = is_narrow(last) ? stats.left - last->box.MiddleX() - stats.ordinary_width / 2
                                    : stats.left - previous->box.right - 1;
    // Only a gap that is wide enough is tested for a number, and one inside a number doesn't count
    // as a word gap.
    sides.left = gap > limit && !IsOneNumber(*previous, word);
  }
  if (const WordChunk* next = word.next) {
    const int gap = is_narrow(next->letters)
                        ? next->letters->box.MiddleX() - stats.right - stats.ordinary_width / 2
                        : next->box.left - stats.right;
    sides.right = gap > limit && !IsOneNumber(word, *next);
  }
  return sides;
}

}  // namespace dorvane
