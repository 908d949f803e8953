// Places where blobs were thrown out of the text: drawings, noise along the edges. What lies near
// them later is looked at with more care. Only line segments (line_segments.h) keep them.
#ifndef DORVANE_ENGINE_LINES_BLOB_GROUPS_H_
#define DORVANE_ENGINE_LINES_BLOB_GROUPS_H_

#include "engine/lines/blob.h"

namespace dorvane {

// Takes a chain of blobs, from left to right, and remembers where they were, but for noise.
void FilterAndGroupBlobs(Blob* chain);

// Whether a blob and all that follow it in its chain reach near such a place.
bool BlobGroupNear(const Blob& first);

void BlobGroupsFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BLOB_GROUPS_H_
