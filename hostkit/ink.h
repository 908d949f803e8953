// Which pixels of an evenly lit picture are ink.
#ifndef DORVANE_HOSTKIT_INK_H_
#define DORVANE_HOSTKIT_INK_H_

#include "hostkit/pix_pointer.h"

namespace dorvane {

// `even` is a picture as EvenlyLit() leaves it; the result has 1 bit a pixel.
PixPointer Ink(Pix* even);

}  // namespace dorvane

#endif  // DORVANE_HOSTKIT_INK_H_
