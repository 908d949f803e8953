// A signature is a glyph brought to 12 x 12 pixels, in the form that makes two of them quick to
// compare. The classifier's templates are signatures of known characters.
//
// The pixels stand in nine tiles of 4 x 4, row of tiles by row of tiles; a tile is 16 bits, its top
// left pixel the highest. Difference counts more where wrong pixels touch: see SignatureDistance.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_H_

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

#include "engine/bitmap/byte_map.h"

namespace dorvane {

struct Letter;

inline constexpr int kSignatureSide = 12;
inline constexpr int kSignatureBits = kSignatureSide * kSignatureSide;
inline constexpr int kSignatureBytes = kSignatureBits / 8;

struct GlyphSignature {
  // As the data files and the shape rules count them: two bytes a tile.
  uint8_t Byte(int i) const { return static_cast<uint8_t>(words[i / 8] >> (56 - i % 8 * 8)); }
  static GlyphSignature OfBytes(std::span<const uint8_t, kSignatureBytes> bytes) {
    const auto word = [bytes](size_t first) {
      uint64_t value;
      std::memcpy(&value, &bytes[first], sizeof(value));
      return std::endian::native == std::endian::little ? __builtin_bswap64(value) : value;
    };
    return {{word(0), word(8), word(kSignatureBytes - 8) << 48}};
  }

  friend bool operator==(const GlyphSignature&, const GlyphSignature&) = default;

  std::array<uint64_t, 3> words{};  // four tiles each; the last has one
};

// Between 0 and 360. Each pixel that differs counts 1, and 1 more for a differing neighbour to its
// right and one below within the tile.
inline int SignatureDistance(const GlyphSignature& a, const GlyphSignature& b) {
  constexpr uint64_t kHasRight = 0x7777'7777'7777'7777;
  constexpr uint64_t kHasBelow = 0x0FFF'0FFF'0FFF'0FFF;
  const auto right = [](uint64_t x) { return (x & kHasRight) << 1 & x; };
  const auto below = [](uint64_t x) { return (x & kHasBelow) << 4 & x; };
  const uint64_t x = a.words[0] ^ b.words[0];
  const uint64_t y = a.words[1] ^ b.words[1];
  const uint64_t z = a.words[2] ^ b.words[2];
  // The last tile is alone in its word, so all three of its counts fit into one.
  return std::popcount(x) + std::popcount(right(x)) + std::popcount(below(x)) + std::popcount(y) +
         std::popcount(right(y)) + std::popcount(below(y)) +
         std::popcount(z | right(z) >> 16 | below(z) >> 32);
}

// The map must have the signature's size, and ink of 1.
GlyphSignature GlyphSignaturePack(const ByteMap& map);
ByteMap GlyphSignatureUnpack(const GlyphSignature& signature);

// A letter's glyph as the classifier compares it.
struct SignatureGlyph {
  int AspectClass() const { return aspect >> 4; }

  GlyphSignature signature;
  int aspect = 0;  // 128 times its width by its height, at most 255
  int slant = 0;   // 22 for an upright glyph, more when it leans to the right
  bool is_small = false;
};

// The aspect byte of a glyph of this size; below 0 when no character has such proportions. The
// resolutions are those it was printed at.
int SignatureAspect(int width, int height, int x_resolution, int y_resolution);

// False for a glyph that can't be a character. `narrow` also straightens narrow glyphs and takes
// the length out of them. Dashes and upright bars may be thinner than any other character, as far
// as the height of the line's text allows: they must not get lost.
bool SignatureGlyphBuild(SignatureGlyph& glyph, const Letter& letter, bool narrow,
                         int text_height = 0);

// The same for what is left of a heavy glyph after its outer pixels have been taken away. False
// also for one that isn't heavy.
bool SignatureCoreBuild(SignatureGlyph& glyph, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_H_
