// Where photographs are on a page. Its ink doesn't tell, as pale ones have none. So a small picture
// of the page is kept when it's read, or else its file would have to be decoded again.
#ifndef DORVANE_HOSTKIT_PHOTOGRAPHS_H_
#define DORVANE_HOSTKIT_PHOTOGRAPHS_H_

#include <vector>

#include "hostkit/host_api.h"
#include "hostkit/picture_map.h"
#include "hostkit/pix_pointer.h"

namespace dorvane {

// `picture` has 8 bits a pixel, or 1 and no colours of its own. Null when it's too small for any
// photograph.
PixPointer OverviewOf(Pix* picture);

// Photographs between these corners of the picture, told in that size.
std::vector<HostRect> FindPhotographs(Pix* overview, const PictureCorners& corners, HostPoint size);

}  // namespace dorvane

#endif  // DORVANE_HOSTKIT_PHOTOGRAPHS_H_
