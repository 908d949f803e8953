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

TEST(RasterOp, EveryCodeAndShiftAgreesWithSinglePixels) {
  std::mt19937 random(1);
  const int shifts[] = {0, 1, -1, 7, -13, 31, -31};
  for (int round = 0; round < 700; ++round) {
    const RasterOpCode code = kAllCodes[round % 7];
    const int dx = shifts[random() % 7];
    const int width = 1 + static_cast<int>(random() % 130);
    const int height = 1 + static_cast<int>(random() % 6);
    const int dy = static_cast<int>(random() % unsigned(2 * height + 1)) - height;
    // Without margins: what leaves a row must not enter the next one.
    const Bitmap source = RandomBitmap(width, height, random(), 50, kNoMargins);
    Bitmap destination = RandomBitmap(width, height, random(), 50, kNoMargins);
    const Art from = BitmapArt(source);
    Art expected = BitmapArt(destination);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const int sx = x - dx, sy = y - dy;
        const bool inside = sx >= 0 && sx < width && sy >= 0 && sy < height;
        char& pixel = expected[size_t(y)][size_t(x)];
        pixel =
            Combine(code, pixel == '#', inside && from[size_t(sy)][size_t(sx)] == '#') ? '#' : '.';
      }
    }
    if (round % 3 == 0) source.TurnTo(PixelOrder::kLibrary);
    RasterOpShifted(source, destination, dx, dy, 8 * destination.stride(), height, code);
    ASSERT_EQ(BitmapArt(destination), expected) << int(code) << ' ' << dx << ' ' << dy;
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
    for (const uint32_t word : destination.Buffer()) ink += std::popcount(word);
    EXPECT_EQ(ink, fills ? 120 : 0);
  }
  Bitmap image = BitmapFromArt({"#.#"});
  RasterOp(image, image, RasterOpCode::kNotCopy);
  EXPECT_EQ(BitmapArt(image), Art{".#."});
}

TEST(RasterOp, ShiftsTooFarDoNothing) {
  const Bitmap source = BitmapFromArt({"###"});
  Bitmap destination(3, 1);
  RasterOpShifted(source, destination, 32, 0, 64, 1, RasterOpCode::kCopy);
  RasterOpShifted(source, destination, 0, 2, 64, 1, RasterOpCode::kNotCopy);
  EXPECT_TRUE(BitmapIsEmpty(destination));
}

TEST(RasterOp, CombinesImagesOfDifferentLayouts) {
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
