// Whether an area of the page, which may be part of a picture, holds lines of text.
#ifndef DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_
#define DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_

#include <cstdint>

#include "engine/zones/zone_shape.h"

namespace dorvane {

struct ZoneOrientation {
  int32_t ratio = 0;       // in percent
  int32_t confidence = 0;  // in percent
};

// Cuts the ink of the current page in the shape into fragments, and looks for lines of them.
ZoneOrientation ZoneOrientationVote(const OutlineShape& shape);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_
