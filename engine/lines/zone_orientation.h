// Automatic zoning asks whether the ink of a part of the page is text: whether it stands in lines.
#ifndef DORVANE_ENGINE_LINES_ZONE_ORIENTATION_H_
#define DORVANE_ENGINE_LINES_ZONE_ORIENTATION_H_

#include "engine/bitmap/image_region.h"
#include "engine/bitmap/run_shape.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/orientation_vote.h"

namespace dorvane {

// The orientation vote over the ink under a shape. Nothing of it stays.
OrientationVoteResult ZoneOrientationVote(const SpanAllocator& image, const RunShape& shape,
                                          const ShapeScale& scale);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_ORIENTATION_H_
