// Faint print in black and white: its hairlines have gone, and letters fall into pieces.
#ifndef DORVANE_PAGESCAN_FAINT_PRINT_H_
#define DORVANE_PAGESCAN_FAINT_PRINT_H_

#include <cstdint>
#include <vector>

#include "pagescan/print_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, which has 1 bit a pixel, and `text_height` is that of its text, in
// pixels, or 0. Where letters are broken and their strokes thin, all ink grows, which joins many of
// the pieces: by a pixel to each side, or in small print by one in all. True when it did.
bool ThickenFaintPrint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_FAINT_PRINT_H_
