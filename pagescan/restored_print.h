// Small print in black and white as it was before a scanner had too few pixels for it.
//
// An e of seven rows keeps its left curve and a dot, or runs full, and no change of all the ink
// makes an e of them. A network of the program's own has learnt how letters look that a scan or a
// fax has left like that. It draws each pixel as four, by the ink around it, as far as a letter
// reaches. datakit makes it from text that is drawn twice: as it was printed, and as scanners have
// it.
#ifndef DORVANE_PAGESCAN_RESTORED_PRINT_H_
#define DORVANE_PAGESCAN_RESTORED_PRINT_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Twice as wide and high as `ink`, which has 1 bit a pixel.
PixPointer RestoredPrint(Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_RESTORED_PRINT_H_
