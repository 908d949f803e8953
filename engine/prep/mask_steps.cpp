/*
 * Derives masks from other masks by scaling, inverting, cutting and morphology, and hands them
 * back by value. MaskGaps and MaskClosedByBox are chains of such steps: the first inverts a
 * shrunken mask, so that white gaps can be opened as black runs, and the second works in a larger
 * image.
 */
#include "engine/prep/mask_steps.h"

#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"

namespace dorvane {

Bitmap MaskReduced(const Bitmap& mask, int threshold) {
  Bitmap reduced(mask.width() / 2, mask.height() / 2);
  BitmapScale(mask, reduced, threshold);
  return reduced;
}

Bitmap MaskExpanded(const Bitmap& mask) {
  Bitmap expanded(2 * mask.width(), 2 * mask.height());
  BitmapExpand2(mask, expanded);
  BitmapFillMargins(expanded, false);
  return expanded;
}

Bitmap MaskInverse(const Bitmap& mask) {
  Bitmap inverse = BitmapCloneBlank(mask);
  RasterOp(mask, inverse, RasterOpCode::kNotCopy);
  return inverse;
}

// The pixel (x, y) of the mask is at (x - box.left, y - box.top) in the part.
Bitmap MaskPart(const Bitmap& mask, const Rect& box) {
  Bitmap part(box.Width(), box.Height());
  BitmapCopyRect(mask, box.left, box.top, part.width(), part.height(), part, 0, 0);
  return part;
}

Bitmap MaskReached(const Bitmap& marker, const Bitmap& mask, ReconstructMode mode, int rounds) {
  return BitmapReached(marker, mask, mode, rounds);
}

Bitmap MaskLongRuns(const Bitmap& mask, int least_width, int least_height) {
  // Both filters read the untouched mask, so a pixel stays when its run in one direction is long
  // enough, however short the other is.
  Bitmap vertical = BitmapCloneBlank(mask), horizontal = BitmapCloneBlank(mask);
  BitmapRunFilterV(mask, least_height, vertical);
  BitmapRunFilterH(mask, least_width, horizontal);
  MaskAdd(horizontal, vertical);
  return horizontal;
}

Bitmap MaskGaps(const Bitmap& level1, GapDirection direction, int length, RasterOpCode code) {
  const int width = level1.width(), height = level1.height();
  Bitmap level2(width / 2, height / 2);
  if (direction == GapDirection::kVertical) {
    // After two halvings with OR, a white pixel stands for four white rows, so `length` counts in
    // fours: 5 means 20 rows of level 1. The quarter's height is rounded up so that doubling it
    // covers an odd `half`: 25 rows give 13, and those 26.
    Bitmap half(width, height / 2), quarter(width, (height / 2 + 1) / 2);
    BitmapHalveHeight(level1, half, RasterOpCode::kOr);
    BitmapHalveHeight(half, quarter, RasterOpCode::kOr);
    BitmapDoubleHeight(MaskAfter(MorphOpenVLine, MaskInverse(quarter), length), half);
    BitmapReduce(half, level2, code);
  } else {
    Bitmap half(width / 2, height), quarter((width / 2 + 1) / 2, height);
    BitmapReduce(level1, half, RasterOpCode::kOr);
    BitmapReduce(half, quarter, RasterOpCode::kOr);
    BitmapDoubleWidth(MaskAfter(MorphOpenLine, MaskInverse(quarter), length), half);
    BitmapHalveHeight(half, level2, code);
  }
  BitmapFillMargins(level2, false);
  return level2;
}

Bitmap MaskClosedByBox(const Bitmap& mask, int width, int height) {
  // Growth past the mask's edges needs this room, or shrinking would eat into what lies there. A
  // width of 5 fills gaps of up to 4 white pixels in a row.
  Bitmap room(mask.width() + 64, mask.height() + 64);
  BitmapPasteTile(mask, room, 1, 1);
  MorphDilateLine(room, room, width);
  MorphDilateVLine(room, room, height);
  MorphErodeVLine(room, room, height);
  MorphErodeLine(room, room, width);
  Bitmap closed = BitmapCloneBlank(mask);
  BitmapCopyTile(room, closed, 1, 1);
  BitmapFillMargins(closed, false);
  return closed;
}

}  // namespace dorvane
