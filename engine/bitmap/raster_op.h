// Raster operations: one bitmap combined into another, word by word. Masks are built from them,
// and morphology from the shifted ones.
//
// Those on whole buffers combine buffer pixel with buffer pixel, margins included, as far as both
// reach; the two bitmaps normally have the same layout. A bitmap may be combined into itself.
#ifndef DORVANE_ENGINE_BITMAP_RASTER_OP_H_
#define DORVANE_ENGINE_BITMAP_RASTER_OP_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// What the destination becomes.
enum class RasterOpCode : uint16_t {
  kCopy = 1,  // S
  kOr,        // D | S
  kAnd,       // D & S
  kNotCopy,   // ~S
  kOrNot,     // D | ~S
  kAndNot,    // D & ~S
  kXor,       // D ^ S
};

// Whole buffers. The codes that could leave ink in the margins clear them.
void RasterOp(const Bitmap& source, Bitmap& destination, RasterOpCode code);

// Destination pixel (x, y) of the buffer meets source pixel (x - dx, y - dy), or white where there
// is none. Nothing happens when dx is beyond 31 or dy beyond the row count, to either side. Source
// and destination of a shift must differ.
void RasterOpShifted(const Bitmap& source, Bitmap& destination, int dx, int dy, int row_width,
                     int row_count, RasterOpCode code);

void RasterOpWords(const uint32_t* source, uint32_t* destination, int word_count,
                   RasterOpCode code);

// The words of the images alone, from one image's first pixel to the other's, as far as both
// reach. The target of the subtraction loses the source's ink.
void BitmapCopyWords(const Bitmap& source, Bitmap& destination);
void BitmapMaskSubtract(const Bitmap& source, Bitmap& target);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RASTER_OP_H_
