// Blobs as run shapes, for the masks that zoning keeps at reduced scale.
#ifndef DORVANE_ENGINE_LINES_BLOB_SHAPE_H_
#define DORVANE_ENGINE_LINES_BLOB_SHAPE_H_

#include "engine/bitmap/run_shape.h"
#include "engine/lines/blob.h"

namespace dorvane {

// The blob's ink, reduced like a shape by RunShapeReduce.
RunShape BlobToRunShape(const Blob& blob, int x_shift = 0, int y_shift = 0);

// How many areas of white the blob encloses. Of a fragment's blob they are counted once somebody
// asks: up to 14, and none that is lower than a hundredth of an inch.
int BlobHoleCount(const Blob& blob);

// True for a blob of an inverted zone that lies mostly beside the zone's dark blocks
// (engine/zones/zoning_mask.h). False while nobody knows them.
bool BlobOutsideZoningMask(const Blob& blob);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BLOB_SHAPE_H_
