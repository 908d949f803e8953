// Grain is what makes the greys of even paper differ: a camera has much of it in dim light.
#ifndef DORVANE_PAGESCAN_GRAIN_H_
#define DORVANE_PAGESCAN_GRAIN_H_

#include <cstdint>

#include "pictures/pix_pointer.h"

namespace dorvane {

// The standard deviation of the paper's greys. A third of a page at least is paper, and even but
// for its grain.
// `plain` is a PlainGrey().
int32_t GrainOf(Pix* plain);

// Where ink begins depends on the grain, so strong grain would leave only pieces of dim letters:
// it's smoothed. `even` is a picture as EvenlyLit() leaves it; most stay as they are.
PixPointer WithoutStrongGrain(PixPointer even);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_GRAIN_H_
