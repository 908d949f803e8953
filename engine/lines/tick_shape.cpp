#include "engine/lines/tick_shape.h"

#include <algorithm>
#include <cstddef>

#include "engine/lines/blob_shape.h"
#include "engine/lines/ink_extents.h"

namespace dorvane {
namespace {

// In one piece, and about as wide as high.
bool MayBeMark(const Blob& blob) {
  constexpr int32_t kSmallest = 8;  // pixels
  const int32_t width = blob.box.Width(), height = blob.box.Height();
  return std::min(width, height) >= kSmallest && 5 * width >= 3 * height &&
         3 * width <= 5 * height && BlobHoleCount(blob) == 0;
}

}  // namespace

bool BlobIsTick(const Blob& blob) {
  if (!MayBeMark(blob)) return false;
  const Rect& box = blob.box;
  const int32_t width = box.Width(), height = box.Height();
  const EngineVector<InkExtent> columns = BlobColumnExtents(blob, box);
  const EngineVector<InkExtent> rows = BlobRowExtents(blob, box);
  if (!std::ranges::all_of(columns, &InkExtent::HasInk)) return false;
  if (!std::ranges::all_of(rows, &InkExtent::HasInk)) return false;
  const auto top_at = [&](int32_t x) { return columns[static_cast<size_t>(x)].first - box.top; };
  const auto foot_at = [&](int32_t x) { return columns[static_cast<size_t>(x)].last - box.top; };

  // The point is left of the middle, but not at the edge as that of a slash.
  const InkExtent& lowest = rows[static_cast<size_t>(height - 1 - height / 16)];
  const int32_t point = (lowest.first + lowest.last) / 2 - box.left;
  if (8 * point < width || 5 * point > 3 * width) return false;

  // The short stroke begins at the left edge, and is about half as high.
  int32_t short_top = height;
  for (int32_t x = 0; x <= point / 2; ++x) short_top = std::min(short_top, top_at(x));
  if (4 * short_top < height || 8 * short_top > 7 * height) return false;

  // The long one leans all the way up to the right edge, and has white below it.
  const int32_t behind = width - 1 - point;
  const InkExtent& highest = rows[static_cast<size_t>(height / 16)];
  return 4 * (highest.last - box.left) >= 3 * width && 2 * (highest.first - box.left) > width &&
         10 * foot_at(point + behind / 2) < 9 * height &&
         3 * foot_at(width - 1 - behind / 8) < 2 * height;
}

bool BlobIsCross(const Blob& blob) {
  if (!MayBeMark(blob)) return false;
  const Rect& box = blob.box;
  const int32_t width = box.Width(), height = box.Height();
  const EngineVector<InkExtent> rows = BlobRowExtents(blob, box);
  const auto reach = [](const InkExtent& row) { return row.last - row.first + 1; };
  const InkExtent waist = *std::min_element(
      rows.begin() + height / 3, rows.end() - height / 3,
      [&](const InkExtent& a, const InkExtent& b) { return reach(a) < reach(b); });
  const int32_t middle = (waist.first + waist.last) / 2;
  if (!waist.HasInk() || 2 * reach(waist) > width + 2 || 3 * (middle - box.left) < width ||
      3 * (box.right - middle) < width) {
    return false;
  }
  // Its arms lean away from the middle. The stem of a 1 stands there above and below.
  const int32_t upper = box.top + height / 5, lower = box.bottom - height / 5;
  const auto runs_at = [&](int32_t row) { return std::ranges::count(blob.spans, row, &Span::row); };
  const auto has_stem_at = [&](int32_t row) {
    return std::ranges::any_of(blob.spans, [=](const Span& span) {
      return span.row == row && span.first <= middle && span.last >= middle;
    });
  };
  return runs_at(upper) == 2 && runs_at(lower) == 2 && !(has_stem_at(upper) && has_stem_at(lower));
}

}  // namespace dorvane
