// Stripes of a highlighter, and other grounds that are as narrow as a line of print. Letters that
// reach the edge of one part it into pieces, so that it isn't told by its even places.
#ifndef DORVANE_PAGESCAN_HIGHLIGHTS_H_
#define DORVANE_PAGESCAN_HIGHLIGHTS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. Where small dark print stands on a ground that is darker than what is
// around it, the ground becomes as light as that. Without any the result is the picture itself.
// `places` takes where they were.
PixPointer WithoutHighlights(PixPointer grey, std::vector<ShapeBox>* places);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_HIGHLIGHTS_H_
