/*
 * Compares the list operations with slower ones that are plain to see: a closing tested pixel by
 * pixel, groups grown box by box, and overlap tested for every pair. The boxes are random but come
 * from fixed seeds, and lie on a small square so that many of them meet. Hand-made cases add the
 * hull at page size and the crossing of a band.
 */
#include "engine/bitmap/rect_list_analysis.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/page_image.h"

namespace dorvane {
namespace {

using testkit::PageImage;

constexpr int kSide = 24;

RectList RandomBoxes(std::mt19937& random, unsigned count, unsigned largest) {
  RectList boxes(count);
  for (Rect& box : boxes) {
    const int left = static_cast<int>(random() % kSide), top = static_cast<int>(random() % kSide);
    // Edges are inclusive, so a side has 1 to `largest` pixels before the cut to the image, and no
    // box is empty.
    box = {left, top, std::min<int>(kSide - 1, left + static_cast<int>(random() % largest)),
           std::min<int>(kSide - 1, top + static_cast<int>(random() % largest))};
  }
  return boxes;
}

// Overlapping boxes paint a pixel once, so the image alone can't tell whether boxes share any.
PageImage Painted(std::span<const Rect> boxes) {
  PageImage image(kSide, kSide);
  for (const Rect& box : boxes) image.Fill(box);
  return image;
}

// A pixel belongs to the closing when no box of the element's size that covers it misses the area.
bool InClosing(std::span<const Rect> boxes, int x, int y, int dx, int dy) {
  // These are the corners of all windows that cover (x, y): with dy 1, tops y - 2 to y for a
  // window three rows high.
  for (int top = y - 2 * dy; top <= y; ++top) {
    for (int left = x - 2 * dx; left <= x; ++left) {
      if (!RectListOverlapsRect(boxes, {left, top, left + 2 * dx, top + 2 * dy})) return false;
    }
  }
  return true;
}

TEST(RectListAnalysis, ClosingFillsTheGapsThatNoElementFitsInto) {
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    const RectList boxes = RandomBoxes(random, 1 + random() % 5, 8);
    const int dx = static_cast<int>(random() % 4), dy = static_cast<int>(random() % 4);
    PageImage expected(kSide, kSide);
    const Rect bounds = RectListBounds(boxes);
    for (int y = bounds.top; y <= bounds.bottom; ++y) {
      for (int x = bounds.left; x <= bounds.right; ++x) {
        expected.Set(x, y, InClosing(boxes, x, y, dx, dy));
      }
    }
    const RectList closed = RectListClose(boxes, dx, dy);
    ASSERT_EQ(Painted(closed), expected);
    // The area counts shared pixels twice, so equality also shows that the closing's boxes don't
    // overlap.
    ASSERT_EQ(RectListArea(closed), expected.InkCount());
  }
}

TEST(RectListAnalysis, ClosingByAPageGivesTheHullAtAnyPageSize) {
  for (const int32_t side : {100, kMaxPageSide}) {
    const int32_t end = side - 1;
    const Rect top_left = {0, 0, 9, 9}, bottom_right = {end - 9, end - 9, end, end};
    const Rect bottom_left = {0, end - 9, 9, end};
    RectList apart = RectListClose(RectList{top_left, bottom_right}, side, side);
    RectListSort(apart);
    // A pixel between the two has nothing of the area to its upper right or lower left, so the
    // hull adds none.
    EXPECT_EQ(apart, (RectList{top_left, bottom_right}));

    const RectList corner =
        RectListClose(RectList{top_left, bottom_left, bottom_right}, side, side);
    // An L: the left column over the full height and the rest of the bottom rows. For side 100
    // that is 1000 + 900 pixels.
    EXPECT_EQ(RectListArea(corner), 10 * side + 10 * (side - 10));
    EXPECT_TRUE(RectListContainsPoint(corner, 5, side / 2));
    EXPECT_TRUE(RectListContainsPoint(corner, side / 2, end));
  }
  EXPECT_TRUE(RectListClose({}, 5, 5).empty());
}

TEST(RectListAnalysis, SplitsIntoGroupsThatDoNotTouch) {
  std::mt19937 random(2);
  int connected = 0;
  for (int i = 0; i < 2000; ++i) {
    RectList boxes = RandomBoxes(random, 2 + random() % 8, 9);
    // Starts with a stale group, so that the check for an empty result shows it was cleared.
    EngineVector<RectList> groups = {{}};
    const bool split = RectListSplitConnected(boxes, &groups);
    ASSERT_EQ(RectListSplitConnected(boxes), split);
    if (!split) {
      ASSERT_TRUE(groups.empty());
      // Taken as one group, the boxes must then pass the same check of being connected.
      groups = {boxes};
      ++connected;
    }
    size_t count = 0;
    for (size_t g = 0; g < groups.size(); ++g) {
      count += groups[g].size();
      RectList rest = groups[g];
      ASSERT_FALSE(split && groups.size() < 2);
      // Connected: growing from the first box reaches all of them.
      RectList reached = {rest.front()};
      rest.erase(rest.begin());
      for (size_t r = 0; r < reached.size(); ++r) {
        // A copy, since push_back may move the storage of `reached`.
        const Rect from = reached[r];
        for (const Rect& box : rest) {
          if (RectsTouch(from, box)) reached.push_back(box);
        }
        std::erase_if(rest, [&from](const Rect& box) { return RectsTouch(from, box); });
      }
      ASSERT_TRUE(rest.empty());
      for (size_t other = 0; other < g; ++other) {
        // Grown by one pixel, a group would overlap any other that it touches.
        ASSERT_FALSE(RectListsOverlapAny(RectListGrow(groups[g], 1, 1), groups[other]));
      }
    }
    // No box is lost or put into two groups.
    ASSERT_EQ(count, boxes.size());
  }
  // Both answers must turn up often, or the loop would prove little.
  EXPECT_GT(connected, 50);
  EXPECT_LT(connected, 1900);
}

TEST(RectListAnalysis, TouchAndOverlapOfListsAgreeWithTestingEveryPair) {
  std::mt19937 random(3);
  for (int i = 0; i < 3000; ++i) {
    RectList a = RandomBoxes(random, random() % 5, 7), b = RandomBoxes(random, random() % 5, 7);
    const bool overlap = RectListsOverlapAny(a, b);
    ASSERT_EQ(RectListsOverlapAny(b, a), overlap);
    // Any overlap takes at least one pixel from a box of `a`, which makes the area smaller.
    ASSERT_EQ(overlap, !(RectListArea(RectListDifference(a, b)) == RectListArea(a)));
    // These may reorder both lists, unlike the calls above.
    ASSERT_EQ(RectListsOverlap(a, b), overlap);
    ASSERT_EQ(RectListsTouch(a, b), RectListsOverlapAny(RectListGrow(a, 1, 1), b));
  }
}

TEST(RectListAnalysis, FindsWhereBoxesCrossABand) {
  const RectList boxes = {{0, 0, 5, 20}, {8, 11, 30, 14}, {0, 30, 40, 40}};
  const Rect band = {3, 10, 20, 12};
  // The first box gives columns 3-5 and rows 10-12, the second 8-20 and 11-12; the third starts at
  // row 30, below the band.
  EXPECT_EQ(RectListBandIntervals(boxes, band, BandAxis::kColumns),
            (EngineVector<ShapeRun>{{3, 5}, {8, 20}}));
  EXPECT_EQ(RectListBandIntervals(boxes, band, BandAxis::kRows),
            (EngineVector<ShapeRun>{{10, 12}, {11, 12}}));
}

}  // namespace
}  // namespace dorvane
