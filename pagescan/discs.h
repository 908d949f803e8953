// Dark discs with a light figure or letter, or two, as the numbers of a list have them. Read as
// they are, they would be a large O, Q or @.
#ifndef DORVANE_PAGESCAN_DISCS_H_
#define DORVANE_PAGESCAN_DISCS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. What stands on such a disc becomes print on paper in `picture`,
// which `ink` was made of and which may be that same image. Answers whether there were any.
bool TurnLettersOnDiscs(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_DISCS_H_
