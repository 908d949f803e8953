/*
 * Turns a blob's runs into a run shape, at full or reduced scale, and answers two questions with
 * it: how many holes it encloses and whether it lies beside the dark blocks of zoning. The first
 * answer is stored in the blob, the second is worked out each time.
 */
#include "engine/lines/blob_shape.h"

#include <algorithm>

#include "engine/bitmap/shape_drawing.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {

RunShape BlobToRunShape(const Blob& blob, int x_shift, int y_shift) {
  RunShape shape;
  shape.runs.reserve(blob.spans.size());
  shape.rows.reserve(static_cast<size_t>(blob.box.Height()) + 1);
  for (const Span& span : blob.spans) RunShapeAppend(shape, span.row, {span.first, span.last});
  return x_shift == 0 && y_shift == 0 ? shape : RunShapeReduce(shape, x_shift, y_shift);
}

// A least_hole above 0 means that nobody has counted yet. It is then set to 0, so later calls
// return the stored number, even for a const blob.
int BlobHoleCount(const Blob& blob) {
  constexpr int kMostHoles = 14;
  if (blob.least_hole > 0) {
    const int holes = RunShapeHoleCount(BlobToRunShape(blob), blob.least_hole);
    blob.hole_count = static_cast<uint16_t>(std::min(holes, kMostHoles));
    blob.least_hole = 0;
  }
  return blob.hole_count;
}

bool BlobOutsideZoningMask(const Blob& blob) {
  const Bitmap* const mask = ZoningMaskGet();
  if (mask == nullptr || ZoneCheck(blob.zone_id) < 0) return false;

  // Most blobs lie well inside, and then both their sides do.
  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  const int32_t top = blob.box.top >> y_shift, bottom = blob.box.bottom >> y_shift;
  const auto is_inside_at = [&](int32_t x) {
    const int32_t column = x >> x_shift;
    // More than half of the rows must be dark in that column: 3 of 5, or 3 of 4.
    return 2 * RectCountInk({column, top, column, bottom}, *mask) > bottom - top + 1;
  };
  if (is_inside_at(blob.box.left) && is_inside_at(blob.box.right)) return false;

  const RunShape shape = BlobToRunShape(blob, x_shift, y_shift);
  // Outside means that less than a quarter of the shape lies on dark blocks: 24 cells of 100, but
  // not 25.
  return 4 * RunShapeCountInk(shape, *mask) < RunShapeArea(shape);
}

}  // namespace dorvane
