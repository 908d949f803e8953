/*
 * Checks the turns on a small uneven drawing with spelled-out results, then on random bitmaps,
 * some of them very long and thin, where turns must cancel out or agree with each other.
 */
#include "engine/bitmap/bitmap_turn.h"

#include <gtest/gtest.h>

#include "engine/bitmap/bitmap_measures.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

TEST(BitmapTurn, TurnsByQuarters) {
  Bitmap bitmap = BitmapFromArt({"##.", "#..", "...", "..#"});
  EXPECT_EQ(BitmapArt(BitmapRotate90Cw(bitmap)), (Art{"..##", "...#", "#..."}));
  EXPECT_EQ(BitmapArt(BitmapRotate90Ccw(bitmap)), (Art{"...#", "#...", "##.."}));
  // Source and destination are one bitmap here, so rows overwritten before they are read would
  // show.
  BitmapRotate180(bitmap, bitmap);
  EXPECT_EQ(BitmapArt(bitmap), (Art{"#..", "...", "..#", ".##"}));
}

TEST(BitmapTurn, QuarterTurnsUndoEachOther) {
  for (const auto& [width, height] :
       {std::pair{1, 1}, std::pair{77, 130}, std::pair{31'999, 3}, std::pair{3, 31'999}}) {
    const Bitmap bitmap = RandomBitmap(width, height, 1);
    const Bitmap turned = BitmapRotate90Cw(bitmap);
    EXPECT_EQ(turned.width(), height);
    EXPECT_TRUE(BitmapEqual(BitmapRotate90Ccw(turned), bitmap));
    // Two clockwise quarters make a half turn, which checks the two routines against each other.
    Bitmap half = BitmapRotate90Cw(turned), same(width, height);
    BitmapRotate180(bitmap, same);
    EXPECT_TRUE(BitmapEqual(half, same));
  }
}

}  // namespace
}  // namespace dorvane
