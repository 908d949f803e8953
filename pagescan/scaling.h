// Pictures are enlarged to give small letters room, and stretched to square pixels.
#ifndef DORVANE_PAGESCAN_SCALING_H_
#define DORVANE_PAGESCAN_SCALING_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `picture` has 8 bits a pixel, or 1 and no colours of its own.
// Pixels of ink are repeated where nothing gets smaller; all else is averaged, which leaves greys.
PixPointer Scaled(PixPointer picture, double x_scale, double y_scale);
PixPointer ScaledToPlain(PixPointer picture, double x_scale, double y_scale);  // what has greys

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SCALING_H_
