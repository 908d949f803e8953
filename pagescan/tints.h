// Boxes of a page that were printed on a tint: tables and tips in magazines, the parts of a form.
// In black and white nothing is left of it, but what stands on one belongs together.
#ifndef DORVANE_PAGESCAN_TINTS_H_
#define DORVANE_PAGESCAN_TINTS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel and dark print. Light may fall off over the page, unlike at the edge of
// a tint.
std::vector<ShapeBox> FindTints(Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_TINTS_H_
