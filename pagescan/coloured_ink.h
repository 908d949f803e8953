// Stamps and strokes of a pen lie over the print of a letter, and hang together with the letters
// that they cross. Where the picture has colours, these tell one ink from the other; in greys, a
// stroke is paler than print.
#ifndef DORVANE_PAGESCAN_COLOURED_INK_H_
#define DORVANE_PAGESCAN_COLOURED_INK_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Where strokes that are larger than letters hang together with something else. Only such a place
// makes the colours worth a look, and most pages have none. `shapes` are those of the ink.
std::vector<ShapeBox> PlacesOfCrossedInk(const std::vector<ShapeBox>& shapes, Pix* ink);

// The picture in grey without the coloured strokes that cross print at these places: paper and
// print are as they'd be if nothing lay over them. Null where there are no such strokes. `colours`
// has 32 bits a pixel, or 8 without any.
PixPointer WithoutColouredStrokes(Pix* colours, std::vector<ShapeBox> places);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_COLOURED_INK_H_
