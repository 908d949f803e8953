// A photograph or a dark panel may have a box with text on it, as leaflets have for their opening
// hours. With ink all around, the box would be taken for a part of the picture.
#ifndef DORVANE_PAGESCAN_PICTURE_BOXES_H_
#define DORVANE_PAGESCAN_PICTURE_BOXES_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Takes large dark shapes with lines of letters in their gaps from the ink and from the picture
// that it was made of, which may be that same image. What else such a picture shows goes with it.
// Panels with light letters stay. Whether there were any.
bool RemovePicturesAroundPrint(Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PICTURE_BOXES_H_
