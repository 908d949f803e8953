/*
 * Corrects the readings of letters that are little more than a stem, by the ink extents of their
 * rows. StrokeLetterAnswer fits lines to the sides of the middle third, measures how far the top
 * and bottom quarters reach beyond them, and turns four comparisons into a key that names the
 * characters ruled out. CheckStrokeLetter reorders the guesses by that answer, while
 * ReadFootlessStem asks only whether there is a clear stem. The functions after it look for a dot,
 * a bar or a foot in the widths of the rows. Where their conditions fail, the guesses stay as they
 * are.
 */
#include "engine/classify/stroke_letter.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

constexpr int kTallestLetter = 1024;
// CheckStrokeLetter moves guesses of these characters only; a j among them keeps its confidence.
constexpr std::string_view kStrokeCharacters = "1Iil?";

// --- The stem ---

// A reduced fraction; the denominator is positive.
struct Fraction {
  Fraction(int64_t numerator, int64_t denominator) : top(numerator), bottom(denominator) {
    // The sign of the denominator goes into the divisor, so that 6/-4 is divided by -2 and becomes
    // -3/2. The denominator must not be 0.
    const int64_t divisor = std::gcd(top, bottom) * (bottom < 0 ? -1 : 1);
    top /= divisor;
    bottom /= divisor;
  }

  int64_t top;
  int64_t bottom;
};

int64_t RoundHalfAway(int64_t numerator, int64_t denominator) {
  // Adds half before dividing, in whole numbers: for -5/2 it is (10 + 2) / 4 = 3, and the sign
  // gives -3. The denominator must be positive.
  const int64_t rounded = (std::abs(numerator) * 2 + denominator) / (2 * denominator);
  return numerator < 0 ? -rounded : rounded;
}

// Intercepts are kept to a sixteenth of a pixel.
Fraction ToSixteenths(Fraction value) {
  constexpr int64_t kFinest = 16, kLargestDenominator = 0x3FFFFFF;
  // A denominator up to 16 is kept exactly. A larger one is cut towards zero: 100/17 gives 1600 /
  // 17 = 94 sixteenths.
  if (value.bottom <= kFinest) return value;
  // Halving both parts hardly changes the value, and keeps the product with 16 below small.
  while (value.bottom > kLargestDenominator) {
    value.top /= 2;
    value.bottom /= 2;
  }
  return {value.top * kFinest / value.bottom, kFinest};
}

// The columns of a side of the stem, by row.
struct SideLine {
  // How far the column lies to the right of the line, rounded half away from zero.
  int64_t Distance(int row, int column) const {
    // Both denominators are positive, and so is their product, as RoundHalfAway needs. With slope
    // 1/2 and intercept 3 the line is at 5.5 in row 5, and column 5 gives (10 - 11) / 2, rounded
    // to -1.
    const int64_t divisor = slope.bottom * intercept.bottom;
    const int64_t line = slope.top * row * intercept.bottom + intercept.top * slope.bottom;
    return RoundHalfAway(column * divisor - line, divisor);
  }

  Fraction slope;
  Fraction intercept;
};

struct Stem {
  SideLine left;
  SideLine right;
};

struct RowRange {
  int Count() const { return end - begin; }
  // The end is the row after the last one.
  int begin;
  int end;
};

using Profile = EngineVector<InkExtent>;  // relative to the letter's left edge

const InkExtent& At(const Profile& rows, int row) {
  return rows[static_cast<size_t>(row)];
}

// A stem whose sides waver by one pixel at most is upright.
std::optional<Stem> FitUpright(const Profile& rows, RowRange band) {
  // Reads the first row before the loop, so the band must hold at least one. If that row has no
  // ink, the loop rejects it at once.
  InkExtent least = At(rows, band.begin), most = least;
  for (int row = band.begin; row < band.end; ++row) {
    const InkExtent& ink = At(rows, row);
    if (!ink.HasInk()) return std::nullopt;
    least = {std::min(least.first, ink.first), std::min(least.last, ink.last)};
    most = {std::max(most.first, ink.first), std::max(most.last, ink.last)};
  }
  if (most.first - least.first > 1 || most.last - least.last > 1) return std::nullopt;
  // The lines run along the outermost columns: when the left side lies at 4 and 5, its line is at
  // 4, and a waver of one pixel doesn't count as sticking out.
  return Stem{{{0, 1}, {least.first, 1}}, {{0, 1}, {most.last, 1}}};
}

// One slope for both sides, by least squares.
std::optional<Stem> FitSloped(const Profile& rows, RowRange band) {
  constexpr int kFewestRows = 4;
  int64_t n = 0, sum_y = 0, sum_yy = 0, sum_left = 0, sum_right = 0, sum_xy = 0;
  for (int row = band.begin; row < band.end; ++row) {
    const InkExtent& ink = At(rows, row);
    if (!ink.HasInk()) continue;
    ++n;
    sum_y += row;
    sum_yy += int64_t{row} * row;
    sum_left += ink.first;
    sum_right += ink.last;
    sum_xy += int64_t{row} * (ink.first + ink.last);
  }
  // Four different rows also keep the denominator of the slope above 0.
  if (n < kFewestRows) return std::nullopt;
  // Both sides enter one sum, hence the 2 below. If rows 0 to 3 have ink from 3, 2, 1, 0 to 5, 4,
  // 3, 2, the slope is (4 * 20 - 20 * 6) / (2 * (4 * 14 - 36)) = -40 / 40 = -1.
  const Fraction slope(n * sum_xy - (sum_left + sum_right) * sum_y,
                       2 * (n * sum_yy - sum_y * sum_y));
  const auto through_mean = [&](int64_t sum_x) {
    // Puts the line through the mean of its side. In the example above the left intercept is (6 +
    // 6) / 4 = 3 and the right one (14 + 6) / 4 = 5.
    const Fraction intercept(sum_x * slope.bottom - slope.top * sum_y, n * slope.bottom);
    return SideLine{slope, ToSixteenths(intercept)};
  };
  return Stem{through_mean(sum_left), through_mean(sum_right)};
}

bool LiesOnStem(const Stem& stem, const InkExtent& ink, int row) {
  return ink.HasInk() && std::abs(stem.left.Distance(row, ink.first)) <= 1 &&
         std::abs(stem.right.Distance(row, ink.last)) <= 1;
}

// Fits the stem to the letter's middle third. When rows at the band's ends don't lie on it, it is
// fitted once more to the rest.
std::optional<Stem> StrokeStemFit(const Profile& rows) {
  const int height = static_cast<int>(rows.size());
  // For 16 rows the band is 5 to 9. A single row gives an empty band and no stem.
  RowRange band{height / 3, 2 * height / 3};
  for (const bool may_shrink : {true, false}) {
    if (band.Count() < 1) return std::nullopt;
    if (auto stem = FitUpright(rows, band)) return stem;
    const std::optional<Stem> stem = FitSloped(rows, band);
    if (!stem) return std::nullopt;

    int good = 0;
    // Starts reversed, so that the first good row sets both ends.
    RowRange good_rows{band.end, band.begin};
    for (int row = band.begin; row < band.end; ++row) {
      if (!LiesOnStem(*stem, At(rows, row), row)) continue;
      ++good;
      good_rows = {std::min(good_rows.begin, row), row + 1};
    }
    if (good == band.Count()) return stem;
    // When both end rows are good, the bad ones lie between them and a shorter band would still
    // hold them. The stem is given up then.
    const bool ends_are_good = good_rows.begin == band.begin && good_rows.end == band.end;
    // What is left must be long enough to prove a stem: of 30 rows the band has 10, and at least 7
    // must remain.
    if (good == 0 || ends_are_good || !may_shrink || good_rows.Count() < std::max(4, height / 4)) {
      return std::nullopt;
    }
    band = good_rows;
  }
  return std::nullopt;
}

// --- What sticks out of it ---

struct Protrusions {
  int64_t left = -1;  // -1 without ink
  int64_t right = -1;
};

Protrusions StrokeProtrusions(const Profile& rows, const Stem& stem, RowRange band) {
  Protrusions most;
  for (int row = band.begin; row < band.end; ++row) {
    const InkExtent& ink = At(rows, row);
    if (!ink.HasInk()) continue;
    // Distances grow to the right, so those of the left side are negated. Ink that stays inside
    // the stem counts as 0, not less.
    most.left = std::max({most.left, -stem.left.Distance(row, ink.first), int64_t{0}});
    most.right = std::max({most.right, stem.right.Distance(row, ink.last), int64_t{0}});
  }
  return most;
}

// Compared with half of the largest protrusion: 0 below it, 1 above it, 2 equal.
int ProtrusionClass(int64_t value, int64_t largest) {
  // One pixel is no serif. All four digits become 0 then, as for a bare stem.
  if (largest <= 1) return 0;
  // The half is rounded down: of 5 it is 2, so 2 gives class 2 and 3 gives class 1.
  const int64_t half = largest / 2;
  if (value == half) return 2;
  return value > half ? 1 : 0;
}

// Digits of the key: top left, top right, bottom left, bottom right.
std::string_view StrokeAnswer(int key) {
  // The keys are octal, since StrokeLetterAnswer shifts by 8 for each digit. A flag of 2 pixels at
  // the top left and nothing elsewhere has the classes 1, 0, 0, 0 and the key 01000, which rules
  // out an I.
  switch (key) {
    case 0000:
      return "1";
    case 01000:
    case 01011:
      return "I";
    case 01001:
      return "I1";
    case 01111:
      return "l1i";
    case 02011:
    case 02012:
    case 02021:
    case 02022:
      return "?";
    default:
      // An empty answer means that there is a stem but nothing speaks against a character, unlike
      // nullopt, which means no clear stem.
      return "";
  }
}

// Wider at its last rows than in its middle.
bool HasFoot(const Letter& letter) {
  const Profile rows = LetterRowExtents(letter);
  // With fewer than two rows the subtraction below would wrap around.
  if (rows.size() < 4) return false;
  const auto width = [&rows](size_t row) { return rows[row].last - rows[row].first + 1; };
  // The row before the last must be more than half as wide again as the middle one: over a stem of
  // 3, a width of 5 is a foot (10 > 9), while 4 is not (8 < 9).
  return 2 * width(rows.size() - 2) > 3 * width(rows.size() / 2);
}

int WidthOf(const InkExtent& row) {
  return row.HasInk() ? row.last - row.first + 1 : 0;
}

// What rows of a letter have in common.
struct Part {
  Part(const Profile& rows, size_t begin, size_t end) {
    if (begin < end) widths.reserve(end - begin);
    for (size_t row = begin; row < end; ++row) {
      if (!rows[row].HasInk()) continue;
      widths.push_back(WidthOf(rows[row]));
      widest = std::max(widest, widths.back());
      left = std::min(left, rows[row].first);
    }
  }

  EngineVector<int> widths;
  int widest = 0;
  // Without ink the left edge is beyond any column, so an empty part never seems to reach further
  // left.
  int32_t left = INT32_MAX;
};

// Below the dot an i has a flag that reaches further to the left. A worn l has its own at the top,
// and single pixels may be a ragged edge.
bool HasFlagBelowDot(const Part& dot, const Part& below, int stem) {
  int flag = 0;
  // Adds up the pixels by which rows exceed the stem. One in all is still taken for a ragged edge.
  for (const int width : below.widths) flag += std::max(width - stem, 0);
  if (flag <= 1) return false;
  return below.left < dot.left || (below.left == dot.left && 4 * (below.widest - stem) > stem);
}

// Whether white parts a dot from a stem below it, or a waist where the two have run together. A
// serif of a capital or the tip of a 1 has none below it.
bool HasDot(const Letter& letter) {
  const Profile rows = LetterRowExtents(letter);
  const size_t height = rows.size();
  // Looks for the narrowest row between an eighth and three eighths of the height, and takes the
  // highest of equal ones. What lies above it is the supposed dot.
  size_t waist = height / 8;
  for (size_t row = waist; row < height * 3 / 8; ++row) {
    if (WidthOf(rows[row]) < WidthOf(rows[waist])) waist = row;
  }
  const Part dot(rows, 0, waist);
  Part body(rows, height * 3 / 8, height * 3 / 4);
  // The median keeps a few ragged rows from changing the width of the stem. It is 0 if the middle
  // has no ink, and then no inked dot passes the test below.
  const int stem = body.widths.empty() ? 0 : Median(body.widths);
  const int narrower = std::min(dot.widest, stem), narrowest = WidthOf(rows[waist]);
  if (dot.widest > 2 * stem) return false;
  if (2 * narrowest <= narrower) return true;
  // In heavy print the waist is shallow.
  return 4 * narrowest <= 3 * narrower &&
         HasFlagBelowDot(dot, Part(rows, waist, waist + height / 4), stem);
}

}  // namespace

std::optional<std::string_view> StrokeLetterAnswer(const Letter& letter) {
  if (letter.box.Height() > kTallestLetter) return std::nullopt;
  Profile rows = LetterRowExtents(letter);
  for (InkExtent& row : rows) {
    // The rows come with page columns. The fit wants them from the letter's own left edge; rows
    // without ink keep their mark.
    if (row.HasInk()) row = {row.first - letter.box.left, row.last - letter.box.left};
  }
  const std::optional<Stem> stem = StrokeStemFit(rows);
  if (!stem) return std::nullopt;

  const int height = static_cast<int>(rows.size());
  const int quarter = height / 4;
  const Protrusions top = StrokeProtrusions(rows, *stem, {0, quarter});
  const Protrusions bottom = StrokeProtrusions(rows, *stem, {height - quarter, height});
  const int64_t largest = std::max({top.left, top.right, bottom.left, bottom.right});
  int key = 0;
  for (const int64_t value : {top.left, top.right, bottom.left, bottom.right}) {
    key = key * 8 + ProtrusionClass(value, largest);
  }
  return StrokeAnswer(key);
}

bool IsRuledOut(char stroke, const Letter& letter) {
  const std::optional<std::string_view> ruled_out = StrokeLetterAnswer(letter);
  return ruled_out && ruled_out->find(stroke) != ruled_out->npos;
}

void CheckStrokeLetter(Letter& letter, bool without_lexicons) {
  if (!CharIsKnown('1') || !CharIsKnown('I')) return;
  const auto is_stroke = [](const Guess& guess) {
    return guess.IsSingleChar() && kStrokeCharacters.find(guess.text[0]) != std::string_view::npos;
  };
  const Guess* first = letter.guesses;
  while (first != nullptr && !is_stroke(*first)) first = first->next;
  // Without a reading of this kind there is nothing to sort, and the fit is spared.
  if (first == nullptr) return;
  const std::optional<std::string_view> found = StrokeLetterAnswer(letter);
  if (!found) return;

  EngineVector<Guess*> aside;
  Guess* cursor = nullptr;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    // An i stays in its place unless there are serifs all round, the one answer that names it.
    if (!is_stroke(*cursor) || (cursor->FirstCode() == 'i' && *found != "l1i")) continue;
    if (cursor->FirstCode() == 'I') {
      if (found->starts_with('I')) {
        LetterRemoveGuess(letter, cursor);
        continue;
      }
      if (without_lexicons && found->starts_with('1')) {
        cursor->confidence -= cursor->confidence / 10;
      }
    }
    // The guess is noted before it is unlinked, since the walk goes on with the same cursor.
    aside.push_back(cursor);
    LetterUnlinkGuess(letter, cursor);
  }

  // The confidences keep their order; what the shape speaks against takes the lower ones.
  EngineVector<uint16_t> confidences;
  for (const Guess* guess : aside) confidences.push_back(guess->confidence);
  const std::string_view answer = *found == "?" ? "I" : *found;
  const auto is_named = [&](const Guess* guess) {
    return answer.find(guess->text[0]) != std::string_view::npos;
  };
  // Stable, so that each group keeps its order. For a bare stem 1 900, l 800, I 700 become l, I,
  // 1, and these get 900, 800 and 700 in turn.
  std::stable_partition(aside.begin(), aside.end(),
                        [&](const Guess* guess) { return !is_named(guess); });
  for (size_t i = 0; i < aside.size(); ++i) {
    aside[i]->confidence = confidences[i];
    if (is_named(aside[i])) aside[i]->marks |= kNamedByStroke;
  }
  for (Guess* guess : aside) LetterMergeGuess(letter, guess);
}

void ReadFootlessStem(Letter& letter, int x_height) {
  constexpr std::string_view kStems = "1Il|[]\xFD";
  constexpr int kDotlessI = 0xFD, kItsCharacter = 0x131;
  const CharacterSet* characters = CurrentCharacterSet();
  // In other character sets the same code stands for another letter, so its Unicode value is
  // checked first. Of StrokeLetterAnswer only the fact counts that it found a stem, not what it
  // rules out.
  if (characters == nullptr || characters->chars[kDotlessI].unicode != kItsCharacter ||
      letter.piece_count != 1 || letter.Text().size() != 1 ||
      kStems.find(letter.Text()) == kStems.npos || !StrokeLetterAnswer(letter) || HasFoot(letter)) {
    return;
  }
  const int height = letter.box.Height();
  // Within an eighth of the height of an x: for an x of 16 this is 14 to 18 rows.
  const bool is_low = 8 * height >= 7 * x_height && 8 * height <= 9 * x_height;
  const bool is_high = 8 * height > 9 * x_height;
  const bool is_bracket = CharClassTest(letter.FirstCode(), kPunctuation);
  if (letter.FirstCode() == kDotlessI ? !is_high : !is_low && !is_bracket) return;
  // One more than the best guess puts the new reading first, unless full confidence is reached
  // already.
  const int confidence = std::min(letter.guesses->confidence + 1, kFullConfidence);
  GuessInsertCode(letter, is_low ? kDotlessI : 'l', confidence, kFromClassifier);
}

void ReadDottedStem(Letter& letter) {
  constexpr std::string_view kStems = "1Il|";
  const bool is_j = letter.Text() == "J";
  const char dotted = is_j ? 'j' : 'i';
  const bool is_stem =
      is_j || (letter.Text().size() == 1 && kStems.find(letter.Text()) != kStems.npos);
  // The dotted character must belong to the current set, or it could not be read at all.
  if (!is_stem || !CharIsKnown(dotted) || !HasDot(letter)) return;
  const int confidence = std::min(letter.guesses->confidence + 1, kFullConfidence);
  GuessInsertCode(letter, dotted, confidence, kFromClassifier);
}

void ReadDotlessT(Letter& letter) {
  Guess* i = LetterFindGuess(letter, "i");
  Guess* t = LetterFindGuess(letter, "t");
  // The t must be among the guesses already, and behind the i. In upright type, or in a letter of
  // several pieces, the i stays.
  if (i != nullptr && t != nullptr && i->confidence > t->confidence && letter.piece_count == 1 &&
      i->style.italic == kMarkYes && !HasDot(letter)) {
    LetterPreferGuess(letter, t, i, 0);
  }
}

void ReadCurvedL(Letter& letter) {
  if (letter.Text() != "L" && letter.Text() != "t") return;
  Guess* small = LetterFindGuess(letter, "l");
  // For a letter of 21 rows a width of 7 passes (21 <= 23), while 10 is too wide (30 > 23) and
  // leaves the L.
  if (small == nullptr || 3 * letter.box.Width() > letter.box.Height() + 2) return;
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  int narrowest = letter.box.Width(), widest = 0;
  // Leaves out the top eighth and the lowest third, where the foot turns, but takes in the rows
  // where a t has its bar.
  for (size_t row = rows.size() / 8; row < rows.size() * 2 / 3; ++row) {
    const int width = rows[row].HasInk() ? rows[row].last - rows[row].first + 1 : 0;
    narrowest = std::min(narrowest, width);
    widest = std::max(widest, width);
  }
  // Allows a quarter more than the narrowest row and one pixel. A stem of 3 passes with 12 <= 19,
  // but a bar of 7 across it fails with 28 > 19.
  if (4 * widest <= 5 * narrowest + 4) LetterPreferGuess(letter, small, letter.guesses, 0);
}

}  // namespace dorvane
