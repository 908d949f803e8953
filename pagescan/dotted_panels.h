// White headings on a grey that was printed in dots, as in newspapers and leaflets. From afar it's
// a panel (panels.h).
#ifndef DORVANE_PAGESCAN_DOTTED_PANELS_H_
#define DORVANE_PAGESCAN_DOTTED_PANELS_H_

#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel, and dots cover this area of it. If light print stands on them, it
// becomes dark, and the dots paper. Otherwise all stays as it is, and the result is false.
bool TurnLightPrintOnDots(const PixPart& area, Pix* grey);

// Scans in black and white: all dots with light print among them run together to a black ground,
// on which it can be read. Small ones around dark print become paper.
void TellPrintFromDots(Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_DOTTED_PANELS_H_
