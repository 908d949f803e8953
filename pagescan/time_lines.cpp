/*
 * Finds upright lines with dots on them, as time lines have, and makes paper of them in both the
 * ink and the picture. LineSearch works on the boxes of shapes and looks at the ink only where a
 * box can't tell. A line may be one shape with its dots, may be broken by white around them, or
 * may be missing from dots it has cut in two. The last two cases first gather likely dots, and
 * AddColumns keeps those that stand in a column, with the pieces of line at their ends.
 */
#include "pagescan/time_lines.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "engine/runtime/median.h"
#include "pagescan/even_light.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

// In AddColumns the dot itself counts as one of them, so it needs two others.
constexpr ptrdiff_t kFewestDots = 3;

bool AreAlike(int32_t size, int32_t other) {
  constexpr int32_t kUneven = 2;  // pixels
  // The play grows with the smaller size: 16 and 20 are alike, as 2 + 16 / 8 is 4, but 16 and 21
  // are not.
  return std::abs(size - other) <= kUneven + std::min(size, other) / 8;
}

bool AreOneSize(const ShapeBox& a, const ShapeBox& b) {
  return AreAlike(a.width, b.width) && AreAlike(a.height, b.height);
}

// What a shape has in a row.
struct Span {
  int32_t Width() const { return end - left; }

  // `end` is one past the last ink. In a row without ink both are equal and the width is 0.
  int32_t left, end;
};

// Trims the white at both ends of each row but counts holes between them as part of the width.
std::vector<Span> RowsOf(const ShapeBox& shape, Pix* ink) {
  std::vector<Span> rows;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    const l_uint32* const row = PixRow(ink, y);
    int32_t left = shape.left, end = shape.Right();
    while (left < end && !GET_DATA_BIT(row, left)) ++left;
    while (left < end && !GET_DATA_BIT(row, end - 1)) --end;
    rows.push_back({left, end});
  }
  return rows;
}

// A line that leads through dots, which stand out evenly to both sides. Letters touch a rule from
// one side, and the marks of an axis are no higher than it is thick.
bool HasDotsOnIt(const ShapeBox& shape, Pix* ink) {
  const std::vector<Span> rows = RowsOf(shape, ink);
  std::vector<int32_t> widths;
  for (const Span& row : rows) widths.push_back(row.Width());
  // Most rows of such a shape show the bare line, so the median is its thickness and the dots
  // don't disturb it.
  const int32_t line = Median(widths);
  if (2 * line > shape.width) return false;
  const auto is_wide = [line](const Span& row) { return 2 * row.Width() > 3 * line + 2; };
  ptrdiff_t dots = 0, others = 0;
  for (auto row = std::ranges::find_if(rows, is_wide); row != rows.end();) {
    const auto end = std::ranges::find_if_not(row, rows.end(), is_wide);
    // The line just above the bulge, or below it if the shape begins with a dot, shows how far the
    // bulge stands out to each side.
    const Span beside = row != rows.begin() ? *(row - 1) : end != rows.end() ? *end : *row;
    const int32_t height = static_cast<int32_t>(end - row);
    const Span widest = *std::ranges::max_element(row, end, {}, &Span::Width);
    const int32_t to_left = beside.left - widest.left, to_right = widest.end - beside.end;
    // One side may stand out up to three times as far as the other: 9 and 3 pass, 10 and 2 don't.
    // A bulge on one side only fails.
    const bool is_even = 2 * std::abs(to_left - to_right) <= to_left + to_right;
    const bool is_dot =
        is_even && 3 * height >= 2 * widest.Width() && 2 * height <= 3 * widest.Width();
    ++(is_dot ? dots : others);
    row = std::ranges::find_if(end, rows.end(), is_wide);
  }
  // Three dots allow no other bulge, and four allow one.
  return dots >= kFewestDots && dots > 3 * others;
}

// Sizes and gaps are mostly measured against `usual_`, the usual height of letters, so that the
// same limits serve coarse and fine scans. It keeps a reference to the shapes and the bare pointer
// to the ink, and both must outlive it.
class LineSearch {
 public:
  LineSearch(const std::vector<ShapeBox>& shapes, Pix* ink)
      : shapes_(shapes), ink_(ink), usual_(UsualHeight(LetterBoxes(shapes))) {
    std::ranges::copy_if(shapes, std::back_inserter(from_top_), [this](const ShapeBox& shape) {
      return shape.height <= kLargestDot * usual_;
    });
    std::ranges::sort(from_top_, {}, &ShapeBox::top);
  }

  std::vector<ShapeBox> Find() const {
    std::vector<ShapeBox> found;
    std::vector<ShapeBox> pieces;
    for (const ShapeBox& shape : shapes_) {
      // At least three times as high as wide and one and a half times as high as letters: with
      // letters of 20, from 30 pixels up.
      if (shape.height < 3 * shape.width || 2 * shape.height < 3 * usual_) continue;
      if (StandsAlone(shape)) pieces.push_back(shape);  // unlike the stem of an i
      if (shape.height > kLong * usual_ && HasDotsOnIt(shape, ink_)) found.push_back(shape);
    }
    AddDotsBetween(pieces, found);
    AddCutDots(found);
    return found;
  }

 private:
  static constexpr int32_t kLong = 6, kLargestDot = 4;  // heights of letters

  bool MayBeDot(const ShapeBox& shape) const {
    // About square, and from two fifths to four times the height of letters.
    return AreAlike(shape.width, shape.height) && 5 * shape.height >= 2 * usual_ &&
           shape.height <= kLargestDot * usual_;
  }

  // Strokes side by side, as in "ll", have none.
  bool HasWhiteCorners(const ShapeBox& dot) const {
    // Looks a twelfth of the size inside each corner, 2 pixels for a dot of 24, where a round dot
    // is still white.
    const int32_t left = dot.left + dot.width / 12, right = dot.Right() - 1 - dot.width / 12;
    const int32_t top = dot.top + dot.height / 12, bottom = dot.Bottom() - 1 - dot.height / 12;
    return !GET_DATA_BIT(PixRow(ink_, top), left) && !GET_DATA_BIT(PixRow(ink_, top), right) &&
           !GET_DATA_BIT(PixRow(ink_, bottom), left) && !GET_DATA_BIT(PixRow(ink_, bottom), right);
  }

  // Dots with white around them interrupt the line.
  void AddDotsBetween(const std::vector<ShapeBox>& pieces, std::vector<ShapeBox>& found) const {
    std::vector<ShapeBox> dots;
    for (const ShapeBox& shape : shapes_) {
      if (!MayBeDot(shape)) continue;
      const auto is_at_end = [&](const ShapeBox& piece) {
        // IsAtEnd also accepts pieces that overlap the dot's rows, so these are ruled out here.
        return piece.width < shape.width && IsAtEnd(shape, piece) &&
               (piece.Bottom() <= shape.top || piece.top >= shape.Bottom());
      };
      if (std::ranges::any_of(pieces, is_at_end) && StandsAlone(shape)) dots.push_back(shape);
    }
    AddColumns(dots, found);
  }

  // A pale line has been taken for a table's, and out of its dots.
  void AddCutDots(std::vector<ShapeBox>& found) const {
    std::vector<ShapeBox> dots;
    for (const ShapeBox& left : shapes_) {
      if (left.width >= left.height || 5 * left.height < usual_ ||
          left.height > kLargestDot * usual_) {
        continue;
      }
      ForEachBeside(left, [&](const ShapeBox& right) {
        // ForEachBeside visits `left` itself too; its gap is negative, which skips it.
        const int32_t gap = right.left - left.Right();
        if (gap <= 0 || right.width >= right.height ||
            !AreAlike(left.TwiceMiddleY(), right.TwiceMiddleY())) {
          return;
        }
        const ShapeBox& higher = left.height > right.height ? left : right;
        // Spans both halves and the gap, with the rows of the higher half, as the cut may have
        // shortened the other.
        const ShapeBox dot = {left.left, higher.top, right.Right() - left.left, higher.height};
        // From two thirds to nine eighths as high as wide: 16 to 27 rows for a width of 24.
        const bool is_round = 3 * dot.height >= 2 * dot.width && 8 * dot.height <= 9 * dot.width;
        if (2 * gap < dot.width && is_round && StandsAlone(dot) && HasWhiteCorners(dot) &&
            IsCutAt(Side::kRight, left) && IsCutAt(Side::kLeft, right)) {
          dots.push_back(dot);
        }
      });
    }
    AddColumns(dots, found);
  }

  // Whether it's solid from this side on, and widest in its middle. Letters with such a stem have
  // holes or their arms elsewhere.
  enum class Side { kLeft, kRight };
  bool IsCutAt(Side side, const ShapeBox& shape) const {
    // For a half of 12 by 24, ink has to begin within 3 pixels of the cut, and the middle is what
    // lies more than 6 rows from top and bottom.
    const int32_t uneven = 1 + shape.width / 6, quarter = shape.height / 4;
    int32_t solid = 0, wide = 0;
    for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
      const l_uint32* const row = PixRow(ink_, y);
      // Counts from the cut side, so one loop serves both halves.
      const auto is_ink = [&](int32_t from_side) {
        const int32_t x =
            side == Side::kLeft ? shape.left + from_side : shape.Right() - 1 - from_side;
        return GET_DATA_BIT(row, x) != 0;
      };
      int32_t first = 0, end = shape.width;
      while (first < end && !is_ink(first)) ++first;
      while (first < end && !is_ink(end - 1)) --end;
      int32_t ink = 0;
      for (int32_t x = first; x < end; ++x) ink += is_ink(x);
      solid += first < uneven && ink == end - first;
      const bool is_in_middle = y >= shape.top + quarter && y < shape.Bottom() - quarter;
      wide += is_in_middle && end >= shape.width - uneven;
    }
    // Four fifths of the rows have to be solid, 20 of 24, and at least one in the middle has to
    // reach the far side. Rows without ink don't count as solid.
    return 5 * solid >= 4 * shape.height && wide > 0;
  }

  // Adds those that stand below others of their size, and the line between them.
  void AddColumns(const std::vector<ShapeBox>& dots, std::vector<ShapeBox>& found) const {
    std::vector<ShapeBox> on_line;
    for (const ShapeBox& dot : dots) {
      std::vector<int32_t> steps;
      for (const ShapeBox& other : dots) {
        if (!AreOneSize(dot, other) || !IsInColumn(dot, other)) continue;
        steps.push_back(std::abs(other.TwiceMiddleY() - dot.TwiceMiddleY()));
      }
      if (std::ssize(steps) < kFewestDots) continue;
      on_line.push_back(dot);
      // The first and the last one may look different, as they have kept some of the line.
      std::ranges::nth_element(steps, steps.begin() + 1);  // the first one is its own
      // steps[1] is the distance to the nearest other dot, and shapes up to one and a half times
      // as far are taken. With dots 100 rows apart that is 150, enough for the next place but not
      // the one after. Only widths are compared, since leftover line changes the height.
      AddAlone(on_line, [&](const ShapeBox& shape) {
        return 2 * std::abs(shape.TwiceMiddleY() - dot.TwiceMiddleY()) <= 3 * steps[1] &&
               AreAlike(shape.width, dot.width) && IsInColumn(dot, shape);
      });
    }
    for (const ShapeBox& dot : on_line) {
      found.push_back(dot);
      AddAlone(found, [&](const ShapeBox& shape) {
        return shape.width < dot.width && IsAtEnd(dot, shape);
      });
    }
  }

  template <typename IsWanted>
  void AddAlone(std::vector<ShapeBox>& found, IsWanted is_wanted) const {
    for (const ShapeBox& shape : shapes_) {
      // A shape may be added again, as a piece between two dots is at the end of both.
      if (is_wanted(shape) && StandsAlone(shape)) found.push_back(shape);
    }
  }

  // No letters are beside it.
  bool StandsAlone(const ShapeBox& place) const {
    bool is_alone = true;
    ForEachBeside(place, [&](const ShapeBox& other) {
      const int32_t gap = std::max(other.left - place.Right(), place.left - other.Right());
      // Shapes above or below in the same columns, and the place itself, have a negative gap and
      // don't count. With letters of 20, a gap of 10 is too near and 11 is enough.
      is_alone &= gap < 0 || 2 * gap > usual_;
    });
    return is_alone;
  }

  // Visits letters and dots on the same rows.
  template <typename Visit>
  void ForEachBeside(const ShapeBox& place, Visit visit) const {
    // Nothing in `from_top_` is higher than kLargestDot letters, so what begins above this can't
    // reach down to `place`.
    auto other =
        std::ranges::lower_bound(from_top_, place.top - kLargestDot * usual_, {}, &ShapeBox::top);
    for (; other != from_top_.end() && other->top < place.Bottom(); ++other) {
      if (other->Bottom() > place.top) visit(*other);
    }
  }

  static bool IsInColumn(const ShapeBox& dot, const ShapeBox& other) {
    constexpr int32_t kPlay = 4, kSlope = 40;
    // Middles are doubled, so the play is 2 pixels, and one more for each 40 rows between the two,
    // for pages that lie askew.
    return std::abs(other.TwiceMiddleX() - dot.TwiceMiddleX()) <=
           kPlay + std::abs(other.TwiceMiddleY() - dot.TwiceMiddleY()) / kSlope;
  }

  bool IsAtEnd(const ShapeBox& dot, const ShapeBox& piece) const {
    const int32_t apart = std::max(dot.top - piece.Bottom(), piece.top - dot.Bottom());
    // At most half a letter's height away, with middles no more than a quarter of the dot's width
    // apart.
    return 2 * apart <= usual_ &&
           2 * std::abs(dot.TwiceMiddleX() - piece.TwiceMiddleX()) <= dot.width;
  }

  const std::vector<ShapeBox>& shapes_;
  Pix* const ink_;
  const int32_t usual_;
  std::vector<ShapeBox> from_top_;  // all but those higher than any dot
};

}  // namespace

bool RemoveTimeLines(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  if (shapes.size() > kMostLetters) return false;
  // The search ends before the first shape is erased, since it reads the same ink. `shapes` still
  // lists the erased ones afterwards; the result tells whether there were some.
  const std::vector<ShapeBox> found = LineSearch(shapes, ink).Find();
  for (const ShapeBox& shape : found) MakePaperOf(shape, ink, picture);
  return !found.empty();
}

}  // namespace dorvane
