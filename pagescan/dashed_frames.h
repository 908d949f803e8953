// Boxes and tables with sides of dots or dashes. The engine takes their uprights for letters, an I
// or a 1 in each line of text, and the rows for text of their own.
#ifndef DORVANE_PAGESCAN_DASHED_FRAMES_H_
#define DORVANE_PAGESCAN_DASHED_FRAMES_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, and `text_height` is that of its text, in pixels, or 0. Uprights
// become paper there, and in the evenly lit picture if there is one; so do the rows of dashes that
// go from one to another, and those between the rows of a table. Others are leaders, or blanks to
// fill in, and stay.
void RemoveDashedFrames(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink,
                        Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_DASHED_FRAMES_H_
