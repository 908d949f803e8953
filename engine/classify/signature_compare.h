// Compares a glyph with 64 signatures in one go: what SignatureScan is made of.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

// A byte holds two rows of four pixels, column by column: the highest bit is the top left pixel,
// the next one that below it. A tile has two such bytes, the upper one first.
inline constexpr size_t kPixelBytes = 18;
inline constexpr size_t kBlockSize = 64;

// Packed tightly: a search goes through hundreds of them.
struct alignas(64) SignatureBlock {
  uint8_t pixels[kPixelBytes][kBlockSize];  // the same byte of each signature
  uint8_t radii[kBlockSize];
};

struct ComparedGlyph {
  uint8_t pixels[kPixelBytes];
  uint8_t margin;
  bool wide;
};

// Of one block.
struct alignas(64) NearSignatures {
  uint8_t distances[kBlockSize];  // 255 for more
  uint64_t lanes;                 // a bit for each near one; the first signature is the lowest
  uint16_t block;                 // its place in the list of those compared
};

// Notes which signatures of `count` blocks at these places are within their radius and the margin;
// `wide` lets in half as much again. `near` has room for all blocks; the result is how many have
// near ones.
size_t SignaturesNear(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                      const ComparedGlyph& glyph, NearSignatures* near);

// The same for processors with AVX2.
size_t SignaturesNearAvx2(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                          const ComparedGlyph& glyph, NearSignatures* near);

// And with AVX-512 and its instructions for bytes (BW, VBMI).
size_t SignaturesNearAvx512(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                            const ComparedGlyph& glyph, NearSignatures* near);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_COMPARE_H_
