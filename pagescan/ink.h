// Which pixels of an evenly lit picture are ink. Scans and pictures of a screen need no settings of
// their own, as they do with pixSauvolaBinarize(), which also takes ten times as long.
#ifndef DORVANE_PAGESCAN_INK_H_
#define DORVANE_PAGESCAN_INK_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

inline constexpr int kPalestOfPrint = 170, kPalestInk = 194;  // greys

struct InkLimits {
  int palest = kPalestOfPrint;  // nothing paler is ink
  int way_to_ground = 50;       // percent of the way there from print, where ink ends
};

// `even` is a picture as EvenlyLit() leaves it; the result has 1 bit a pixel. What is `hidden`, a
// mask, is no ink.
PixPointer Ink(Pix* even, const InkLimits& limits = {}, Pix* hidden = nullptr);

// The same for greys that lie as those of PlainGrey().
PixPointer InkOfPlain(Pix* plain, const InkLimits& limits = {});

// For greys that nobody needs any more, whose memory it takes. It finds the thin strokes and the
// small holes of letters, which a lens blurs away. It also brings out creases and stains, and does
// no good to enlarged pictures, whose strokes are wide.
PixPointer InkToRead(PixPointer even, const InkLimits& limits = {});

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_INK_H_
