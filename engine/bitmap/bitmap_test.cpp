/*
 * Checks the bitmap itself: which layouts can exist, how pixels are addressed in both orders, and
 * how moving, cropping, copying and combining treat image and margins. Expected pictures come from
 * pixel loops or are written out, and are compared through BitmapArt, which shows the image
 * without its margins. Two coordinate systems occur: BitmapGetPixel counts from the corner of the
 * image, while BitmapSetPixelRaw and BitmapCrop count from the corner of the buffer, margins
 * included.
 */
#include "engine/bitmap/bitmap.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

TEST(Bitmap, LayoutsThatExistAndLayoutsThatDoNot) {
  struct Case {
    int width, height;
    BitmapMargins margins;
    int stride;  // 0: there is no such bitmap
  };
  // A row holds both side margins and the image in whole words, rounded up to 8 bytes: 130 + 64 =
  // 194 pixels take 7 words, 28 bytes, and become 32. A side margin of 16 pixels is refused, and
  // so is a size that leaves no buffer at all; 0 x 0 still exists through its margins.
  const Case cases[] = {
      {100, 10, {0, 0, 32, 32}, 24},   {130, 10, {0, 0, 32, 32}, 32},
      {1, 1, kLibraryMargins, 16},     {31'999, 1, kLibraryMargins, 4008},
      {0, 0, kLibraryMargins, 8},      {100, 10, {0, 0, 16, 32}, 0},
      {0, 10, kNoMargins, 0},          {10, 0, kNoMargins, 0},
      {65'500, 1, kLibraryMargins, 0},  // 16 bits would leave a tiny buffer for a wide image
      {1, 65'500, kLibraryMargins, 0}, {-1, 10, kLibraryMargins, 0},
  };
  for (const Case& c : cases) {
    const Bitmap bitmap(c.width, c.height, c.margins);
    EXPECT_EQ(bitmap.stride(), c.stride) << c.width << " x " << c.height;
    EXPECT_EQ(static_cast<bool>(bitmap), c.stride != 0);
    EXPECT_TRUE(BitmapIsEmpty(bitmap));
  }
  uint32_t buffer[7 * 3] = {};
  // Wrapping takes the 28 bytes as they are, without rounding up to 8, so three rows fill the 21
  // words of the buffer.
  EXPECT_EQ(BitmapWrap(130, 3, {0, 0, 32, 32}, buffer).stride(), 28);
  EXPECT_FALSE(BitmapWrap(130, 3, {0, 0, 32, 32}, nullptr));
}

TEST(Bitmap, MovesItsPixelsAndLeavesAnEmptyOne) {
  Bitmap first = BitmapFromArt({"#.#"});
  Bitmap second = std::move(first);
  EXPECT_FALSE(first);
  EXPECT_EQ(first.height(), 0);
  EXPECT_EQ(BitmapArt(second), Art{"#.#"});
  const Bitmap copy = BitmapClone(second);
  BitmapClear(second);
  EXPECT_EQ(BitmapArt(copy), Art{"#.#"});
  EXPECT_EQ(copy.layout(), second.layout());
}

TEST(Bitmap, PixelOrderTurnsOnceAndBack) {
  Bitmap bitmap = RandomBitmap(77, 5, 1);
  const Art art = BitmapArt(bitmap);
  {
    PixelOrderScope outer(bitmap, PixelOrder::kLibrary);
    // The inner scope finds the order already set and must leave it so when it ends first; only
    // the outer one turns back.
    PixelOrderScope inner(bitmap, PixelOrder::kLibrary);
    const uint32_t word = bitmap.Words(2)[1];
    // In library order the leftmost pixel is the highest bit. Word 1 of the image row holds pixels
    // 32 to 63.
    for (int x = 0; x < 32; ++x) EXPECT_EQ(word >> (31 - x) & 1, art[2][32 + size_t(x)] == '#');
  }
  EXPECT_EQ(bitmap.order(), PixelOrder::kEngine);
  EXPECT_EQ(BitmapArt(bitmap), art);
  // The result tells whether anything was turned, so the second call gives false.
  EXPECT_TRUE(BitmapToIpOrder(bitmap));
  EXPECT_FALSE(BitmapToIpOrder(bitmap));
  EXPECT_EQ(BitmapArt(bitmap), art);
  EXPECT_TRUE(BitmapToNativeOrder(bitmap));
}

TEST(Bitmap, CropKeepsMarginsInWholeSteps) {
  struct Case {
    // `first` and `count` are buffer rows, of which there are 32 + 10 + 32 = 74. A top margin cut
    // to 16 rows becomes image: 16 + 10 = 26.
    int first, count, top, height, bottom;
  };
  const Case cases[] = {
      {0, 74, 32, 10, 32},  // everything
      {16, 58, 0, 26, 32},  // 16 rows of margin are too few to stay one
      {0, 42, 32, 10, 0},  {32, 10, 0, 10, 0},
      {0, 8, 0, 8, 0},     {70, 5, 0, 0, 0},  // leaves the buffer
      {5, 0, 0, 0, 0},
  };
  Bitmap bitmap = RandomBitmap(40, 10, 2);
  for (const Case& c : cases) {
    const Bitmap band = BitmapCrop(bitmap, c.first, c.count);
    EXPECT_EQ(band.margins().top, c.top) << c.first;
    EXPECT_EQ(band.margins().bottom, c.bottom) << c.first;
    EXPECT_EQ(band.height(), c.height) << c.first;
  }
  EXPECT_EQ(BitmapArt(BitmapCrop(bitmap, 32, 10)), BitmapArt(bitmap));
}

TEST(Bitmap, NarrowedViewShowsTheSameImage) {
  Bitmap bitmap(40, 3, {32, 40, 64, 32});
  Bitmap view = BitmapNarrowMargins(bitmap);
  // The view shares the buffer but starts 32 rows down and 32 pixels in, so its raw row 1 is image
  // row 1 and a left margin of 32 remains.
  BitmapSetPixelRaw(view, 32 + 7, 1, true);
  EXPECT_EQ(view.margins(), (BitmapMargins{0, 8, 32, 0}));
  EXPECT_TRUE(BitmapGetPixel(view, 7, 1));
  EXPECT_TRUE(BitmapGetPixel(bitmap, 7, 1));
}

TEST(Bitmap, CopiesFromPlainRowsAndAreas) {
  const Bitmap source = RandomBitmap(70, 6, 3);
  const Art art = BitmapArt(source);
  EXPECT_EQ(BitmapArt(BitmapFromRows(70, 6, kNoMargins, source.Row(0), source.stride())), art);

  const Bitmap area = BitmapCopyArea(source, 13, 2, 20, 3);  // bytes 1 to 4
  ASSERT_EQ(area.width(), 32);
  for (size_t y = 0; y < 3; ++y) EXPECT_EQ(BitmapArt(area)[y], art[y + 2].substr(8, 32));
}

TEST(Bitmap, MarginsAreEverythingOutsideTheImage) {
  for (const PixelOrder order : {PixelOrder::kEngine, PixelOrder::kLibrary}) {
    for (const int width : {1, 32, 45, 64}) {
      Bitmap bitmap(width, 2, {1, 2, 32, 64});
      BitmapSetAll(bitmap);
      bitmap.TurnTo(order);
      BitmapFillMargins(bitmap, false);
      bitmap.TurnTo(PixelOrder::kEngine);
      int ink = 0;
      for (const uint32_t word : bitmap.Buffer()) ink += std::popcount(word);
      // The whole buffer was black before, so this count also proves that no bit stays set in the
      // margins.
      EXPECT_EQ(ink, 2 * width);
      EXPECT_EQ(BitmapArt(bitmap), Art(2, std::string(size_t(width), '#')));
    }
  }
  Bitmap bitmap(45, 2, {0, 1, 32, 32});
  BitmapFillMargins(bitmap, true);
  // BitmapIsEmpty looks at the margins too, while the picture stays white.
  EXPECT_FALSE(BitmapIsEmpty(bitmap));
  EXPECT_EQ(BitmapArt(bitmap), Art(2, std::string(45, '.')));
}

TEST(Bitmap, ClipRectMovesTheCornerThenCutsTheSize) {
  const Bitmap bitmap(100, 50);
  int x = -5, y = 60, width = 200, height = 4;
  // The corner moves without shortening the rectangle: width 200 is then cut to the 100 that fit
  // from x = 0, and height 4 to the 1 that fits from y = 49.
  BitmapClipRect(x, y, width, height, bitmap);
  EXPECT_EQ((std::vector{x, y, width, height}), (std::vector{0, 49, 100, 1}));
}

// Against pixel by pixel, from and to both orders, with rectangles that leave either image.
TEST(Bitmap, BlitCombinesTheCommonPart) {
  std::mt19937 random(4);
  const auto between = [&](int low, int high) {
    return low + static_cast<int>(random() % static_cast<unsigned>(high - low + 1));
  };
  for (int round = 0; round < 1500; ++round) {
    const Bitmap source = RandomBitmap(between(1, 150), between(1, 12), random());
    Bitmap destination = RandomBitmap(between(1, 150), between(1, 12), random());
    const int x = between(0, 160), y = between(0, 13), dx = between(0, 160), dy = between(0, 13);
    const int width = between(0, 170), height = between(0, 14);
    const int op = std::vector{kIpBlitCopy, kIpBlitOr, kIpBlitAnd, kIpBlitClearWhereSource,
                               kIpBlitXor}[random() % 5];
    const Art art = BitmapArt(source);
    Art expected = BitmapArt(destination);
    bool touched = false;
    for (int j = 0; j < height; ++j) {
      for (int i = 0; i < width; ++i) {
        if (x + i >= source.width() || y + j >= source.height()) continue;
        if (dx + i >= destination.width() || dy + j >= destination.height()) continue;
        touched = true;
        char& pixel = expected[size_t(dy + j)][size_t(dx + i)];
        const int from = art[size_t(y + j)][size_t(x + i)] == '#';
        // The operation code works as a truth table in bits 1 to 4, picked by source and
        // destination: a black source over a white pixel reads bit 3.
        pixel = op >> (1 + 2 * from + (pixel == '#')) & 1 ? '#' : '.';
      }
    }
    if (round % 3 == 1) source.TurnTo(PixelOrder::kLibrary);
    if (round % 5 == 1) destination.TurnTo(PixelOrder::kLibrary);
    const PixelOrder order = destination.order();
    ASSERT_EQ(BitmapBlit(source, x, y, width, height, destination, dx, dy, op), touched ? 0 : -1);
    ASSERT_EQ(destination.order(), order);
    ASSERT_EQ(BitmapArt(destination), expected) << x << ' ' << dx << ' ' << width << " op " << op;
    ASSERT_EQ(BitmapArt(source), art);
  }
}

TEST(Bitmap, BlitWithinOneBitmapAndFromItsMargins) {
  Bitmap bitmap = BitmapFromArt({"##.#......", ".........."});
  EXPECT_EQ(BitmapCopyRect(bitmap, 0, 0, 4, 1, bitmap, 5, 0), 0);  // both in one word
  EXPECT_EQ(BitmapArt(bitmap)[0], "##.#.##.#.");
  // The two columns left of the image come from the margin and count as white pixels, so the ink
  // lands at column 2.
  EXPECT_EQ(BitmapCopyRect(bitmap, -2, 0, 5, 1, bitmap, 0, 1), 0);
  EXPECT_EQ(BitmapArt(bitmap)[1], "..##......");
  // Far outside the buffer: cut off, not read.
  EXPECT_EQ(BitmapCopyRect(bitmap, -1000, -1000, 10, 10, bitmap, 0, 0), -1);
  EXPECT_EQ(BitmapCopyRect(Bitmap(), 0, 0, 4, 4, bitmap, 0, 0), -1);
}

TEST(Bitmap, TilesGoIntoALargerImageAndBack) {
  const Bitmap small = RandomBitmap(45, 7, 5);
  Bitmap large(45 + 64, 7 + 64), back(45, 7);
  // Tile positions count in steps of 32 pixels: tile (1, 1) starts at (32, 32), so row 3 of the
  // small image is row 35 here.
  BitmapPasteTile(small, large, 1, 1);
  EXPECT_EQ(BitmapArt(large)[32 + 3],
            std::string(32, '.') + BitmapArt(small)[3] + std::string(32, '.'));
  BitmapCopyTile(large, back, 1, 1);
  EXPECT_EQ(BitmapArt(back), BitmapArt(small));
}

TEST(Bitmap, LongestSides) {
  for (const auto& [width, height] : {std::pair{31'999, 2}, std::pair{2, 31'999}}) {
    Bitmap source(width, height), destination(width, height);
    // The last pixel of the longest side is where a size or coordinate cut short would show.
    BitmapSetPixelRaw(source, 32 + width - 1, 32 + height - 1, true);
    BitmapCopyRect(source, 0, 0, width, height, destination, 0, 0);
    EXPECT_TRUE(BitmapGetPixel(destination, width - 1, height - 1));
  }
}

}  // namespace
}  // namespace dorvane
