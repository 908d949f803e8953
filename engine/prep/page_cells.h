// The page cut into cells of about an inch. Tests of its print look at a few of them, those with
// the most ink.
#ifndef DORVANE_ENGINE_PREP_PAGE_CELLS_H_
#define DORVANE_ENGINE_PREP_PAGE_CELLS_H_

#include <algorithm>
#include <bit>
#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/zones/page_record.h"

namespace dorvane {

class PageCells {
 public:
  // The sides of a cell are rounded up to multiples of `unit`, a power of 2 from 8 to 64. An inch
  // on each side of the page, or less if there isn't as much, has no cells.
  PageCells(const PageRecord& page, int32_t unit)
      : cell_width_(RoundedUp(page.x_resolution, unit)),
        cell_height_(RoundedUp(page.y_resolution, unit)),
        page_width_(page.stride * 8),
        page_height_(RoundedUp(page.height, 32)) {
    left_ = Margin(page_width_, cell_width_);
    top_ = Margin(page_height_, cell_height_);
    columns_ = std::max(page_width_ - 2 * left_, 0) / cell_width_;
    rows_ = std::max(page_height_ - 2 * top_, 0) / cell_height_;
  }

  int columns() const { return columns_; }
  int rows() const { return rows_; }
  int count() const { return columns_ * rows_; }

  // Row by row.
  Rect operator[](int number) const {
    const int32_t left = left_ + number % columns_ * cell_width_;
    const int32_t top = top_ + number / columns_ * cell_height_;
    return {left, top, left + cell_width_ - 1, top + cell_height_ - 1};
  }
  Rect area() const {
    return {left_, top_, left_ + columns_ * cell_width_ - 1, top_ + rows_ * cell_height_ - 1};
  }

  // Whether a reduced image of the page has ink in a part of the page.
  bool InkIn(const Bitmap& reduced, const Rect& part) const {
    const int x_shift = std::countr_zero(static_cast<uint32_t>(page_width_ / reduced.width()));
    const int y_shift = std::countr_zero(static_cast<uint32_t>(page_height_ / reduced.height()));
    return RectCountInk({part.left >> x_shift, part.top >> y_shift, part.right >> x_shift,
                         part.bottom >> y_shift},
                        reduced) != 0;
  }

 private:
  static int32_t RoundedUp(int32_t value, int32_t unit) { return (value + unit - 1) / unit * unit; }
  static int32_t Margin(int32_t side, int32_t cell) {
    constexpr int32_t kLeastMargin = 64;
    return side > 3 * cell ? cell : kLeastMargin;
  }

  int32_t cell_width_, cell_height_;
  int32_t page_width_, page_height_;
  int32_t left_ = 0, top_ = 0;
  int32_t columns_ = 0, rows_ = 0;
};

struct CellInk {
  int number;
  int64_t ink;
};
using CellInks = EngineVector<CellInk>;

// The inkiest first, and equal ones in their order.
inline void CellInksSort(CellInks& cells) {
  std::ranges::stable_sort(cells, std::ranges::greater(), &CellInk::ink);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_CELLS_H_
