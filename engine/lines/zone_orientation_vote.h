// Whether an area of the page, which may be part of a picture, holds lines of text.
#ifndef DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_
#define DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_

#include "engine/lines/bent_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

using ZoneOrientation = OrientationVoteResult;

// The orientation vote over the ink of the current page under the shape. Nothing of it stays.
ZoneOrientation ZoneOrientationVote(const OutlineShape& shape);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_ORIENTATION_VOTE_H_
