// Printers make grey and pale colours of dots that stand close together. Letters on such a ground
// are lost when the dots become ink.
#ifndef DORVANE_PAGESCAN_DOT_SCREEN_H_
#define DORVANE_PAGESCAN_DOT_SCREEN_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. Where its ground is made of dots, an even grey takes their place; all
// else stays as it is.
PixPointer WithoutDots(PixPointer grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_DOT_SCREEN_H_
