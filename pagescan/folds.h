// Paper that was folded shows long shadows. They cross letters and join them.
#ifndef DORVANE_PAGESCAN_FOLDS_H_
#define DORVANE_PAGESCAN_FOLDS_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. The soft shadows of folds from one margin to the other become as light
// as the paper beside them, with the letters that they cross.
void LightenFolds(Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_FOLDS_H_
