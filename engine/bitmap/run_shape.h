// A RunShape is a set of pixels kept as runs, row by row: the outline of a zone, the ink of a
// component, a mask at reduced scale.
//
//   for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
//     for (const ShapeRun& run : shape.Row(y)) ...
//   }
//
// The runs of a row go from left to right and never touch, and the box is tight around them: two
// shapes are equal exactly when they hold the same pixels.
#ifndef DORVANE_ENGINE_BITMAP_RUN_SHAPE_H_
#define DORVANE_ENGINE_BITMAP_RUN_SHAPE_H_

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <span>

#include "engine/bitmap/rect_list.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_row_scan.h"

namespace dorvane {

using ShapeRun = IpRun;

struct RunShape {
  Rect box;
  EngineVector<ShapeRun> runs;
  EngineVector<uint32_t> rows;  // runs[rows[i]] begins row box.top + i; the last entry ends them

  bool IsEmpty() const { return runs.empty(); }

  // The runs of a row of the page; none above and below the box.
  std::span<const ShapeRun> Row(int32_t y) const {
    if (y < box.top || y > box.bottom) return {};
    const uint32_t* row = &rows[static_cast<size_t>(y - box.top)];
    return {runs.data() + row[0], runs.data() + row[1]};
  }

  friend bool operator==(const RunShape&, const RunShape&) = default;
};

// Fills shapes: adds a run to the right of all others in the last row, or in a row below it.
inline void RunShapeAppend(RunShape& shape, int32_t y, ShapeRun run) {
  if (shape.IsEmpty()) {
    shape.box = {run.first, y, run.last, y};
    shape.rows.assign({0, 0});
  }
  assert(y >= shape.box.bottom);
  assert(y > shape.box.bottom || shape.Row(y).empty() || run.first > shape.runs.back().last + 1);
  for (; shape.box.bottom < y; ++shape.box.bottom) shape.rows.push_back(shape.rows.back());
  shape.runs.push_back(run);
  ++shape.rows.back();
  shape.box.left = std::min(shape.box.left, run.first);
  shape.box.right = std::max(shape.box.right, run.last);
}

int64_t RunShapeArea(const RunShape& shape);

// The areas of white that the shape encloses and that are at least so high. White that meets only
// at a corner is one area.
int RunShapeHoleCount(const RunShape& shape, int32_t least_height = 1);

// Adds the pixels of `other`. The two may overlap.
void RunShapeUnion(RunShape& shape, const RunShape& other);

// Turns the shape by half a turn together with the page of that size.
void RunShapeRotate180(RunShape& shape, int32_t page_width, int32_t page_height);

// Moves the shape and then makes it 2^x_shift times as wide. Rows are only moved.
void RunShapeExpandX(RunShape& shape, int x_shift, int32_t x_offset, int32_t row_offset);

// The shape at a reduced scale: a pixel for every block of 2^x_shift by 2^y_shift pixels, aligned
// with the page, that holds one of the shape's.
RunShape RunShapeReduce(const RunShape& shape, int x_shift, int y_shift);

// The area of the boxes without that of the cuts. Shapes of more than 65,535 runs are made coarse:
// each row from the one where the limit would be passed becomes a single run from its first to its
// last pixel.
RunShape RectListToRunShape(std::span<const Rect> boxes, std::span<const Rect> cuts = {});

// Boxes for stacks of equal runs, in the order in which the stacks end. They are moved by the
// offsets and then scaled up: a pixel becomes a block of 2^x_shift by 2^y_shift.
RectList RunShapeToRectList(const RunShape& shape, int x_shift = 0, int y_shift = 0,
                            int32_t x_offset = 0, int32_t y_offset = 0);

// Sorts the runs from left to right and joins those that overlap or touch.
void RunsSortMerge(EngineVector<ShapeRun>& runs);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RUN_SHAPE_H_
