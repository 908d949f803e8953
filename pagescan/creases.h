// Paper that was folded shows long thin shadows. They cross letters and join them.
#ifndef DORVANE_PAGESCAN_CREASES_H_
#define DORVANE_PAGESCAN_CREASES_H_

#include <vector>

#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. The soft shadows of folds from one margin to the other become as light
// as the paper beside them, with the letters that they cross.
void LightenFolds(Pix* grey);

// `even` is a picture as EvenlyLit() leaves it, and `shapes` are those of its `ink`. Lines that run
// to the edge of the sheet and are paler than its print become paper. True when there were any.
bool RemoveCreases(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_CREASES_H_
