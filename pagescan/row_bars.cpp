/*
 * Finds upright bars that recur straight above one another and turns them into paper. The
 * constructor of RowBars sorts the shapes by width, drops those that look like print and joins
 * dashes into whole bars. Find then keeps the bars that have a high one in line with them and
 * nothing close by. Both read the caller's list of shapes, which must outlive the object. The
 * pictures change only once all bars are found, so none is judged by what is left of another.
 */
#include "pagescan/row_bars.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>

#include "engine/runtime/median.h"
#include "pagescan/even_light.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

// How much darker than paper the strokes of a shape are.
int32_t DepthOf(const ShapeBox& shape, const PixRows& greys) {
  // Takes the darkest pixel of each row and then the median of the rows, so a few blank or blurred
  // rows don't count.
  std::vector<int32_t> depths;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    int32_t darkest = kPaper;
    for (int32_t x = shape.left; x < shape.Right(); ++x) {
      darkest = std::min<int32_t>(darkest, GET_DATA_BYTE(greys[y], x));
    }
    depths.push_back(kPaper - darkest);
  }
  return Median(std::move(depths));
}

// Measures only shapes of the size of letters: at a text height of 14, those 14 to 27 high and 5
// to 27 wide. With none it answers 0, and then whatever is darker than paper at all counts as
// dark.
int32_t DepthOfPrint(const std::vector<ShapeBox>& shapes, int32_t text_height,
                     const PixRows& greys) {
  constexpr size_t kEnough = 500;
  std::vector<int32_t> depths;
  for (const ShapeBox& shape : shapes) {
    const bool is_letter = 3 * shape.width > text_height && shape.height >= text_height &&
                           shape.height < 2 * text_height && shape.width < 2 * text_height;
    if (is_letter) depths.push_back(DepthOf(shape, greys));
    if (depths.size() == kEnough) break;
  }
  return depths.empty() ? 0 : Median(std::move(depths));
}

// Of a box of 8 by 40 pixels, 240 must be ink.
bool IsSolid(const ShapeBox& shape, Pix* ink) {
  const auto& [left, top, width, height] = shape;
  return 4 * CountPixels(Clipped(ink, left, top, width, height).get()) >= 3 * width * height;
}

class RowBars {
 public:
  RowBars(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even)
      : text_height_(text_height), shapes_(shapes) {
    std::vector<ShapeBox> thin, thick;
    for (const ShapeBox& shape : shapes) {
      if (shape.width <= WidestThin()) {
        thin.push_back(shape);
      } else if (shape.width <= text_height && IsHigh(shape) && IsSolid(shape, ink)) {
        thick.push_back(shape);
      }
    }
    if (thin.empty() && thick.empty()) return;
    const PixRows greys(even);
    const int32_t palest = 7 * DepthOfPrint(shapes, text_height, greys) / 10;
    const auto is_dark = [&](const ShapeBox& shape) { return DepthOf(shape, greys) > palest; };
    // Dark strokes go before dashes are joined, or they could lengthen a pale bar.
    std::erase_if(thin, is_dark);
    JoinDashes(thin);
    // This comes before HasFellows counts what is left, so that capitals standing on their lines
    // can't prove a bar.
    std::erase_if(thick, [&](const ShapeBox& shape) { return !HangsBelowLine(shape); });
    std::ranges::copy_if(thick, std::back_inserter(bars_), [&](const ShapeBox& shape) {
      return !is_dark(shape) || HasFellows(shape, thick);
    });
  }

  // Bars that are higher than letters prove what stands in line with them.
  std::vector<ShapeBox> Find() const {
    // No bar is in line with itself, so a single high one finds no proof and stays. A low one goes
    // if a high one is in line with it.
    std::vector<ShapeBox> high, found;
    std::ranges::copy_if(bars_, std::back_inserter(high),
                         [&](const ShapeBox& bar) { return IsHigh(bar) && StandsAlone(bar); });
    std::ranges::copy_if(bars_, std::back_inserter(found), [&](const ShapeBox& bar) {
      const auto is_in_line = [&](const ShapeBox& other) { return AreInLine(bar, other); };
      return std::ranges::any_of(high, is_in_line) && StandsAlone(bar);
    });
    return found;
  }

 private:
  // At a text height of 14 this is 4 pixels, and it is at least 3.
  int32_t WidestThin() const { return std::max(text_height_ / 4, 2) + 1; }

  // At a text height of 14 a bar is high from 24 pixels on: 240 against 238.
  bool IsHigh(const ShapeBox& bar) const { return 10 * bar.height >= 17 * text_height_; }

  // Thick bars are as wide as the strokes of large figures and capitals. But those stand on a line
  // of the text behind them: an initial on its last one.
  bool HangsBelowLine(const ShapeBox& bar) const {
    constexpr int32_t kReach = 10;  // in heights of text
    std::vector<int32_t> feet;
    for (const ShapeBox& shape : shapes_) {
      const int32_t middle = shape.top + shape.height / 2;
      if (shape.left >= bar.Right() && shape.left < bar.Right() + kReach * text_height_ &&
          middle > bar.top && middle < bar.Bottom() && 4 * shape.height > 3 * text_height_) {
        feet.push_back(shape.Bottom());
      }
    }
    // Without text to its right, nothing tells a thick bar from a capital, so it's left alone.
    if (feet.empty()) return false;
    // Feet of upper lines would spoil the median. With text 14 high and the lowest foot at 114,
    // those at less than 104 are dropped.
    const int32_t last_line = std::ranges::max(feet) - 3 * text_height_ / 4;
    std::erase_if(feet, [&](int32_t foot) { return foot < last_line; });
    // With text 14 high and feet at 64, a bar that ends at 80 hangs 16 below, while a capital that
    // ends at 64 doesn't hang at all.
    return 8 * (bar.Bottom() - Median(std::move(feet))) > text_height_;
  }

  // No letter stands in three lines at the same place and hangs below each.
  bool HasFellows(const ShapeBox& bar, const std::vector<ShapeBox>& thick) const {
    // The bar itself is in the list too, but AreInLine refuses it, so two others are needed.
    return std::ranges::count_if(thick, [&](const ShapeBox& other) {
             return std::abs(bar.width - other.width) <= 1 && AreInLine(bar, other);
           }) >= 2;
  }

  // The shapes come from the top down.
  void JoinDashes(const std::vector<ShapeBox>& thin) {
    constexpr int32_t kAside = 2;  // pixels
    std::vector<size_t> lowest;    // of the bars at each place, one more than its index
    for (const ShapeBox& dash : thin) {
      // The shift keeps `near` from falling below 0 for a dash at the left edge.
      const auto at = static_cast<size_t>(Middle(dash) + kAside);
      if (lowest.size() <= at + kAside) lowest.resize(at + kAside + 1);
      size_t bar = 0;
      for (size_t near = at - kAside; near <= at + kAside; ++near) {
        // At a text height of 14, gaps of up to 7 pixels are bridged.
        const bool goes_on =
            lowest[near] != 0 && 2 * (dash.top - bars_[lowest[near] - 1].Bottom()) <= text_height_;
        // Where several bars go on, the one begun last wins.
        if (goes_on) bar = std::max(bar, lowest[near]);
      }
      if (bar == 0) {
        bars_.push_back(dash);
        bar = bars_.size();
      }
      lowest[at] = bar;
      // Taken only after push_back, which may move the bars. The top needn't change, since no
      // later dash starts higher.
      ShapeBox& whole = bars_[bar - 1];
      const int32_t right = std::max(whole.Right(), dash.Right());
      whole.left = std::min(whole.left, dash.left);
      whole.width = right - whole.left;
      whole.height = std::max(whole.Bottom(), dash.Bottom()) - whole.top;
    }
  }

  bool StandsAlone(const ShapeBox& bar) const {
    const int32_t near = text_height_ / 3;
    return std::ranges::none_of(shapes_, [&](const ShapeBox& shape) {
      // What lies within the bar's own columns may be one of its dashes, and doesn't count as a
      // neighbour.
      const bool is_part = shape.left >= bar.left && shape.Right() <= bar.Right();
      return !is_part && shape.left < bar.Right() + near && bar.left < shape.Right() + near &&
             shape.top < bar.Bottom() && bar.top < shape.Bottom();
    });
  }

  // The page may slope a little, and headings may stand between the rows.
  bool AreInLine(const ShapeBox& bar, const ShapeBox& other) const {
    constexpr int32_t kSteepest = 50;  // pixels down for one aside
    constexpr int32_t kFarthest = 15;  // in heights of text
    // Refusing 0 keeps a bar from proving itself. For tops 100 pixels apart, the middles may
    // differ by 4.
    const int32_t down = std::abs(bar.top - other.top);
    return down > 0 && down <= kFarthest * text_height_ &&
           std::abs(Middle(bar) - Middle(other)) <= 2 + down / kSteepest;
  }

  static int32_t Middle(const ShapeBox& shape) { return shape.left + shape.width / 2; }

  const int32_t text_height_;
  const std::vector<ShapeBox>& shapes_;
  std::vector<ShapeBox> bars_;
};

}  // namespace

void RemoveRowBars(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even) {
  if (text_height == 0 || shapes.size() > kMostLetters) return;
  for (const ShapeBox& bar : RowBars(shapes, text_height, ink, even).Find()) {
    MakePaperOf(bar, ink, even);
  }
}

}  // namespace dorvane
