// Boxes, run shapes and polygons drawn into bitmaps. Zone masks and zone images are made this way,
// mostly from records in page coordinates and at a reduced scale.
//
//   Bitmap mask(page.width() / 4, page.height() / 4);
//   RectListDraw(zone_boxes, mask, {.x_shift = -2, .y_shift = -2});
//
// Drawing adds ink and clears nothing. What lies outside the image is left out, and bitmaps keep
// their pixel order.
#ifndef DORVANE_ENGINE_BITMAP_SHAPE_DRAWING_H_
#define DORVANE_ENGINE_BITMAP_SHAPE_DRAWING_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/polygon.h"
#include "engine/bitmap/run_shape.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_components.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

// Where a record lands in a bitmap: it is scaled first and moved then.
struct DrawPlace {
  int32_t x0 = 0, y0 = 0;        // what the bitmap's first pixel shows, at the bitmap's scale
  int x_shift = 0, y_shift = 0;  // above 0 a pixel becomes a block of 2^shift, below 0 the reverse
};

// A blank bitmap for what lies in the box, to be drawn with {.x0 = box.left, .y0 = box.top}.
inline Bitmap BitmapForBox(const Rect& box) {
  return Bitmap(box.Width(), box.Height());
}

void RunShapeDraw(const RunShape& shape, Bitmap& bitmap, const DrawPlace& place = {});

// A component straight from its extraction, which must be one with runs.
void RunRecordsDraw(const IpFoundComponent& component, Bitmap& bitmap, const DrawPlace& place = {});

void RectDraw(const Rect& box, Bitmap& bitmap, const DrawPlace& place = {});
void RectListDraw(std::span<const Rect> boxes, Bitmap& bitmap, const DrawPlace& place = {});

// Unscaled, in image coordinates.
void RowsFillBox(Bitmap& bitmap, const Rect& box);
void RowsClearBox(Bitmap& bitmap, const Rect& box);

// The bitmap's ink under the shape, which may be enlarged but not reduced; and that in a box.
int64_t RunShapeCountInk(const RunShape& shape, const Bitmap& bitmap, const DrawPlace& place = {});
int64_t RectCountInk(const Rect& box, const Bitmap& bitmap);

// How a polygon lands in an image. Here the shifts always reduce.
struct PolygonPlace {
  int x_shift = 0, y_shift = 0;
  int32_t x0 = 0, y0 = 0;  // what the image's first pixel shows, at the image's scale
};

// Polygons may have sloped edges. An edge covers the rows from its upper end to the one above its
// lower end; horizontal edges are drawn by themselves. Between other edges nothing is filled in the
// image's first and last row, nor a span that ends in column 0. The zones' label map relies on it.
void PolygonFill(const OrthoPolygon& polygon, Bitmap& bitmap, const PolygonPlace& place = {});

// Calls span(columns, row) for everything that the polygon covers in an image of this size, parts
// of it more than once.
void PolygonScanConvert(std::span<const Point> points, const PolygonPlace& place, int32_t width,
                        int32_t height, IpFunctionRef<void(ShapeRun columns, int32_t row)> span);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_SHAPE_DRAWING_H_
