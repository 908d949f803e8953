// Raster operations: one bitmap combined into another, word by word. Masks are built from them.
// A bitmap may be combined into itself.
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

// Whole buffers, margins included, as far as both reach; the two bitmaps normally have the same
// layout. The codes that could leave ink in the margins clear them.
void RasterOp(const Bitmap& source, Bitmap& destination, RasterOpCode code);

void RasterOpWords(const uint32_t* source, uint32_t* destination, int word_count,
                   RasterOpCode code);

// The words of the images alone, from one image's first pixel to the other's, as far as both
// reach. The target of the subtraction loses the source's ink.
void BitmapCopyWords(const Bitmap& source, Bitmap& destination);
void BitmapMaskSubtract(const Bitmap& source, Bitmap& target);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RASTER_OP_H_
