/*
 * Checks the scaling operations against models that work on text pictures, one character a pixel.
 * The randomised cases read their source into such a picture, compute the expected one with plain
 * loops, run the operation and compare. Where an operation changes its bitmap in place, the
 * picture has to be taken first. Fixed seeds make a failing round come back. Refused codes and
 * sizes are checked apart, by return value.
 */
#include "engine/bitmap/bitmap_scale.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/bitmap/bitmap_measures.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

// Reads white beyond the right and bottom edges, so the last pixel of an odd side pairs with
// white. The row test comes first and keeps art[0] from being read in an empty picture. Positions
// must not be negative.
bool Ink(const Art& art, int x, int y) {
  return y < int(art.size()) && x < int(art[0].size()) && art[size_t(y)][size_t(x)] == '#';
}

TEST(BitmapScale, HalvesAndDoublesInEachDirection) {
  std::mt19937 random(1);
  for (int round = 0; round < 400; ++round) {
    const int width = 1 + static_cast<int>(random() % 140);
    const int height = 1 + static_cast<int>(random() % 9);
    const Bitmap source = RandomBitmap(width, height, random());
    const Art art = BitmapArt(source);
    if (round % 3 == 0) source.TurnTo(PixelOrder::kLibrary);
    // The parity of the round picks code and rounding together. Even rounds use kAnd and drop an
    // odd last column: width 5 gives 2. Odd rounds use kOr and keep it: width 5 gives 3, the third
    // column being pixel 4 or white.
    const bool all = round % 2 == 0;
    const RasterOpCode code = all ? RasterOpCode::kAnd : RasterOpCode::kOr;

    // Sizes rounded down and rounded up both occur.
    Bitmap narrow((width + round % 2) / 2, height), low(width, (height + round % 2) / 2);
    Bitmap wide(2 * width, height), high(width, 2 * height);
    ASSERT_EQ(BitmapReduce(source, narrow, code), 0);
    ASSERT_EQ(BitmapHalveHeight(source, low, code), 0);
    ASSERT_EQ(BitmapDoubleWidth(source, wide), 0);
    ASSERT_EQ(BitmapDoubleHeight(source, high), 0);

    // A failed ASSERT_EQ leaves only this lambda, so the remaining pictures of the round are still
    // compared.
    const auto expect = [&](const Bitmap& bitmap, auto pixel) {
      Art expected(size_t(bitmap.height()), std::string(size_t(bitmap.width()), '.'));
      for (int y = 0; y < bitmap.height(); ++y) {
        for (int x = 0; x < bitmap.width(); ++x) {
          if (pixel(x, y)) expected[size_t(y)][size_t(x)] = '#';
        }
      }
      ASSERT_EQ(BitmapArt(bitmap), expected);
    };
    const auto pair = [&](bool a, bool b) { return all ? a && b : a || b; };
    expect(narrow, [&](int x, int y) { return pair(Ink(art, 2 * x, y), Ink(art, 2 * x + 1, y)); });
    expect(low, [&](int x, int y) { return pair(Ink(art, x, 2 * y), Ink(art, x, 2 * y + 1)); });
    expect(wide, [&](int x, int y) { return Ink(art, x / 2, y); });
    expect(high, [&](int x, int y) { return Ink(art, x, y / 2); });
  }
}

TEST(BitmapScale, RefusesOtherCodesAndSizes) {
  const Bitmap source(64, 4);
  Bitmap other(32, 5), fits(32, 4);
  EXPECT_EQ(BitmapReduce(source, fits, RasterOpCode::kXor), -8);
  EXPECT_EQ(BitmapReduce(source, other, RasterOpCode::kOr), -3);
  EXPECT_EQ(BitmapDoubleWidth(source, other), -3);
  // In these two calls the widths are what must agree: 64 pixels against 32, two words against
  // one.
  EXPECT_EQ(BitmapHalveHeight(source, other, RasterOpCode::kOr), -3);
  EXPECT_EQ(BitmapDoubleHeight(source, other), -3);
}

// A block of 2 x 2 pixels, then blocks of those, and back up again.
TEST(BitmapScale, ScalesByThresholdsAndExpands) {
  struct Case {
    int factor;
    int (*reduce)(const Bitmap&, Bitmap&);
    int (*expand)(const Bitmap&, Bitmap&);
  };
  const Case cases[] = {
      {2, [](const Bitmap& s, Bitmap& d) { return BitmapScale(s, d, 3); }, BitmapExpand2},
      {4, [](const Bitmap& s, Bitmap& d) { return BitmapScaleXY(s, d, 1, 4); }, BitmapExpand4},
      {8, [](const Bitmap& s, Bitmap& d) { return BitmapScaleXYThreshold(s, d, 1, 1, 1); },
       BitmapExpand8},
      {16, [](const Bitmap& s, Bitmap& d) { return BitmapScaleXYThreshold2(s, d, 1, 1, 1, 2); },
       BitmapExpand16},
  };
  // Must repeat the thresholds passed in the lambdas above, first halving first. The zeros that
  // fill the shorter rows are not reached: factor 4, for example, stops after two steps.
  const int thresholds[][4] = {{3}, {1, 4}, {1, 1, 1}, {1, 1, 1, 2}};
  for (size_t i = 0; i < 4; ++i) {
    const auto& [factor, reduce, expand] = cases[i];
    // The extra column has no place in the result: at factor 4 the width runs 149, 74, 37.
    const Bitmap source = RandomBitmap(factor * 37 + 1, factor * 5, 7, factor > 4 ? 2 : 40);
    Bitmap reduced(37, 5), expanded(factor * 37, factor * 5);
    ASSERT_EQ(reduce(source, reduced), 0);
    Art art = BitmapArt(source);
    for (int step = 0; 2 << step <= factor; ++step) {
      Art half(art.size() / 2, std::string(art[0].size() / 2, '.'));
      for (int y = 0; y < int(half.size()); ++y) {
        for (int x = 0; x < int(half[0].size()); ++x) {
          const int ink = Ink(art, 2 * x, 2 * y) + Ink(art, 2 * x + 1, 2 * y) +
                          Ink(art, 2 * x, 2 * y + 1) + Ink(art, 2 * x + 1, 2 * y + 1);
          if (ink >= thresholds[i][step]) half[size_t(y)][size_t(x)] = '#';
        }
      }
      art = half;
    }
    EXPECT_EQ(BitmapArt(reduced), art) << factor;
    ASSERT_EQ(expand(reduced, expanded), 0);
    EXPECT_EQ(BitmapCountPixels(expanded), factor * factor * BitmapCountPixels(reduced));
    Bitmap again(37, 5);
    // Each 2 x 2 block of an expanded bitmap is all black or all white, so thresholds from 1 to 4
    // give the same answer and the round trip has to be exact.
    reduce(expanded, again);
    EXPECT_TRUE(BitmapEqual(again, reduced)) << factor;
    EXPECT_EQ(expanded.order(), PixelOrder::kEngine);
  }
  // The sizes suit each other, 0 to 0 and 5 to 10, so the refusal comes from the missing pixels.
  Bitmap none(0, 5), other(0, 10);
  EXPECT_EQ(BitmapExpand2(none, other), -8);
}

TEST(BitmapScale, CombinesWithAReducedMask) {
  std::mt19937 random(2);
  for (int round = 0; round < 400; ++round) {
    const int x_shift = round % 4, y_shift = round / 4 % 3;
    Bitmap full = RandomBitmap(1 + int(random() % 300), 1 + int(random() % 14), random());
    const Bitmap reduced = RandomBitmap(1 + int(random() % 40), 1 + int(random() % 6), random(),
                                        round % 3 == 0 ? 3 : 50);
    const RasterOpCode code =
        std::vector{RasterOpCode::kXor, RasterOpCode::kAndNot, RasterOpCode::kAnd}[random() % 3];
    const Art mask = BitmapArt(reduced);
    Art expected = BitmapArt(full);
    // Stops where the mask ends: with x_shift 3, a mask 5 pixels wide reaches columns 0 to 39.
    // Pixels beyond must survive even kAnd, which would clear them if the mask were read as white
    // there.
    for (int y = 0; y < full.height() && y >> y_shift < reduced.height(); ++y) {
      for (int x = 0; x < full.width() && x >> x_shift < reduced.width(); ++x) {
        char& pixel = expected[size_t(y)][size_t(x)];
        const bool d = pixel == '#', s = Ink(mask, x >> x_shift, y >> y_shift);
        pixel = (code == RasterOpCode::kXor   ? d != s
                 : code == RasterOpCode::kAnd ? d && s
                                              : d && !s)
                    ? '#'
                    : '.';
      }
    }
    if (round % 5 == 0) full.TurnTo(PixelOrder::kLibrary);
    BitmapCombineScaled(full, reduced, x_shift, y_shift, code);
    ASSERT_EQ(BitmapArt(full), expected) << x_shift << ' ' << y_shift;
    // Nothing went beside the image.
    size_t ink = 0;
    for (const std::string& line : expected) ink += size_t(std::ranges::count(line, '#'));
    ASSERT_EQ(BitmapCountPixels(full), int64_t(ink));
  }
}

}  // namespace
}  // namespace dorvane
