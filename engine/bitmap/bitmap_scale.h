// Bitmaps at other scales. Page preparation works at several reduced resolutions and takes the
// masks it finds there back up.
//
// The destination already has the size that an operation produces. Both bitmaps may be in either
// pixel order, and the destination keeps its own.
//
// Only tests call BitmapExpand4, BitmapExpand8 and BitmapExpand16 so far.
#ifndef DORVANE_ENGINE_BITMAP_BITMAP_SCALE_H_
#define DORVANE_ENGINE_BITMAP_BITMAP_SCALE_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/raster_op.h"

namespace dorvane {

// Halving in one direction: each pair of columns or rows becomes one, by kOr, which keeps every
// black pixel, or kAnd, which keeps solid areas only. -8 for other codes; -3 when the other
// direction differs in size: in rows, or in words a row.
int BitmapReduce(const Bitmap& source, Bitmap& destination, RasterOpCode code);
int BitmapHalveHeight(const Bitmap& source, Bitmap& destination, RasterOpCode code);

// Doubling in one direction; -3 as above.
int BitmapDoubleWidth(const Bitmap& source, Bitmap& destination);
int BitmapDoubleHeight(const Bitmap& source, Bitmap& destination);

// Doubles every pixel of a row in engine order, from `byte_count` bytes to twice as many.
void RowDoubleBits(const uint8_t* source, uint8_t* destination, int byte_count);

// Combines `full` with a reduced bitmap whose every pixel counts for 2^x_shift columns and
// 2^y_shift rows. The part of `full` that `reduced` does not reach stays as it is.
void BitmapCombineScaled(Bitmap& full, const Bitmap& reduced, int x_shift, int y_shift,
                         RasterOpCode code);

// Reduction in both directions by 2, 4, 8 and 16, one threshold for each halving: a pixel is black
// when at least so many of its four are. 0, or -8 when the sizes do not suit each other.
int BitmapScale(const Bitmap& source, Bitmap& destination, int threshold);
int BitmapScaleXY(const Bitmap& source, Bitmap& destination, int threshold1, int threshold2);
int BitmapScaleXYThreshold(const Bitmap& source, Bitmap& destination, int threshold1,
                           int threshold2, int threshold3);
int BitmapScaleXYThreshold2(const Bitmap& source, Bitmap& destination, int threshold1,
                            int threshold2, int threshold3, int threshold4);

// Every pixel becomes a square of 2, 4, 8 or 16 pixels a side. Margins of 32 pixels; -8 as above,
// and for an image without pixels.
int BitmapExpand2(const Bitmap& source, Bitmap& destination);
int BitmapExpand4(const Bitmap& source, Bitmap& destination);
int BitmapExpand8(const Bitmap& source, Bitmap& destination);
int BitmapExpand16(const Bitmap& source, Bitmap& destination);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BITMAP_SCALE_H_
