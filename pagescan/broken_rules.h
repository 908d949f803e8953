// Thin rules of a table break up when a scan becomes black and white: they slope, and each pixel is
// black or paper. What is left are dashes and dots that look like marks beside the text. Whole
// again, the engine knows them as a frame and keeps them apart from the letters.
#ifndef DORVANE_PAGESCAN_BROKEN_RULES_H_
#define DORVANE_PAGESCAN_BROKEN_RULES_H_

#include <cstdint>
#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Fills the gaps of rules across and down that cross one another. `shapes` are those of `ink`, and
// `text_height` is that of its text, in pixels, or 0. False when there are none.
bool MendRules(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_BROKEN_RULES_H_
