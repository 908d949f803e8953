// The steps that the mask passes of page preparation are made of. Reduced images are small, so each
// step answers an image of its own, and its sources stay as they are.
#ifndef DORVANE_ENGINE_PREP_MASK_STEPS_H_
#define DORVANE_ENGINE_PREP_MASK_STEPS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"

namespace dorvane {

// The next level: a pixel is black when at least so many of its four are.
Bitmap MaskReduced(const Bitmap& mask, int threshold = 1);

// The level before.
Bitmap MaskExpanded(const Bitmap& mask);

// Where the mask is white.
Bitmap MaskInverse(const Bitmap& mask);

// What lies in the box, as an image of its own.
Bitmap MaskPart(const Bitmap& mask, const Rect& box);

// What the marker reaches within the mask.
Bitmap MaskReached(const Bitmap& marker, const Bitmap& mask, ReconstructMode mode, int rounds = 4);

// Long black runs in either direction: those of more pixels than the least height or width.
Bitmap MaskLongRuns(const Bitmap& mask, int least_width, int least_height);

// The mask after one operation of morphology.
//
//   MaskAfter(MorphOpenLine, mask, 5)
template <typename Operation, typename Size>
Bitmap MaskAfter(Operation operation, const Bitmap& mask, const Size& size) {
  Bitmap result = BitmapCloneBlank(mask);
  operation(mask, result, size);
  return result;
}

// The white gaps of an image of level 1 that are at least so long, as an image of level 2. They are
// looked for at a quarter of the size in the other direction, where white means that all of it is.
// `code` says what of level 1 it takes to make a pixel.
enum class GapDirection { kHorizontal, kVertical };
Bitmap MaskGaps(const Bitmap& level1, GapDirection direction, int length, RasterOpCode code);

// Closed by a box, which works like two lines but keeps what is at the image's edges.
Bitmap MaskClosedByBox(const Bitmap& mask, int width, int height);

inline void MaskAdd(Bitmap& mask, const Bitmap& other) {
  RasterOp(other, mask, RasterOpCode::kOr);
}
inline void MaskRemove(Bitmap& mask, const Bitmap& other) {
  RasterOp(other, mask, RasterOpCode::kAndNot);
}
inline void MaskKeep(Bitmap& mask, const Bitmap& other) {
  RasterOp(other, mask, RasterOpCode::kAnd);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MASK_STEPS_H_
