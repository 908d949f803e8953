// Paper that was folded shows long thin shadows. They cross letters and join them.
#ifndef DORVANE_PAGESCAN_CREASES_H_
#define DORVANE_PAGESCAN_CREASES_H_

#include <vector>

#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

namespace dorvane {

// `even` is a picture as EvenlyLit() leaves it, and `shapes` are those of its `ink`. Lines that run
// to the edge of the sheet and are paler than its print become paper. True when there were any.
bool RemoveCreases(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* even);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_CREASES_H_
