/*
 * Works out the cubic from the inside, then rounds halves up: -2.5 becomes -2.
 */
#include "engine/lines/level_shift.h"

#include <cmath>

namespace dorvane {

int32_t LevelShift::At(int32_t x) const {
  const double distance = x - column;
  const double rows = (slope + (bend + twist * distance) * distance) * distance;
  return static_cast<int32_t>(std::floor(rows + 0.5));
}

}  // namespace dorvane
