// The bars of a code look like rows of the letter I, and like a picture to which the lines above
// and below them belong.
#ifndef DORVANE_PAGESCAN_BAR_CODES_H_
#define DORVANE_PAGESCAN_BAR_CODES_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. Codes become paper there, and in `picture`, which `ink` was made of
// and which may be that same image. Answers where they were.
std::vector<ShapeBox> RemoveBarCodes(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_BAR_CODES_H_
