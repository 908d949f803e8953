// What a rectangle makes of an image when it's laid on every place. The results are those of
// pixDilateBrick(), pixOpenGray() and their like, but the time hardly grows with the size.
#ifndef DORVANE_PICTURES_BRICKS_H_
#define DORVANE_PICTURES_BRICKS_H_

#include <cstdint>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// With 1 bit a pixel.
PixPointer Dilated(Pix* ink, int32_t width, int32_t height);  // black where it touches any ink
PixPointer Eroded(Pix* ink, int32_t width, int32_t height);   // where it holds nothing else
PixPointer Opened(Pix* ink, int32_t width, int32_t height);   // the ink that it fits into

// With 8 bits a pixel; sides are odd. What is lighter, or darker, and smaller than it goes.
PixPointer OpenedGrey(Pix* grey, int32_t width, int32_t height);
PixPointer ClosedGrey(Pix* grey, int32_t width, int32_t height);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_BRICKS_H_
