// A guess at which way up a page lies, before anything is done to it: reading shows whether it's
// right, but then all begins anew if it isn't.
#ifndef DORVANE_PAGESCAN_UPSIDE_DOWN_H_
#define DORVANE_PAGESCAN_UPSIDE_DOWN_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `picture` has 8 bits a pixel, or 1. False where its letters don't tell.
bool SeemsUpsideDown(Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_UPSIDE_DOWN_H_
