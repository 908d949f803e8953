// Some print stands on a ground of its own, which is as light all over and darker than the paper
// around it. This tells where one may be, to those who look for panels and highlights.
#ifndef DORVANE_PAGESCAN_EVEN_GROUND_H_
#define DORVANE_PAGESCAN_EVEN_GROUND_H_

#include <cstdint>

#include "pictures/pix_parts.h"

namespace dorvane {

// For one of what is around; a ground as light needs no change.
inline constexpr float kSameGround = 0.95f;

// A ground as light as this is so, whatever is around it in the picture.
float LightGround(Pix* grey);

// Whether a page of 8 bits a pixel may have any, which is soon told.
bool MayHaveGrounds(Pix* grey);

// The pixels that have much the same grey around them. A step of `edge` between two areas parts
// them.
PixPointer EvenPixels(Pix* grey, uint8_t edge);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_EVEN_GROUND_H_
