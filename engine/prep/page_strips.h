// Page preparation goes through the page in strips: what is made from a strip is read again while
// it's still in the cache, and nothing as large as the page is ever copied.
#ifndef DORVANE_ENGINE_PREP_PAGE_STRIPS_H_
#define DORVANE_ENGINE_PREP_PAGE_STRIPS_H_

#include <algorithm>
#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// A view of the page without margins.
inline Bitmap PageView(const PageRecord& page) {
  return Bitmap(
      {.width = page.width, .height = page.height, .margins = kNoMargins, .stride = page.stride},
      reinterpret_cast<uint32_t*>(page.data), PixelOrder::kEngine);
}

// A view of some rows, as wide as the page's rows are in memory.
inline Bitmap PageRows(const PageRecord& page, int32_t first_row, int32_t row_count) {
  return Bitmap(
      {.width = page.stride * 8, .height = row_count, .margins = kNoMargins, .stride = page.stride},
      reinterpret_cast<uint32_t*>(page.Row(first_row)), PixelOrder::kEngine);
}

// A view of the rows of a reduced image that belong to a strip.
inline Bitmap ReducedRows(Bitmap& reduced, int y_shift, int32_t first_row, int32_t row_count) {
  return BitmapCrop(reduced, reduced.margins().top + (first_row >> y_shift), row_count >> y_shift);
}

// Calls visit(first_row, row_count) for strips of 512 rows that together hold `rows` rows. What is
// left at the end joins the last strip if it's less than `unit`, a power of 2 up to 32. The last
// strip is rounded up to whole units and may reach into the page's margin.
template <typename Visit>
void PrepStripWalk(int32_t rows, int32_t unit, Visit visit) {
  constexpr int32_t kStripRows = 512;
  for (int32_t first = 0; first < rows;) {
    int32_t count = std::min(rows - first, kStripRows);
    const int32_t rest = rows - first - count;
    if (rest < unit) count = (count + rest + unit - 1) / unit * unit;
    visit(first, count);
    first += count;
  }
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_STRIPS_H_
