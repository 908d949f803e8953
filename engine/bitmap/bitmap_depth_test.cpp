/*
 * Checks run-length maps and grey pictures of small drawn pages against values worked out by hand.
 * The first test compares the two maps of one page both ways round; the second reduces one page by
 * each factor.
 */
#include "engine/bitmap/bitmap_depth.h"

#include <gtest/gtest.h>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;

TEST(BitmapDepth, RunMapsTellFlatStrokesFromSteepOnes) {
  const Bitmap page =
      BitmapFromArt({"######..#.", "........#.", "........#.", ".##.....#.", ".##......."});
  const RunLengthMap rows = BitmapRowRunLengthMap(page), columns = BitmapColumnRunLengthMap(page);
  Bitmap flat(10, 5), steep(10, 5);
  // The bar at the top has row runs of 6 and column runs of 1, and 1 < 6 makes it black. The block
  // of 2 by 2 has 2 against 2 and stays white both ways.
  RunLengthMapCompareRatio(rows, columns, 1, 1, flat);
  RunLengthMapCompareRatio(columns, rows, 1, 1, steep);
  EXPECT_EQ(BitmapArt(flat),
            (Art{"######....", "..........", "..........", "..........", ".........."}));
  EXPECT_EQ(BitmapArt(steep),
            (Art{"........#.", "........#.", "........#.", "........#.", ".........."}));
  // 4 rows against 1 column: not black any more at one to four.
  RunLengthMapCompareRatio(columns, rows, 1, 4, steep);
  EXPECT_TRUE(BitmapIsEmpty(steep));
}

TEST(BitmapDepth, ReducesToGrey) {
  Bitmap page(100, 16);
  // One black pixel in a cell of 4 gives grey 11; in cells of 16 and 64 it gives 14.
  BitSpanSet(page.Row(0), 0, 0);
  for (int y = 8; y < 16; ++y) BitSpanSet(page.Row(y), 8, 15);
  struct Case {
    int factor, stride;
    uint8_t first;  // the first two pixels
  };
  for (const Case& c : {Case{2, 64, 0xBF}, Case{4, 48, 0xEF}, Case{8, 40, 0xEF}}) {
    const GreyPicture picture = BitmapReduceToDepth(page, c.factor);
    EXPECT_EQ(picture.stride, c.stride);
    EXPECT_EQ(picture.Row(0)[0], c.first) << c.factor;
    const int x = 8 / c.factor;  // of the solid block
    // At factor 8 the block is pixel 1, the low half of byte 0; at 2 and 4 it starts at pixels 4
    // and 2, both high halves.
    EXPECT_EQ(picture.Row(8 / c.factor)[x / 2] >> (x % 2 == 0 ? 4 : 0) & 15, 0) << c.factor;
    EXPECT_EQ(picture.Row(-1)[0], 0xFF);
  }
  for (const uint32_t word : BitmapReduceToDepth(page, 3).buffer) ASSERT_EQ(word, 0xFFFF'FFFF);
}

}  // namespace
}  // namespace dorvane
