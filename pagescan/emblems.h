// Dark discs with a light drawing. Read as they are, they would be a large O, Q or @. On some there
// are the numbers of a list, and others are emblems, as firms have them beside their name.
#ifndef DORVANE_PAGESCAN_EMBLEMS_H_
#define DORVANE_PAGESCAN_EMBLEMS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. A figure or a letter on a disc, or two, become print on paper in
// `picture`, which `ink` was made of and which may be that same image. Answers whether there were
// any.
bool TurnLettersOnDiscs(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

// Emblems become paper in both. Answers where they were.
std::vector<ShapeBox> RemoveEmblems(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_EMBLEMS_H_
