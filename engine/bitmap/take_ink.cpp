/*
 * Flood fill that erases connected pixels of one value, with the output list as its queue, and
 * undoes itself when it finds more than `most`.
 */
#include "engine/bitmap/take_ink.h"

#include <algorithm>
#include <utility>

namespace dorvane {

bool TakeInk(ByteMap& map, InkPixel place, int top, int bottom, size_t most,
             EngineVector<InkPixel>& taken) {
  const uint8_t value = std::exchange(map.Row(place.y)[place.x], uint8_t{0});
  taken.assign(1, place);
  for (size_t i = 0; i < taken.size() && taken.size() <= most; ++i) {
    const auto [x, y] = taken[i];
    for (int next_y = std::max(y - 1, top); next_y <= std::min(y + 1, bottom); ++next_y) {
      uint8_t* row = map.Row(next_y);
      for (int next_x = std::max(x - 1, 0); next_x <= std::min(x + 1, map.width - 1); ++next_x) {
        if (row[next_x] != value) continue;
        row[next_x] = 0;
        taken.push_back({next_x, next_y});
      }
    }
  }
  if (taken.size() <= most) return true;
  // Each erased pixel was noted in `taken`, so this restores the whole map; the list itself stays
  // filled.
  for (const auto& [x, y] : taken) map.Row(y)[x] = value;
  return false;
}

}  // namespace dorvane
