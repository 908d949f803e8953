/*
 * A glyph is cut into the figure above its stroke or bar and the one below, and VoteForDigits
 * judges both. ReadFractionSign handles slanted strokes in letters already guessed to be a
 * fraction sign, ReadStackedFraction level bars in letters of low confidence. Both pass their two
 * figures to FractionOf, which picks from a fixed list, and have ReadAsFraction enter the result.
 * A glyph that fails a test before that keeps its guesses.
 */
#include "engine/classify/fraction_sign.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/worn_glyph.h"

namespace dorvane {
namespace {

// The stroke, from the lower left corner to the upper right one. Near both, no figure touches it.
class Stroke {
 public:
  // Two rows, an eighth of the height from the top and the bottom, fix the line. In a glyph 40
  // rows high these are rows 5 and 34. The first ink from the right in the upper one and from the
  // left in the lower one is taken for the stroke.
  explicit Stroke(const ByteMap& glyph)
      : head_row_(glyph.height / 8), foot_row_(glyph.height - 1 - glyph.height / 8) {
    const auto has_ink = [&glyph](int row, int x) { return glyph.Row(row)[x] != 0; };
    int head_begin = glyph.width, foot_begin = 0, foot_end;
    while (head_begin > 0 && !has_ink(head_row_, head_begin - 1)) --head_begin;
    head_end_ = head_begin;
    while (head_begin > 0 && has_ink(head_row_, head_begin - 1)) --head_begin;
    while (foot_begin < glyph.width && !has_ink(foot_row_, foot_begin)) ++foot_begin;
    foot_end = foot_begin;
    while (foot_end < glyph.width && has_ink(foot_row_, foot_end)) ++foot_end;
    thickness_ = std::max(head_end_ - head_begin, foot_end - foot_begin);
    // The wider of the two runs counts as the thickness, so the lower end is set again to fit it.
    foot_end_ = foot_begin + thickness_;
    // The stroke must begin in the left third, end in the right third and be no thicker than a
    // third of the width. A row without ink fails this. StandsFree comes last because it needs
    // both ends.
    is_across_ = 3 * foot_begin <= glyph.width && 3 * head_end_ >= 2 * glyph.width &&
                 3 * thickness_ <= glyph.width && StandsFree(glyph);
  }

  bool IsAcross() const { return is_across_; }
  int EndIn(int row) const {
    // This is the straight line through both right ends. With ends at column 30 in row 5 and
    // column 8 in row 34, row 20 gives 8 + 22 * 14 / 29 = 18. The two rows must differ; from the
    // least height of ReadFractionSign on, they do.
    return foot_end_ + (head_end_ - foot_end_) * (foot_row_ - row) / (foot_row_ - head_row_);
  }
  int BeginIn(int row) const { return EndIn(row) - thickness_; }

 private:
  // Of two figures that touch, as in "44", one has a stem below its corner.
  bool StandsFree(const ByteMap& glyph) const {
    for (int row = head_row_; row < glyph.height / 3; ++row) {
      // Two columns of slack keep the stroke's own uneven edge from counting as another figure.
      for (int x = EndIn(row) + 2; x < glyph.width; ++x) {
        if (glyph.Row(row)[x] != 0) return false;
      }
    }
    return true;
  }

  int head_row_, foot_row_;
  int head_end_, foot_end_;  // its columns there
  int thickness_;
  bool is_across_;
};

// The ink on one side of the stroke, as a glyph of its own.
ByteMap FigureBeside(const ByteMap& glyph, const Stroke& stroke, bool is_above) {
  constexpr int kRough = 1;            // columns by which its edge wavers
  const auto columns = [&](int row) {  // the stroke's line goes on beyond the glyph
    const int edge = is_above ? stroke.BeginIn(row) - kRough : stroke.EndIn(row) + kRough;
    // Beyond the two measured rows the line can run out of the glyph, so the column is held within
    // it.
    const int within = std::clamp<int>(edge, 0, glyph.width);
    return is_above ? std::pair(0, within) : std::pair(within, int{glyph.width});
  };
  int left = glyph.width, right = -1, top = glyph.height, bottom = -1;
  // The upper figure is sought in the top two thirds and the lower one in the bottom two, which
  // leaves out the far end of the stroke. In the middle third, where both searches go, the stroke
  // parts them.
  const int first = is_above ? 0 : glyph.height / 3;
  const int last = is_above ? 2 * glyph.height / 3 : glyph.height - 1;
  for (int y = first; y <= last; ++y) {
    const auto [begin, end] = columns(y);
    for (int x = begin; x < end; ++x) {
      if (glyph.Row(y)[x] == 0) continue;
      left = std::min(left, x);
      right = std::max(right, x);
      top = std::min(top, y);
      bottom = y;
    }
  }
  ByteMap figure;
  if (right < left) return figure;
  figure.Reset(right - left + 1, bottom - top + 1);
  for (int y = top; y <= bottom; ++y) {
    // The column limits apply again, since the box around a figure can also take in a piece of the
    // stroke.
    const auto [begin, end] = columns(y);
    for (int x = std::max(begin, left); x < std::min(end, right + 1); ++x) {
      figure.Row(y - top)[x - left] = glyph.Row(y)[x];
    }
  }
  return figure;
}

// As "3/4"; empty where both figures hardly make one.
std::string_view FractionOf(const ByteMap& above, const ByteMap& below) {
  static constexpr std::string_view kFractions[] = {"1/2", "1/4", "3/4", "1/3", "2/3",
                                                    "1/8", "3/8", "5/8", "7/8"};
  constexpr float kLikely = 0.5f;
  if (above.IsEmpty() || below.IsEmpty()) return {};
  const DigitVotes upper = VoteForDigits(above), lower = VoteForDigits(below);
  const auto odds = [&](std::string_view text) {
    // Both digits have to be likely: votes of 0.7 and 0.7 give 0.49, which is too little.
    return upper[static_cast<size_t>(text[0] - '0')] * lower[static_cast<size_t>(text[2] - '0')];
  };
  const std::string_view best = *std::ranges::max_element(kFractions, {}, odds);
  return odds(best) >= kLikely ? best : std::string_view();
}

// The ink of these rows, as a glyph of its own.
ByteMap FigureInRows(const ByteMap& glyph, int first, int end) {
  int left = glyph.width, right = -1;
  for (int y = first; y < end; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      if (glyph.Row(y)[x] == 0) continue;
      left = std::min(left, x);
      right = std::max(right, x);
    }
  }
  ByteMap figure;
  if (right < left) return figure;
  // Blank columns at the sides are cut off, but the rows stay as the caller chose them.
  figure.Reset(right - left + 1, end - first);
  for (int y = first; y < end; ++y) {
    std::copy_n(glyph.Row(y) + left, figure.width, figure.Row(y - first));
  }
  return figure;
}

// One figure above a level bar and one below it, which may touch it; empty for all else. The arms of
// joined letters, as those of "ti", are higher than the middle.
std::string_view StackedFractionIn(const ByteMap& glyph) {
  const auto ink_in = [&glyph](int row) {
    return glyph.width - std::count(glyph.Row(row), glyph.Row(row) + glyph.width, 0);
  };
  // Seven eighths of the width must be ink, so a bar 16 columns wide may have two gaps.
  const auto is_bar = [&](int row) { return 8 * ink_in(row) >= 7 * glyph.width; };
  const int height = glyph.height, last = height * 3 / 5;
  // The bar is sought between two and three fifths of the height, in rows 12 to 17 of 30. If none
  // is found, both limits end at the same row and the glyph is refused.
  int above = height * 2 / 5;
  while (above < last && !is_bar(above)) ++above;
  int below = above;
  while (below < last && is_bar(below)) ++below;
  // A bar thicker than a sixth of the height is refused too: of 30 rows it may take 5.
  if (above == below || 6 * (below - above) > height) return {};
  while (above > 0 && ink_in(above - 1) == 0) --above;
  while (below < height && ink_in(below) == 0) ++below;
  // Once blank rows next to the bar are taken off, both figures need a quarter of the height,
  // which is 8 rows of 30. A figure that touches the bar has no such rows to lose.
  if (4 * above < height || 4 * (height - below) < height) return {};
  return FractionOf(FigureInRows(glyph, 0, above), FigureInRows(glyph, below, height));
}

void ReadAsFraction(Letter& letter, std::string_view text) {
  constexpr int kClear = 700;
  // Where the character set has no sign for the fraction, as for "1/3", it is written out as text.
  const int code = FractionSignOf(text);
  if (!LetterReadAs(letter, code != 0 ? CodeText(code) : text, kFromClassifier)) return;
  // The confidence is raised to 700 where it was lower, and otherwise kept.
  const int confidence = std::max<int>(letter.guesses->confidence, kClear);
  GuessSetConfidence(*letter.guesses, confidence, kFromClassifier);
}

}  // namespace

bool IsFractionSign(int code) {
  // The code alone isn't enough: the loaded character set must also class it as something that
  // follows a digit.
  return (code == kQuarter || code == kHalf || code == kThreeQuarters) &&
         CharClassTest(code, kAfterDigit);
}

int FractionSignOf(std::string_view text) {
  const int code = text == "1/2"   ? kHalf
                   : text == "1/4" ? kQuarter
                   : text == "3/4" ? kThreeQuarters
                                   : 0;
  return IsFractionSign(code) ? code : 0;
}

void ReadFractionSign(Letter& letter) {
  constexpr int kLeastHeight = 10;
  const Guess* guess = letter.guesses;
  // The percent sign is passed over once, and the guess after it has to be a fraction sign.
  if (letter.Text() == "%") guess = guess->next;  // also a stroke across
  if (guess == nullptr || !IsFractionSign(guess->FirstCode())) return;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  if (glyph.height < kLeastHeight) return;
  const Stroke stroke(glyph);
  if (!stroke.IsAcross()) return;
  const std::string_view text =
      FractionOf(FigureBeside(glyph, stroke, true), FigureBeside(glyph, stroke, false));
  if (!text.empty()) ReadAsFraction(letter, text);
}

void ReadStackedFraction(Letter& letter) {
  constexpr int kWeak = 400, kLeastHeight = 24;
  const int height = letter.box.Height(), width = letter.box.Width();
  // These tests need no glyph, so they come before it is fetched. A letter 24 rows high may be at
  // most 18 columns wide.
  if (LetterTopConfidence(&letter) >= kWeak || height < kLeastHeight || 4 * width > 3 * height ||
      !letter.HasInk()) {
    return;
  }
  ByteMap scratch;
  const std::string_view text = StackedFractionIn(LetterGlyph(letter, scratch));
  if (!text.empty()) ReadAsFraction(letter, text);
}

}  // namespace dorvane
