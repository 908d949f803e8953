/*
 * Tests filters that treat ink as runs: removal of short runs along rows or columns, the run walk,
 * and the selection of components by a reference image. The removal is compared with a slow count
 * for each pixel of random bitmaps, the others with small drawings. Use of one bitmap as both
 * source and destination is covered, and so is a heap that refuses memory.
 */
#include "engine/bitmap/run_filter.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/bitmap/morphology.h"
#include "testkit/bitmap_art.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

TEST(RunFilter, KeepsRunsLongerThanN) {
  std::mt19937 random(1);
  for (int round = 0; round < 400; ++round) {
    // Remainders 0 and 1 of 8 get the long runs, one vertical and one horizontal, so both
    // directions see both ranges of n.
    const bool vertical = round % 2 == 0, long_runs = round % 8 < 2;
    const int along = 1 + int(random() % 120), across = 1 + int(random() % 12);
    const int width = vertical ? across : along, height = vertical ? along : across;
    const int n = int(random() % (long_runs ? 60 : 6));
    Bitmap source = RandomBitmap(width, height, random(), long_runs ? 97 : 60);
    const Art art = BitmapArt(source);
    // Answers false outside the bitmap, which ends the counts below at the edges.
    const auto ink = [&](int x, int y) {
      return x >= 0 && x < width && y >= 0 && y < height && art[size_t(y)][size_t(x)] == '#';
    };
    Art expected = art;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // Length of the run through this pixel: forward from the pixel itself, then backward from
        // its neighbour. A blank pixel stays at 0 and must not count the ink before it. The count
        // reads `art` and not `expected`, where earlier pixels of the same run may already be
        // gone.
        int length = 0;
        const int dx = vertical ? 0 : 1, dy = vertical ? 1 : 0;
        for (int i = 0; ink(x + i * dx, y + i * dy); ++i) ++length;
        for (int i = -1; length > 0 && ink(x + i * dx, y + i * dy); --i) ++length;
        if (length <= n) expected[size_t(y)][size_t(x)] = '.';
      }
    }
    const auto filter = vertical ? BitmapRunFilterV : BitmapRunFilterH;
    // Starts with random ink, so the comparison also shows that the filter replaces what the
    // destination held.
    Bitmap filtered = RandomBitmap(width, height, random());
    filter(source, n, filtered);
    ASSERT_EQ(BitmapArt(filtered), expected);
    ASSERT_EQ(BitmapArt(source), art);
    filter(source, n, source);
    ASSERT_EQ(BitmapArt(source), expected);
  }
}

TEST(RunFilter, WithoutMemoryTheSourceStaysAsItWas) {
  const Bitmap source = RandomBitmap(300, 200, 1);
  const Art art = BitmapArt(source);
  Bitmap filtered(300, 200);
  const int refusals = testkit::RefuseEachRequest([&] {
    // Checked at the start of each try: one that broke off for lack of memory must have put the
    // source's order back.
    EXPECT_EQ(source.order(), PixelOrder::kEngine);
    BitmapRunFilterV(source, 2, filtered);
  });
  // Without a refusal the test would have shown nothing.
  EXPECT_GT(refusals, 0);
  EXPECT_EQ(BitmapArt(source), art);
}

TEST(RunFilter, RunWalkAddsChangedRuns) {
  Bitmap bitmap = BitmapFromArt({"##..#..#####", "...........#"});
  const auto grow = [&](IpRun& run) {
    if (run.Length() == 1) return false;
    // The run from 0 to 1 grows to 4; the one from 7 to 11 would reach 14 and is held at the last
    // column.
    run.last = std::min(run.last + 3, bitmap.width() - 1);
    return true;
  };
  Bitmap grown = BitmapFromArt({"............", "#..........."});
  grown.TurnTo(PixelOrder::kLibrary);  // what it holds stays, in its order
  BitmapRunWalk(bitmap, grown, grow);
  EXPECT_EQ(BitmapArt(grown), (Art{"#####..#####", "#..........."}));
  BitmapRunWalk(bitmap, bitmap, grow);
  // The walk drops the single pixel in the second row, yet it stays, since ink is added and not
  // cleared.
  EXPECT_EQ(BitmapArt(bitmap), (Art{"#####..#####", "...........#"}));
}

TEST(RunFilter, SelectsComponentsByTheRunsTheyCover) {
  const Bitmap blocks = BitmapFromArt({"##..##..####", "##..##..####", "........####"});
  // At twice the resolution: solid, striped, solid.
  const Bitmap reference = BitmapFromArt({
      "####....#.#.....########",
      "####....#.#.....########",
      "####....#.#.....########",
      "####....#.#.....########",
      "................########",
      "................########",
  });
  // Under this cap the blocks have mean runs of 4, 1 and 6 pixels, or 400, 100 and 600 hundredths.
  // The limits below lie just above these values, so that one block more falls out each time.
  const LongRunSelection loose{
      .least_mean_run = 100, .longest_run = 6, .least_height = 1, .greatest_width = 99};
  LongRunSelection selection = loose;
  EXPECT_EQ(BitmapArt(BitmapSelectLongRunComponents(blocks, reference, selection)),
            BitmapArt(blocks));
  selection.least_mean_run = 101;  // the stripes are single pixels
  EXPECT_EQ(BitmapArt(BitmapSelectLongRunComponents(blocks, reference, selection)),
            (Art{"##......####", "##......####", "........####"}));
  selection.least_mean_run = 401;  // runs of 8 count as 6
  EXPECT_EQ(BitmapArt(BitmapSelectLongRunComponents(blocks, reference, selection)),
            (Art{"........####", "........####", "........####"}));
  selection.least_mean_run = 601;
  EXPECT_TRUE(BitmapIsEmpty(BitmapSelectLongRunComponents(blocks, reference, selection)));
  selection = loose;
  selection.greatest_width = 3;
  EXPECT_EQ(BitmapArt(BitmapSelectLongRunComponents(blocks, reference, selection)),
            (Art{"##..##......", "##..##......", "............"}));
  // The first two blocks are only 2 high, and the third, 3 high, is still too wide.
  selection.least_height = 3;
  EXPECT_TRUE(BitmapIsEmpty(BitmapSelectLongRunComponents(blocks, reference, selection)));
  EXPECT_FALSE(BitmapSelectLongRunComponents(blocks, blocks, loose));
}

}  // namespace
}  // namespace dorvane
