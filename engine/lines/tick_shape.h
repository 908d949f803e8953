// The ticks and crosses of tables and lists. No character set has them, and letter by letter they
// read as slashes, ones or commas, or as nothing.
#ifndef DORVANE_ENGINE_LINES_TICK_SHAPE_H_
#define DORVANE_ENGINE_LINES_TICK_SHAPE_H_

#include "engine/lines/blob.h"

namespace dorvane {

// A short stroke down to a point, and a long one that leans up from there.
bool BlobIsTick(const Blob& blob);

// Two strokes that cross near the middle, as those of an x do.
bool BlobIsCross(const Blob& blob);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_TICK_SHAPE_H_
