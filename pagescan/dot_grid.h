// Scans in black and white of a ground that was printed in dots. The dots are as high as small
// letters, and pass for the print of the page where they are many.
#ifndef DORVANE_PAGESCAN_DOT_GRID_H_
#define DORVANE_PAGESCAN_DOT_GRID_H_

#include <cstdint>
#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, which has 1 bit a pixel. Dots in even rows and columns become paper;
// the print among them stays, and so do leaders, which are single rows. True when there were such
// dots. Then they go from the shapes, too, with all that belongs to pictures made of dots: without
// its paler parts, the rest of a picture could pass for print. `resolution` is 0 where unknown.
bool RemoveDotGrids(std::vector<ShapeBox>& shapes, Pix* ink, int32_t resolution = 0);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_DOT_GRID_H_
