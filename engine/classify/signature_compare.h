// Compares a glyph with 32 signatures in one go: what SignatureScan is made of.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

// Signatures are compared by nibbles: four pixels of a row, tile by tile.
inline constexpr size_t kSignatureNibbles = 36;
inline constexpr size_t kBlockSize = 32;

struct SignatureBlock {
  uint8_t bytes[kSignatureNibbles / 2][kBlockSize];  // the same one of each signature
  uint8_t radii[kBlockSize];
};

struct ComparedGlyph {
  // By a signature's nibble, twice in a row: what its difference from the glyph's costs within the
  // row.
  alignas(kBlockSize) uint8_t row_costs[kSignatureNibbles][kBlockSize];
  uint8_t nibbles[kSignatureNibbles];
  uint8_t margin;
  bool wide;
};

// Which signatures are within their radius and the margin; `wide` lets in half as much again. The
// first one is the lowest bit.
uint32_t SignaturesNear(const SignatureBlock& block, const ComparedGlyph& glyph);

// The same for processors with AVX2, at twice the speed.
uint32_t SignaturesNearAvx2(const SignatureBlock& block, const ComparedGlyph& glyph);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
