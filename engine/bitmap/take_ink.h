// Takes connected ink out of a ByteMap.
#ifndef DORVANE_ENGINE_BITMAP_TAKE_INK_H_
#define DORVANE_ENGINE_BITMAP_TAKE_INK_H_

#include <cstddef>

#include "engine/bitmap/byte_map.h"

namespace dorvane {

struct InkPixel {
  int x, y;
};

// Erases the ink at the place, and whatever of the same value is connected with it, also over
// corners, within the rows from `top` to `bottom`. `taken` tells which pixels these were. False,
// and no change, when they are more than `most`.
bool TakeInk(ByteMap& map, InkPixel place, int top, int bottom, size_t most,
             EngineVector<InkPixel>& taken);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_TAKE_INK_H_
