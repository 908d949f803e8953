// Print on grey and coloured pictures that is hardly darker than its paper: pencil, carbon copies,
// a weak toner. The back of thin paper looks the same, but its text is mirrored, runs on behind that
// of the page, or is far more blurred.
#ifndef DORVANE_PAGESCAN_PALE_PRINT_H_
#define DORVANE_PAGESCAN_PALE_PRINT_H_

#include "pictures/pix_pointer.h"

namespace dorvane {

// `even` is a picture as EvenlyLit() leaves it. Pale letters become as dark as others; those of the
// back become paper, with all that is as pale.
void SettlePalePrint(Pix* even);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PALE_PRINT_H_
