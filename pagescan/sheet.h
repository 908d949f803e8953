// A sheet of paper that was photographed where it lay: the table around it is no part of the page,
// and seen from aside its lines run at different slopes.
#ifndef DORVANE_PAGESCAN_SHEET_H_
#define DORVANE_PAGESCAN_SHEET_H_

#include <optional>

#include "pictures/picture_map.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Its corners in a picture of 8 bits a pixel. Nothing unless something darker without print lies
// around it, and each side can be seen or lies beyond the picture.
std::optional<PictureCorners> FindSheet(Pix* grey);

// A scan in black and white keeps its form: what lies around its sheet becomes white.
void ClearAroundSheet(Pix* ink);

// The sheet alone, as seen from straight above.
MovedPicture SeenFromAbove(Pix* grey, const PictureCorners& corners);
PixPointer ColoursFromAbove(Pix* colours, const PictureCorners& corners);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SHEET_H_
