// Takes connected ink out of a ByteMap, pixel by pixel.
#ifndef DORVANE_ENGINE_BITMAP_TAKE_INK_H_
#define DORVANE_ENGINE_BITMAP_TAKE_INK_H_

#include <algorithm>
#include <utility>

#include "engine/bitmap/byte_map.h"

namespace dorvane {

// Erases the ink at the place, and whatever of the same value is connected with it, also over
// corners, within the rows from `top` to `bottom`. Calls `visit` with the column and the row of
// each pixel.
template <typename Visit>
void TakeInk(ByteMap& map, int x, int y, int top, int bottom, Visit visit) {
  const uint8_t value = std::exchange(map.Row(y)[x], uint8_t{0});
  EngineVector<std::pair<int, int>> open = {{x, y}};
  while (!open.empty()) {
    const auto [at_x, at_y] = open.back();
    open.pop_back();
    visit(at_x, at_y);
    for (int next_y = std::max(at_y - 1, top); next_y <= std::min(at_y + 1, bottom); ++next_y) {
      for (int next_x = std::max(at_x - 1, 0); next_x <= std::min(at_x + 1, map.width - 1);
           ++next_x) {
        uint8_t& pixel = map.Row(next_y)[next_x];
        if (pixel != value) continue;
        pixel = 0;
        open.emplace_back(next_x, next_y);
      }
    }
  }
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_TAKE_INK_H_
