// Tables have thin grey rules under their rows. On a scan that lies a little askew these slope, and
// half of their pixels would become ink: dashes and dots that look like marks beside the figures.
// Those of a screen are level, but as pale. dashed_frames.h tells of dashed ones.
#ifndef DORVANE_PAGESCAN_TABLE_RULES_H_
#define DORVANE_PAGESCAN_TABLE_RULES_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. Long thin lines across and down that aren't quite black become what
// lies beside them, however they slope. Where the rows of a table go, its black ones and the short
// sides of its cells go, too. Print that touches them stays, and so do blanks to fill in.
void RemoveTableRules(Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_TABLE_RULES_H_
