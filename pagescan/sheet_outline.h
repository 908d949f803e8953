// Where a sheet lies on a table as light and as smooth as itself, only its edges tell it: long
// sharp steps, however faint, between the paper and the shadow that it throws. Checks, stripes and
// flowers of a cloth have such edges, too, but the sheet has none within.
#ifndef DORVANE_PAGESCAN_SHEET_OUTLINE_H_
#define DORVANE_PAGESCAN_SHEET_OUTLINE_H_

#include "pictures/picture_map.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct SheetOutline {
  PixPointer edges;   // white where the greys get half as dark at once, paler where it's less
  PixPointer within;  // white is what has edges on all four sides, everything else is black
  PixPointer even;    // white is the one large place without edges that ends within the picture
};

// `ground` has what print stands on, in 8 bits a pixel.
SheetOutline OutlineOn(Pix* ground);

// Pictures and panels that reach across a sheet look like its end. It goes on as far as both of its
// sides do, up to an edge that joins them.
PictureCorners ToEndOfSides(Pix* edges, PictureCorners sheet);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SHEET_OUTLINE_H_
