// Where a page may have photographs.
#ifndef DORVANE_PAGESCAN_PHOTOGRAPHS_H_
#define DORVANE_PAGESCAN_PHOTOGRAPHS_H_

#include <cstdint>
#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {

struct PaperGrey {
  int grey;      // of most light pixels
  double share;  // of the picture that is as grey
};
PaperGrey PaperOf(Pix* grey);

inline constexpr int32_t kSmallestPhotograph = 12;  // places to each side; text isn't as high

// Areas that are darker than paper all over, as those between the letters and lines of text aren't,
// and have many greys, unlike panels. `page` has 8 bits a pixel, and is small enough for printed
// dots to be greys. Small pictures have photographs, too, which pixGenerateHalftoneMask() refuses.
struct PhotographSearch {
  int times_smaller;         // than the picture whose pixels the boxes are told in
  int place;                 // pixels to each side, a twentieth of an inch or so
  int paper;                 // a grey
  int gap;                   // places that may be light between two parts of an area
  double least_covered = 0;  // of its box; the rest are light places at its edge
  int fewest_greys = 5;
};
std::vector<ShapeBox> FindPhotographs(Pix* page, const PhotographSearch& search);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PHOTOGRAPHS_H_
