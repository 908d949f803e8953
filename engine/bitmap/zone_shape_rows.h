// A ZoneShapeRowIterator goes through the areas of several zones as one sequence of rows: zone by
// zone, and each from its top row down. Recognition reads the ink within zones along it, and
// picture output the pixels.
//
//   ZoneShapeRowIterator rows(source);
//   while (rows.NextRow()) {
//     for (const ShapeRun& run : rows.Runs()) ...   // columns of rows.Row() in zone rows.Zone()
//   }
#ifndef DORVANE_ENGINE_BITMAP_ZONE_SHAPE_ROWS_H_
#define DORVANE_ENGINE_BITMAP_ZONE_SHAPE_ROWS_H_

#include <cstdint>
#include <functional>
#include <span>
#include <utility>

#include "engine/bitmap/run_shape.h"

namespace dorvane {

struct ZoneShape {
  int32_t zone = 0;
  const RunShape* shape = nullptr;  // null for a zone without one, which is passed over
  int row_shift = 0;                // a row of the shape stands for 2^row_shift rows of the page
};

// Stores the next zone's shape and answers true, or false when there are no more zones. The shape
// stays until the next call; the source frees what it built for it.
using ZoneShapeSource = std::function<bool(ZoneShape& next)>;

class ZoneShapeRowIterator {
 public:
  explicit ZoneShapeRowIterator(ZoneShapeSource source) : source_(std::move(source)) {}

  // Goes on to the next row that has runs. False, and no runs, at the end.
  bool NextRow();

  std::span<const ShapeRun> Runs() const { return runs_; }
  int32_t Row() const { return row_; }  // in rows of the shape
  int32_t Zone() const { return current_.zone; }
  int RowShift() const { return current_.row_shift; }

 private:
  ZoneShapeSource source_;
  ZoneShape current_;
  int32_t row_ = 0;
  std::span<const ShapeRun> runs_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_ZONE_SHAPE_ROWS_H_
