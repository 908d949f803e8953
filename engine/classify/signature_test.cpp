/*
 * Pins down how a glyph becomes a signature and how two signatures are compared. Maps with known
 * pixels are packed, unpacked and measured, and the distance is checked against a slow count over
 * the pixels. Drawn letters then show which proportions, slants and solid shapes the builders tell
 * apart.
 */
#include "engine/classify/signature.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"

namespace dorvane {
namespace {

ByteMap RandomMap(std::mt19937& random) {
  ByteMap map(kSignatureSide, kSignatureSide);
  for (uint8_t& pixel : map.pixels) pixel = random() % 2;
  return map;
}

TEST(Signature, StandsInTiles) {
  // A tile is 4 by 4 pixels and takes two bytes, tiles going row by row. Pixel 5, 6 is in tile 4,
  // bytes 8 and 9; it is the second pixel of the tile's third row, so byte 9 has 0x40.
  const struct {
    int x, y, byte, value;
  } cases[] = {{0, 0, 0, 0x80}, {11, 0, 4, 0x10}, {0, 11, 13, 0x08}, {5, 6, 9, 0x40}};
  for (const auto& c : cases) {
    ByteMap map(kSignatureSide, kSignatureSide);
    map.Row(c.y)[c.x] = 1;
    const GlyphSignature signature = GlyphSignaturePack(map);
    for (int i = 0; i < kSignatureBytes; ++i) {
      EXPECT_EQ(signature.Byte(i), i == c.byte ? c.value : 0) << c.x << ", " << c.y;
    }
    EXPECT_EQ(GlyphSignatureUnpack(signature).pixels, map.pixels);
  }
}

TEST(Signature, DifferencesThatTouchCountMore) {
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    const ByteMap a = RandomMap(random), b = RandomMap(random);
    int expected = 0;
    const auto differs = [&](int x, int y) { return a.Row(y)[x] != b.Row(y)[x]; };
    for (int y = 0; y < kSignatureSide; ++y) {
      for (int x = 0; x < kSignatureSide; ++x) {
        if (!differs(x, y)) continue;
        // Each pair is counted once, from its left or upper pixel, and only within a tile.
        // Differences at x = 0 and 1 make 3, but those at 3 and 4 make 2.
        expected += 1 + (x % 4 < 3 && differs(x + 1, y)) + (y % 4 < 3 && differs(x, y + 1));
      }
    }
    ASSERT_EQ(SignatureDistance(GlyphSignaturePack(a), GlyphSignaturePack(b)), expected);
  }
}

TEST(Signature, OfAGlyphTellsItsProportionsAndSlant) {
  EXPECT_LT(SignatureAspect(10, 170, 300, 300), 0);
  EXPECT_GE(SignatureAspect(10, 160, 300, 300), 0);
  // 10 pixels at 200 to the inch are 0.05 inches, 20 at 100 are 0.2, and 128 stands for a square:
  // 128 / 4 = 32.
  EXPECT_EQ(SignatureAspect(10, 20, 200, 100), 32) << "as wide as a quarter of its height";
  SetRecognitionResolution(300, 300);
  for (const int lean : {-6, 0, 6}) {
    Letter letter;
    letter.glyph.Reset(30, 48);
    for (int y = 0; y < 48; ++y) {
      // A lean of 6 starts the stroke at 16 in the top row and at 5 in the bottom one, so it leans
      // to the right; 22 is the slant of an upright one.
      const int x = 10 + lean * (24 - y) / 24;
      for (int i = 0; i < 8; ++i) letter.glyph.Row(y)[x + i] = 1;
    }
    SignatureGlyph glyph;
    ASSERT_TRUE(SignatureGlyphBuild(glyph, letter, false));
    EXPECT_EQ(glyph.slant < 22, lean < 0);
    EXPECT_EQ(glyph.slant > 22, lean > 0);
    EXPECT_FALSE(glyph.is_small);
  }
}

TEST(Signature, OnlyHeavyGlyphsHaveACore) {
  SetRecognitionResolution(300, 300);
  // The refused ones have 17 of 30 columns inked, a side of 11, a length over four times the
  // width, or a side of 101.
  const struct {
    int width, height, solid_columns;
    bool has_core;
  } cases[] = {{20, 40, 20, true},  {40, 20, 40, true},  {100, 100, 100, true},
               {30, 30, 17, false}, {11, 30, 11, false}, {30, 11, 30, false},
               {12, 49, 12, false}, {49, 12, 49, false}, {101, 60, 101, false}};
  for (const auto& c : cases) {
    Letter letter;
    letter.glyph.Reset(c.width, c.height);
    for (int y = 0; y < c.height; ++y) std::fill_n(letter.glyph.Row(y), c.solid_columns, 1);
    SignatureGlyph core;
    EXPECT_EQ(SignatureCoreBuild(core, letter), c.has_core) << c.width << " x " << c.height;
    if (!c.has_core) continue;
    EXPECT_EQ(ByteMapInkCount(GlyphSignatureUnpack(core.signature)), kSignatureBits);
    // 20 by 40 gives 64; 40 by 20 would give 256 and is held at 255.
    EXPECT_EQ(core.aspect, std::min(128 * c.width / c.height, 255)) << "of the whole glyph";
  }
}

}  // namespace
}  // namespace dorvane
