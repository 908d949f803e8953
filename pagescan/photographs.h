// Where a page may have photographs.
#ifndef DORVANE_PAGESCAN_PHOTOGRAPHS_H_
#define DORVANE_PAGESCAN_PHOTOGRAPHS_H_

#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {

struct PaperGrey {
  int grey;      // of most light pixels
  double share;  // of the picture that is as grey
};
PaperGrey PaperOf(Pix* grey);

// Areas that are darker than paper all over, as those between the letters and lines of text aren't:
// photographs, but panels, too. `page` has 8 bits a pixel, and is small enough for printed dots to
// be greys. It's looked at by places of so many pixels to each side, a twentieth of an inch or so;
// the gap is how many of them may be light between two parts of an area. Small pictures have some,
// too, which pixGenerateHalftoneMask() refuses.
struct CoveredArea {
  ShapeBox box;
  double share;  // of the box that is covered; the rest are light places at its edge
};
std::vector<CoveredArea> FindCoveredAreas(Pix* page, int place, int paper, int gap);

// Panels have one grey.
bool HasManyGreys(Pix* grey);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PHOTOGRAPHS_H_
