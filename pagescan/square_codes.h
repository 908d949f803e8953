// Codes of small squares, which telephones read. Their pieces look like a few letters, mostly x, i
// and figures.
#ifndef DORVANE_PAGESCAN_SQUARE_CODES_H_
#define DORVANE_PAGESCAN_SQUARE_CODES_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. Codes become paper there, and in `picture`, which `ink` was made of
// and which may be that same image. Answers where they were.
std::vector<ShapeBox> RemoveSquareCodes(const std::vector<ShapeBox>& shapes, Pix* ink,
                                        Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SQUARE_CODES_H_
