// Letters that a camera out of focus, or a coarse lens, has blurred until they run into each other.
#ifndef DORVANE_PAGESCAN_FOCUS_H_
#define DORVANE_PAGESCAN_FOCUS_H_

#include "pictures/pix_pointer.h"

namespace dorvane {

// `even` is a picture as EvenlyLit() leaves it.
bool IsBlurred(Pix* even);

// Sharpens the letters of a blurred picture. Away from them, grain stays as it is.
void SharpenPrint(Pix* even);

// The same for letters of few pixels, which a little blur is enough to fill. Once enlarged, they
// would be fat, and hide the points between them.
void SharpenSmallPrint(Pix* ink, Pix* even);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_FOCUS_H_
