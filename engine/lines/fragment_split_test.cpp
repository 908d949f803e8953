/*
 * Tests cutting and measuring on small drawn fragments, where the pieces and lengths can be
 * counted by hand, and on random bitmaps, where a plain search over the ink gives the expected
 * distance. The last test also uses the run lengths to compare a fragment's strokes with those of
 * a line.
 */
#include "engine/lines/fragment_split.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "engine/fragments/fragment_shape.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_record.h"
#include "testkit/bitmap_art.h"
#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

using testkit::Art;

SmartFragmentPointer FromArt(const Art& art) {
  const FragmentVector fragments = BitmapExtractFragments(testkit::BitmapFromArt(art));
  EXPECT_EQ(fragments.size(), 1u);
  return fragments[0];
}

TEST(FragmentSplitRows, CutsBelowTheRow) {
  const Art ring = {"####", "#..#", "#..#", "####"};
  const Art stroke = {"##", "##", "##", "##"};
  const Art fork = {"####", "#..#", "#..#", "#..#"};
  const Art stairs = {"##..", "..##", "..##", "..##"};
  struct Case {
    const Art& art;
    int32_t row;
    size_t upper, lower;
  };
  // The cut row itself belongs to the upper part. Cutting the fork at 0 leaves its bar above and
  // two separate legs below. The upper part of the stairs stays one piece because its two runs
  // touch at a corner, which is enough under the default connectivity. Rows 3, 99 and -1 leave one
  // side of the ring without ink.
  const Case kCases[] = {{ring, 1, 1, 1},   {ring, 2, 1, 1}, {stroke, 2, 1, 1}, {fork, 0, 1, 2},
                         {stairs, 1, 1, 1}, {ring, 3, 1, 0}, {ring, 99, 1, 0},  {ring, -1, 0, 1}};
  for (const Case& test : kCases) {
    const SmartFragmentPointer fragment = FromArt(test.art);
    fragment->row_offset = 7;
    FragmentList upper, lower;
    FragmentSplitRows(*fragment, upper, lower, test.row);
    EXPECT_EQ(upper.size(), test.upper) << test.row;
    EXPECT_EQ(lower.size(), test.lower) << test.row;
    // No pixel may be lost or doubled by the cut.
    EXPECT_EQ(TotalPixels(upper) + TotalPixels(lower), fragment->pixel_count);
    for (const SmartFragmentPointer& piece : upper) EXPECT_LE(piece->box.bottom, test.row);
    for (const SmartFragmentPointer& piece : lower) {
      EXPECT_GT(piece->box.top, test.row);
      EXPECT_EQ(piece->row_offset, 7);
    }
  }
}

TEST(FragmentSplitRows, LeavesAnOwnerThatLasts) {
  const Bitmap image = testkit::BitmapFromArt({"####", "#..#", "####"});
  const SpanAllocator allocator{.image = image, .y_resolution = 300};
  const RegionQuery zone{.allocator = &allocator};
  const FragmentVector fragments = RegionQueryExtract(zone);
  FragmentList pieces;
  // One list may take both parts; the upper piece comes first. It holds rows 0 and 1 of the ring,
  // open at the bottom, so the hole of the whole must not show up in it.
  FragmentSplitRows(*fragments[0], pieces, pieces, 1);
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(pieces.front()->owner, &zone);
  EXPECT_EQ(RunShapeHoleCount(FragmentGetShape(*pieces.front())), 0);
}

TEST(FragmentExtractLongRuns, TakesTheBarOutOfTheLetters) {
  const SmartFragmentPointer word =
      FromArt({"##..##", "##..##", "######", "######", "##..##", ".#####"});
  const FragmentVector bars = FragmentExtractLongRuns(*word, {1, 4}, 5);
  ASSERT_EQ(bars.size(), 1u);
  EXPECT_EQ(bars[0]->box, (FragmentBox{0, 2, 5, 3}));
  // The last row has a run of 5 as well. The short runs of row 4 are left out, so nothing links it
  // to the bar and there are two pieces.
  EXPECT_EQ(FragmentExtractLongRuns(*word, {0, 9}, 5).size(), 2u);
  EXPECT_TRUE(FragmentExtractLongRuns(*word, {0, 9}, 7).empty());
  EXPECT_TRUE(FragmentExtractLongRuns(*word, {8, 9}, 1).empty());
}

// Every pixel of the ink tells the same.
TEST(FragmentPointDistance, IsThatToTheNearestInk) {
  std::mt19937 random(4);
  for (int round = 0; round < 40; ++round) {
    const Bitmap image = testkit::RandomBitmap(24, 16, random());
    for (const SmartFragmentPointer& fragment : BitmapExtractFragments(image)) {
      const int32_t x = static_cast<int32_t>(random() % 60) - 20;
      const int32_t y = static_cast<int32_t>(random() % 60) - 20;
      int64_t nearest = INT64_MAX;
      const RunShape& shape = fragment->shape;
      for (int32_t row = shape.box.top; row <= shape.box.bottom; ++row) {
        for (const ShapeRun& run : shape.Row(row)) {
          for (int32_t column = run.first; column <= run.last; ++column) {
            nearest =
                std::min<int64_t>(nearest, (column - x) * (column - x) + (row - y) * (row - y));
          }
        }
      }
      // With -1 no distance is good enough to stop early, and the limit is beyond reach: at most
      // 43 columns and 39 rows apart make 3370. So the answer must be exact.
      ASSERT_EQ(FragmentPointDistance(*fragment, x, y, -1, 1'000'000), nearest);
      const int64_t limit = static_cast<int64_t>(random() % 200);
      // With both bounds at the limit, just the side of it on which the answer falls is promised.
      ASSERT_EQ(FragmentPointDistance(*fragment, x, y, limit, limit) <= limit, nearest <= limit);
    }
  }
}

TEST(FragmentRunStats, MeasureStrokesAndGaps) {
  const SmartFragmentPointer solid = testkit::Solid({0, 0, 9, 19});
  EXPECT_EQ(FragmentRunStats(*solid, 10).run, 9);
  EXPECT_EQ(FragmentRunStats(*solid, 10).gap, 0);
  // The 20 rows give 20 runs, which is not more than the limit.
  EXPECT_EQ(FragmentRunStats(*solid, 20).run, 0);
  // Three strokes of 2, each 5 behind the one before it.
  Art strokes(10, "##...##...##");
  strokes.push_back("############");
  const SmartFragmentPointer letter = FromArt(strokes);
  // There are 10 * 3 + 1 = 31 runs in 11 rows, hence 20 gaps. The run lengths add up to 41, which
  // rounds to 1, and the gaps to 80, which makes 4.
  const FragmentRuns runs = FragmentRunStats(*letter, 5);
  EXPECT_EQ(runs.run, 1);
  EXPECT_EQ(runs.gap, 4);

  for (const int32_t stroke : {4, 5}) {
    LineRecord line;
    line.main.push_back(testkit::Solid({0, 0, stroke, 19}));
    // Before the line has reference rows, no stroke counts as an outlier. After that, the
    // fragment's 9 is one against a line of 4, but not against a line of 5.
    EXPECT_FALSE(FragmentStrokeOutlier(*solid, line));
    line.has_reference_rows = true;
    EXPECT_EQ(FragmentStrokeOutlier(*solid, line), stroke == 4);
  }
}

}  // namespace
}  // namespace dorvane
