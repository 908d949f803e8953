// Letters that a camera out of focus, or a coarse lens, has blurred until they run into each other.
#ifndef DORVANE_PAGESCAN_FOCUS_H_
#define DORVANE_PAGESCAN_FOCUS_H_

#include "pictures/pix_pointer.h"

namespace dorvane {

// Sharpens a blurred picture; others stay as they are. `even` is one as EvenlyLit() leaves it.
PixPointer InFocus(PixPointer even);

// The same for letters of few pixels, which a little blur is enough to fill. Once enlarged, they
// would be fat, and hide the points between them. Away from the `ink`, grain stays as it is.
void SharpenSmallPrint(Pix* ink, Pix* even);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_FOCUS_H_
