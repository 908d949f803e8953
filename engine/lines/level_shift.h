// How many rows each column of a line is moved down, so that the line runs level. Nothing moves at
// `column`. Lines that bend do so in a parabola, and with a twist more on one side than on the
// other.
#ifndef DORVANE_ENGINE_LINES_LEVEL_SHIFT_H_
#define DORVANE_ENGINE_LINES_LEVEL_SHIFT_H_

#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

struct LevelShift {
  // Rounded by hand, since std::floor keeps the compiler from moving several letters at once.
  int32_t At(int32_t x) const {
    const double distance = x - column;
    const double rows = (slope + (bend + twist * distance) * distance) * distance + 0.5;
    const auto whole = static_cast<int32_t>(rows);
    return whole - (whole > rows ? 1 : 0);
  }
  double SlopeAt(int32_t x) const {
    const double distance = x - column;
    return slope + (2 * bend + 3 * twist * distance) * distance;
  }
  // Where a box of the levelled line stands on the page.
  Rect OnPage(Rect box) const {
    const int32_t shift = At(box.MiddleX());
    return {box.left, box.top - shift, box.right, box.bottom - shift};
  }
  bool IsNone() const { return slope == 0 && bend == 0 && twist == 0; }

  double slope = 0;
  double bend = 0;
  double twist = 0;
  int32_t column = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LEVEL_SHIFT_H_
