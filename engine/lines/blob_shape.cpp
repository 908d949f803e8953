#include "engine/lines/blob_shape.h"

namespace dorvane {

RunShape BlobToRunShape(const Blob& blob, int x_shift, int y_shift) {
  RunShape shape;
  for (const Span& span : blob.spans) RunShapeAppend(shape, span.row, {span.first, span.last});
  return x_shift == 0 && y_shift == 0 ? shape : RunShapeReduce(shape, x_shift, y_shift);
}

}  // namespace dorvane
