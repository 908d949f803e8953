/*
 * Checks the in-place rotation against a slow model. Rotated works out each output pixel from an
 * untouched source: RowsUp gives the row step for every column, a shift per row gives the column
 * step. The model runs before Rotate in these tests, as Rotate overwrites its input, and both
 * results must then match pixel for pixel. Single dots fix the direction of the turn, and a table
 * fixes the answers to refused and trivial calls.
 */
#include "ipcore/ip_rotate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "ipcore/ip_trig.h"
#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

struct Context : IpContext {
  Context() { IpContextInit(this, {}); }
};

struct Resolution {
  int x = 300, y = 300;
};

IpStatus Rotate(PackedImage& image, int32_t angle, bool connect = false, Resolution dpi = {}) {
  Context context;
  return IpRotate(&context, {image.Row(0), image.stride}, image.width, image.height, angle,
                  image.depth, connect, dpi.x, dpi.y);
}

// How many rows further up each column is taken from than the first one.
std::vector<int> RowsUp(int width, int shear) {
  // Columns per row step in 1/4096 of a column; the error carries the fraction on. Shear 3000
  // gives 89478, or 21 columns and 3462/4096: one segment of 21, six of 22, then 21 again. Shear
  // must not be 0.
  const int length = (1 << 28) / shear;
  std::vector<int> rows;
  for (int error = 0, row = 0; std::ssize(rows) < width; ++row) {
    const bool longer = error < 0;
    rows.insert(rows.end(), static_cast<size_t>(length / 4096 + longer), row);
    error += longer ? 4096 - length % 4096 : -(length % 4096);
  }
  return rows;
}

// Every pixel by itself, from the definition.
PackedImage Rotated(const PackedImage& source, int32_t angle, bool connect, Resolution dpi) {
  const int width = source.width, height = source.height;
  int32_t sine = 0;
  IpSinQ15(nullptr, angle, &sine);
  // Twice a Q15 sine is the shear in 1/65536 of a pixel, hence the shifts by 16 below.
  const int shear = std::abs(2 * sine);
  const bool square = std::abs(dpi.x - dpi.y) <= 1;
  const int across = square ? shear : dpi.x * shear / dpi.y;
  const int down = square ? shear : dpi.y * shear / dpi.x;
  // Also keeps a zero shear away from the division in RowsUp.
  if (across <= 2 || down <= 2) return source;

  const uint32_t white = source.depth == 1 ? 0 : (1u << source.depth) - 1;
  const auto pixel = [&](int x, int y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return white;
    // A negative angle is the positive turn of the image upside down; output_row turns the result
    // back.
    return source.Get(x, angle > 0 ? y : height - 1 - y);
  };
  const auto black = [&](uint32_t value) {
    // With more than one bit, the darker half counts as black: 0 to 127 at 8 bits.
    return source.depth == 1 ? value != 0 : value >> (source.depth - 1) == 0;
  };
  const std::vector<int> rows_up = RowsUp(width, down);
  // The shear at the middle column, rounded to whole rows; taking it off there keeps the centre in
  // place.
  const int half_down = (width / 2 * down + 32768) >> 16;
  const int half_across = (height / 2 * across + 32768) >> 16;

  PackedImage result = source;
  const auto output_row = [&](int y) { return angle > 0 ? y : height - 1 - y; };
  for (int y = 0; y < height; ++y) {
    const int shift = static_cast<int>(int64_t{y} * across >> 16) - half_across;
    const auto black_twice = [&](int x, int source_y) {
      return black(pixel(x, source_y)) && black(pixel(x, source_y - 1));
    };
    // True where source pixels black in two rows, here and in a column beside, would land under a
    // white pixel of the result. It reads the finished output row above, so rows must be made in
    // ascending y, and y = 0 has none to read.
    const auto breaks_stroke = [&](int x) {
      const int from = x + shift, source_y = y + half_down - rows_up[static_cast<size_t>(x)];
      return black_twice(from, source_y) &&
             (black_twice(from - 1, source_y) || black_twice(from + 1, source_y)) &&
             !black(result.Get(x, output_row(y - 1)));
    };
    for (int x = 0; x < width;) {
      // A piece of a segment within a word moves as a whole.
      int end = x;
      bool breaks = false;
      // One breaking pixel shifts the whole piece, so all of it is looked at before any is
      // written. At 4 bits a piece ends at the latest after 8 pixels.
      do {
        breaks = breaks || (connect && y > 0 && breaks_stroke(end));
        ++end;
      } while (end < width && end * source.depth % 32 != 0 &&
               rows_up[static_cast<size_t>(end)] == rows_up[static_cast<size_t>(x)]);
      for (; x < end; ++x) {
        result.Set(x, output_row(y),
                   pixel(x + shift - breaks, y + half_down - rows_up[static_cast<size_t>(x)]));
      }
    }
  }
  return result;
}

TEST(IpRotate, AgreesWithTheDefinitionPixelByPixel) {
  struct {
    int32_t angle;
    bool connect = false;
    Resolution dpi = {};
  } const turns[] = {{0},
                     {1},
                     {30},
                     {-91},
                     {300},
                     {910},
                     {-910},
                     {200, true},
                     {-700, true},
                     {91, false, {200, 100}},
                     {-400, false, {204, 98}},
                     {400, false, {100, 300}},
                     {91, false, {300, 299}}};
  for (const int depth : {1, 2, 4, 8}) {
    for (const int width : {1, 31, 32, 33, 64, 65, 333}) {
      for (const auto& [angle, connect, dpi] : turns) {
        const int height = width % 2 == 0 ? 40 : 131;
        PackedImage image = PackedImage::Random(width, height, 5, 60, 0, depth);
        const PackedImage expected = Rotated(image, angle, connect, dpi);
        ASSERT_EQ(Rotate(image, angle, connect, dpi), kIpOk);
        ASSERT_TRUE(image.SamePixels(expected))
            << width << " pixels of " << depth << " bits, angle " << angle;
      }
    }
  }
}

TEST(IpRotate, TurnsAWholePage) {
  PackedImage page = PackedImage::Random(2480, 500, 9, 20);
  const PackedImage expected = Rotated(page, -91, false, {});
  ASSERT_EQ(Rotate(page, -91), kIpOk);
  EXPECT_TRUE(page.SamePixels(expected));
}

TEST(IpRotate, TurnsClockwiseAroundTheCentre) {
  PackedImage image(401, 401);
  for (const auto& [x, y] : {std::pair{200, 200}, {400, 200}, {200, 400}}) image.Set(x, y, 1);
  ASSERT_EQ(Rotate(image, 455), kIpOk);  // 5 degrees: 17 pixels at the rim
  EXPECT_EQ(image.Get(200, 200), 1u);
  const auto column_has_ink = [&](int x, int from, int to) {
    for (int y = from; y <= to; ++y) {
      if (image.Get(x, y)) return true;
    }
    return false;
  };
  // At radius 200, 5 degrees move a dot by 200 * sin 5 = 17.4 pixels: the right one down to about
  // row 217, the bottom one left to about column 183. The spare row or column allows for rounding.
  EXPECT_TRUE(column_has_ink(400, 216, 218) || column_has_ink(399, 216, 218));
  EXPECT_TRUE(column_has_ink(182, 398, 400) || column_has_ink(183, 398, 400));
}

TEST(IpRotate, RefusesAndLeavesTheImageAsItWas) {
  // Angle 900 is in range by itself, but a 7 to 1 resolution raises its shear from about 0.17 to
  // 1.2 pixels per pixel. Width 1000 does not fit the stride of a 100-pixel image.
  struct {
    IpStatus status;
    int32_t angle = 100;
    int depth = 1;
    Resolution dpi = {};
    int width = 100;
  } const calls[] = {{kIpBadDepth, 100, 16},
                     {kIpAngleOutOfRange, 911},
                     {kIpAngleOutOfRange, -911},
                     {kIpBadArgument, 100, 1, {300, 0}},
                     {kIpBadArgument, 900, 1, {700, 100}},
                     {kIpBadArgument, 900, 1, {100, 700}},
                     {kIpBadArgument, 100, 1, {}, 1000},
                     {kIpOk, 100, 1, {}, 0},
                     {kIpOk, 0}};
  PackedImage image = PackedImage::Random(100, 50, 1);
  const std::vector<uint32_t> before = image.words;
  const IpRows rows = {image.Row(0), image.stride};
  Context context;
  for (const auto& [status, angle, depth, dpi, width] : calls) {
    EXPECT_EQ(IpRotate(&context, rows, width, 50, angle, depth, false, dpi.x, dpi.y), status);
  }
  EXPECT_EQ(IpRotate(nullptr, rows, 100, 50, 100, 1, false, 300, 300), kIpNoMemory);
  // Progress answers 1 from its first call on, so the cancelled turn is expected to have moved
  // nothing yet.
  context.progress = [](void*) { return 1; };
  EXPECT_EQ(IpRotate(&context, rows, 100, 50, 100, 1, false, 300, 300), kIpCancelled);
  EXPECT_EQ(image.words, before);
}

}  // namespace
}  // namespace dorvane
