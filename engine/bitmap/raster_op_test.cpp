/*
 * Compares the word operations with a model that works on single pixels of text pictures. Random
 * bitmaps cover the codes, widths and pixel orders; small ones drawn by hand cover margins, a
 * bitmap combined into itself and differing layouts.
 */
#include "engine/bitmap/raster_op.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

constexpr RasterOpCode kAllCodes[] = {
    RasterOpCode::kCopy,  RasterOpCode::kOr,     RasterOpCode::kAnd, RasterOpCode::kNotCopy,
    RasterOpCode::kOrNot, RasterOpCode::kAndNot, RasterOpCode::kXor};

bool Combine(RasterOpCode code, bool d, bool s) {
  switch (code) {
    case RasterOpCode::kCopy:
      return s;
    case RasterOpCode::kOr:
      return d || s;
    case RasterOpCode::kAnd:
      return d && s;
    case RasterOpCode::kNotCopy:
      return !s;
    case RasterOpCode::kOrNot:
      return d || !s;
    case RasterOpCode::kAndNot:
      return d && !s;
    case RasterOpCode::kXor:
      return d != s;
  }
  return false;
}

TEST(RasterOp, EveryCodeAgreesWithSinglePixels) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    // 200 rounds give each of the seven codes at least 28 turns.
    const RasterOpCode code = kAllCodes[round % 7];
    const int width = 1 + static_cast<int>(random() % 130);
    const int height = 1 + static_cast<int>(random() % 6);
    const int source_width = random() % 2 == 0 ? width : 1 + static_cast<int>(random() % 130);
    const Bitmap source = RandomBitmap(source_width, height, random(), 50, kNoMargins);
    Bitmap destination = RandomBitmap(width, height, random(), 50, kNoMargins);
    const Art from = BitmapArt(source);
    Art expected = BitmapArt(destination);
    // The source takes part up to its stride, not its width. With 10 pixels in a stride of 4 bytes
    // it acts on 32 columns, those from 10 on as blank, so kNotCopy inks them. Columns beyond the
    // stride keep their pixels.
    const int common_width = std::min(width, 8 * source.stride());
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < common_width; ++x) {
        char& pixel = expected[size_t(y)][size_t(x)];
        const bool ink = x < source_width && from[size_t(y)][size_t(x)] == '#';
        pixel = Combine(code, pixel == '#', ink) ? '#' : '.';
      }
    }
    // The source may now be stored in another order than the destination, which must not show in
    // the result.
    if (round % 3 == 0) source.TurnTo(PixelOrder::kLibrary);
    RasterOp(source, destination, code);
    ASSERT_EQ(BitmapArt(destination), expected) << int(code);
    ASSERT_EQ(BitmapArt(source), from);
  }
}

TEST(RasterOp, LeavesNoInkInTheMargins) {
  for (const RasterOpCode code : kAllCodes) {
    const Bitmap blank(40, 3);
    Bitmap destination(40, 3);
    RasterOp(blank, destination, code);
    const bool fills = code == RasterOpCode::kNotCopy || code == RasterOpCode::kOrNot;
    EXPECT_EQ(BitmapArt(destination), Art(3, std::string(40, fills ? '#' : '.')));
    int ink = 0;
    // Counts the entire buffer: 40 * 3 = 120 means that the ink lies in the image alone, which the
    // picture could not tell.
    for (const uint32_t word : destination.Buffer()) ink += std::popcount(word);
    EXPECT_EQ(ink, fills ? 120 : 0);
  }
  Bitmap image = BitmapFromArt({"#.#"});
  RasterOp(image, image, RasterOpCode::kNotCopy);
  EXPECT_EQ(BitmapArt(image), Art{".#."});
}

TEST(RasterOp, CombinesImagesOfDifferentLayouts) {
  // The third row has no place in the destination, whose last two columns stay blank.
  const Bitmap source = BitmapFromArt({"#.#", "###", "#.."}, kNoMargins);
  Bitmap destination(5, 2);
  BitmapCopyWords(source, destination);
  EXPECT_EQ(BitmapArt(destination), (Art{"#.#..", "###.."}));
  destination.TurnTo(PixelOrder::kLibrary);
  BitmapMaskSubtract(BitmapFromArt({"##", ".."}), destination);
  EXPECT_EQ(BitmapArt(destination), (Art{"..#..", "###.."}));
}

}  // namespace
}  // namespace dorvane
