// Light letters on a dark ground. Slides and some windows are dark as a whole. On other pages
// buttons, badges and the heads of boxes are: beside ordinary print such a box passes for one solid
// shape, and its words are lost.
#ifndef DORVANE_PAGESCAN_LIGHT_PRINT_H_
#define DORVANE_PAGESCAN_LIGHT_PRINT_H_

#include <cstdint>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Whether the whole page, in 8 bits a pixel, is light print on a dark ground, as slides are.
bool IsLightOnDark(Pix* grey);

// `light` is what a dark shape of this many pixels leaves out. The height of the highest line when
// that is print, or else 0.
int32_t LineHeightOfPrint(Pix* light, int64_t area, int32_t lowest_letter);

// Letters that heavy ink has joined have holes, too, but no smooth edge. `area` has its own filled.
bool HasSmoothEdge(Pix* area);

// `ink` has 1 bit a pixel, and small print of this height in pixels; 0 when that is not known.
// Dark boxes and bands that are as high as a few lines disappear, and the letters that they leave
// out become ink. Large areas stay: the engine reads them as zones of their own. In grey
// WithoutPanels() (panels.h) has found them all, and more.
void TurnLightPrint(Pix* ink, double letter_height);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_LIGHT_PRINT_H_
