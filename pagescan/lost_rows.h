// A fax that was received with a fault lacks some rows of pixels. They came out white, and cut the
// letters of a whole line in two.
#ifndef DORVANE_PAGESCAN_LOST_ROWS_H_
#define DORVANE_PAGESCAN_LOST_ROWS_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `ink` has 1 bit a pixel. Where strokes break off at a single white row and go on below it, that
// becomes like the row above, as fax machines have it themselves.
void FillLostRows(Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_LOST_ROWS_H_
