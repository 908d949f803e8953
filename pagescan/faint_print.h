// Faint print in black and white: its hairlines have gone, and letters fall into pieces. A whole
// pixel more to each side would fill small ones; restored_print.h has more for these.
#ifndef DORVANE_PAGESCAN_FAINT_PRINT_H_
#define DORVANE_PAGESCAN_FAINT_PRINT_H_

#include <cstdint>
#include <vector>

#include "pagescan/print_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Whether letters are broken and their strokes thin. `shapes` are those of `ink`, which has 1 bit a
// pixel, and `text_height` is that of its text, in pixels, or 0.
bool IsFaint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink);

// Grey letters became dots that touch at their corners. Their strokes become whole again; answers
// whether there were any.
bool JoinDottedStrokes(Pix* ink);

// All ink grows by a pixel to each side, which joins many of the pieces.
void Thicken(Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_FAINT_PRINT_H_
