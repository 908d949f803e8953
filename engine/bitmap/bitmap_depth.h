// Images of more than one bit a pixel, made from bitmaps: run-length maps, by which page
// preparation tells strokes from solid areas, and grey pictures for the page writers.
#ifndef DORVANE_ENGINE_BITMAP_BITMAP_DEPTH_H_
#define DORVANE_ENGINE_BITMAP_BITMAP_DEPTH_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// For each pixel of a bitmap one byte. Only RunLengthMapCompareRatio looks inside.
struct RunLengthMap {
  int width, height;
  uint32_t stride;                // bytes
  EngineVector<uint32_t> buffer;  // with the image library's border
};

// The length of the black run that each pixel belongs to, at most 255; 0 for white pixels. Rows:
// horizontal runs, columns: vertical ones. The bitmap has margins of 32.
RunLengthMap BitmapRowRunLengthMap(const Bitmap& bitmap);
RunLengthMap BitmapColumnRunLengthMap(const Bitmap& bitmap);

// The destination becomes black where b * term_b < a * term_a, up to rounding, and white
// elsewhere. All three have one size, and the terms are not both 0.
void RunLengthMapCompareRatio(const RunLengthMap& a, const RunLengthMap& b, uint32_t term_a,
                              uint32_t term_b, Bitmap& destination);

// Four bits a pixel: 0 is black, 15 white. The first of two pixels is the high half of their byte.
struct GreyPicture {
  int stride;                     // bytes
  EngineVector<uint32_t> buffer;  // with a white border of 32 pixels

  const uint8_t* Row(int y) const {
    return reinterpret_cast<const uint8_t*>(buffer.data()) + (kIpMargin + y) * stride +
           kIpMargin / 2;
  }
};

// The bitmap reduced by a factor of 2, 4 or 8; any other gives a white picture. Margins of 32.
GreyPicture BitmapReduceToDepth(const Bitmap& bitmap, int factor);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BITMAP_DEPTH_H_
