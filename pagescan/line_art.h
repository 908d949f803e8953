// Lines that were drawn where letters stand, and would be read as some: the trees of folders in a
// listing of files.
#ifndef DORVANE_PAGESCAN_LINE_ART_H_
#define DORVANE_PAGESCAN_LINE_ART_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, and `text_height` is that of its text, in pixels, or 0. What is
// found becomes paper there, and in the evenly lit picture if there is one.
void RemoveTreeLines(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_LINE_ART_H_
