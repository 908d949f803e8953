// A small picture of a page in grey, which tells where it has photographs. Its ink doesn't, as pale
// ones have none. It's made when the page is read: later, the file would have to be decoded again.
// A page in black and white is kept as it came, which is as small, and few are searched.
#ifndef DORVANE_PAGESCAN_PAGE_OVERVIEW_H_
#define DORVANE_PAGESCAN_PAGE_OVERVIEW_H_

#include <cstdint>
#include <vector>

#include "pictures/picture_map.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// A picture of 8 or 32 bits a pixel with white paper, whatever the scanner made of it.
PixPointer WithWhitePaper(Pix* picture);

// `picture` has 8 bits a pixel, or 1 and no colours of its own. Null when it's too small for any
// photograph.
PixPointer OverviewOf(Pix* picture);

// Those between these corners of the picture, told in that size.
std::vector<ShapeBox> PhotographsIn(Pix* overview, const PictureCorners& corners, int32_t width,
                                    int32_t height);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PAGE_OVERVIEW_H_
