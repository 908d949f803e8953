// Compares a glyph with 32 signatures in one go: what SignatureScan is made of.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

// Signatures are compared by nibbles: four pixels of a row, tile by tile.
inline constexpr size_t kSignatureNibbles = 36;
inline constexpr size_t kBlockSize = 32;

// Loads are slower where they cross a cache line.
inline constexpr size_t kCacheLine = 64;

struct alignas(kCacheLine) SignatureBlock {
  uint8_t nibbles[kSignatureNibbles][kBlockSize];  // the same one of each signature
  uint8_t radii[kBlockSize];
};

struct ComparedGlyph {
  // By a signature's nibble, twice in a row: what its difference from the glyph's costs within the
  // row.
  alignas(kCacheLine) uint8_t row_costs[kSignatureNibbles][kBlockSize];
  uint8_t nibbles[kSignatureNibbles];
  uint8_t margin;
  bool wide;
};

// Of one block.
struct NearSignatures {
  uint32_t lanes;                 // a bit for each near one; the first signature is the lowest
  uint16_t block;                 // its place in the list of those compared
  uint8_t distances[kBlockSize];  // 255 for more
};

// Notes which signatures of `count` blocks at these places are within their radius and the margin;
// `wide` lets in half as much again. `near` has room for all blocks; the result is how many have
// near ones.
size_t SignaturesNear(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                      const ComparedGlyph& glyph, NearSignatures* near);

// The same for processors with AVX2, at twice the speed.
size_t SignaturesNearAvx2(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                          const ComparedGlyph& glyph, NearSignatures* near);

// And with AVX-512.
size_t SignaturesNearAvx512(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                            const ComparedGlyph& glyph, NearSignatures* near);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
