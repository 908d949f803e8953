// The coders of picture strips. Each strip is coded by itself.
#ifndef DORVANE_ENGINE_OUTPUT_PICTURE_CODERS_H_
#define DORVANE_ENGINE_OUTPUT_PICTURE_CODERS_H_

#include <cstdint>
#include <span>

#include "engine/output/picture_info.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// Rows of pixels without gaps: a row begins with the highest bit of a byte, 1 is black. Bits behind
// the width are of no account.
struct PackedRows {
  int32_t RowBytes() const { return (width + 7) / 8; }
  const uint8_t* Row(int32_t y) const { return data + int64_t{y} * RowBytes(); }

  const uint8_t* data = nullptr;
  int32_t width = 0;
  int32_t count = 0;
};

// kModifiedHuffman, kGroup3, kGroup3Aligned or kGroup4.
constexpr bool IsFaxCompression(PictureCompression compression) {
  return compression == PictureCompression::kModifiedHuffman ||
         compression == PictureCompression::kGroup3 ||
         compression == PictureCompression::kGroup3Aligned ||
         compression == PictureCompression::kGroup4;
}
void FaxStripEncode(const PackedRows& strip, PictureCompression compression,
                    EngineVector<uint8_t>& coded);

// Equal bytes become packets of their own, from two on.
void PackBitsRow(std::span<const uint8_t> row, EngineVector<uint8_t>& coded);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PICTURE_CODERS_H_
