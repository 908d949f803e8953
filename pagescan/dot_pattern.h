// Programs draw a grey ground as one small square of dots, over and over. Once the square is known,
// each pixel tells how much of its ground the print left, and even the smallest letters come out as
// sharp as on white paper. WithoutDots() (dot_screen.h) finds the grounds.
#ifndef DORVANE_PAGESCAN_DOT_PATTERN_H_
#define DORVANE_PAGESCAN_DOT_PATTERN_H_

#include <cstdint>

#include "pictures/pix_pointer.h"

namespace dorvane {

// `grey` has 8 bits a pixel. `plain` shows cells of it that hold nothing but dots, as one pixel
// each, the first at `left` and `top` of the picture. Makes these dots white, and all around that
// go on with them, under print too. Returns false when they don't repeat, as on scans that lie
// askew.
bool RemoveDotPattern(Pix* plain, int32_t cell, int32_t left, int32_t top, Pix* grey);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_DOT_PATTERN_H_
