/*
 * Checks the picture helpers against Leptonica's own functions on pictures of random pixels, which
 * must come out equal. Noise() makes the input, and AreSame() compares a result with an image
 * fresh from Leptonica. Widths on both sides of a word's 32 bits reach the ends of rows.
 */
#include "pictures/pix_parts.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdlib>
#include <random>

namespace dorvane {
namespace {

// The generator starts from 7 each time, so a failure can be repeated with the same pixels.
PixPointer Noise(int32_t width, int32_t height, int32_t depth) {
  PixPointer picture = Checked(pixCreate(width, height, depth));
  std::mt19937 random(7);
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t i = 0; i < pixGetWpl(picture.get()); ++i) {
      PixRow(picture.get(), y)[i] = static_cast<uint32_t>(random());
    }
  }
  return picture;
}

// Takes b over and frees it, so callers pass a new image. An error from pixEqual() counts as a
// difference.
bool AreSame(const PixPointer& a, Pix* b) {
  const PixPointer owned(b);
  l_int32 is_same = 0;
  return pixEqual(a.get(), b, &is_same) == 0 && is_same != 0;
}

// They do what Leptonica does, only faster.
TEST(PixParts, GreyAndHalvedPicturesAreLeptonicas) {
  for (const int32_t width : {2, 3, 8, 9, 16, 31, 61}) {
    SCOPED_TRACE(width);
    const PixPointer grey = Noise(width, 7, 8);
    EXPECT_TRUE(AreSame(HalfAsLarge(grey.get()), pixScaleAreaMap2(grey.get())));
    const PixPointer colours = Noise(width, 7, 32);
    EXPECT_TRUE(
        AreSame(Grey(PixPointer(pixClone(colours.get()))), pixConvertTo8(colours.get(), 0)));
  }
}

// Leptonica makes copies of the picture, and breaks off without the memory for them.
TEST(PixParts, WhitePaperUnderTransparentPicturesTakesNoMemory) {
  PixPointer glass = Noise(31, 7, 32);
  pixSetSpp(glass.get(), 4);
  // Needs memory for pixels, so it comes before the allocator that answers null.
  Pix* const expected = pixAlphaBlendUniform(glass.get(), 0xFFFFFF00);
  setPixMemoryManager([](size_t) -> void* { return nullptr; }, std::free);
  glass = OnWhitePaper(std::move(glass));
  setPixMemoryManager(std::malloc, std::free);
  EXPECT_TRUE(AreSame(glass, expected));
}

TEST(PixParts, InkAroundSeedsIsLeptonicas) {
  for (const int32_t width : {1, 31, 64, 150}) {
    const PixPointer noise = Noise(width, 90, 8);
    const PixPointer ink = DarkerThan(noise.get(), 105);  // in shapes that wind to and fro
    const PixPointer seeds = DarkerThan(noise.get(), 2);
    EXPECT_TRUE(AreSame(InkAround(seeds.get(), ink.get()),
                        pixSeedfillBinary(nullptr, seeds.get(), ink.get(), 8)))
        << width;
  }
}

}  // namespace
}  // namespace dorvane
