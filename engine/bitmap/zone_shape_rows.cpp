/*
 * Steps down the rows of one shape to the next that has runs, and asks the source for another
 * shape when none is left.
 */
#include "engine/bitmap/zone_shape_rows.h"

namespace dorvane {

bool ZoneShapeRowIterator::NextRow() {
  runs_ = {};
  while (source_) {
    if (current_.shape != nullptr) {
      while (++row_ <= current_.shape->box.bottom) {
        runs_ = current_.shape->Row(row_);
        if (!runs_.empty()) return true;
      }
    }
    current_ = {};
    if (!source_(current_)) {
      source_ = nullptr;
      current_ = {};
    } else if (current_.shape != nullptr) {
      // One above the top, as the loop increments first.
      row_ = current_.shape->box.top - 1;
    }
  }
  return false;
}

}  // namespace dorvane
