// Round emblems, as firms have them beside their name: a dark disc with a light drawing. They would
// be read as a large O, Q or @.
#ifndef DORVANE_PAGESCAN_EMBLEMS_H_
#define DORVANE_PAGESCAN_EMBLEMS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. Emblems become paper there, and in `picture`, which `ink` was made
// of and which may be that same image. Answers where they were.
std::vector<ShapeBox> RemoveEmblems(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_EMBLEMS_H_
