// A photograph made small, to look for the sheet on it. Each pixel tells of a square of its pixels.
#ifndef DORVANE_PAGESCAN_SHEET_SQUARES_H_
#define DORVANE_PAGESCAN_SHEET_SQUARES_H_

#include <cstdint>

#include "pictures/picture_map.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct SheetSquares {
  PixPointer lightest;  // the lightest grey of each square
  PixPointer ground;    // the same without print: what lines of letters stand on
  PixPointer contrast;  // by how much its darkest grey differs from the lightest
};

// `grey` has 8 bits a pixel, and the squares so many a side.
SheetSquares SquaresOf(Pix* grey, int32_t side);

// The same of the photograph turned by half a right angle. The table goes on around it.
struct TurnedSquares {
  SheetSquares squares;
  PictureMap to_former;
};
TurnedSquares OnTheirCorner(const SheetSquares& squares);

// Fills what is darker and less than so wide or high. Paper that ends close to the picture's edge
// doesn't reach it.
PixPointer WithoutGaps(Pix* grey, int32_t width, int32_t height);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SHEET_SQUARES_H_
