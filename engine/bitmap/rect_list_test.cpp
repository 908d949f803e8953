/*
 * Checks the geometry of boxes and the arithmetic of box lists, by tables of exact results and by
 * painting. Random lists are subtracted from one another and the outcome is painted on a small
 * page, where it must match the page on which the cuts were erased directly. That comparison does
 * not depend on how the boxes were cut up; a separate table fixes the pieces and their order.
 */
#include "engine/bitmap/rect_list.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "testkit/page_image.h"

namespace dorvane {
namespace {

using testkit::PageImage;

TEST(RectList, TellsOverlapFromTouch) {
  // Both corners belong to the box, so a neighbour starting at column 20 touches it without
  // overlap, and one starting at 21 leaves a blank column between. Meeting at a corner, as {20,
  // 20, 30, 30} does, counts as touching.
  const Rect box = {10, 10, 19, 19};
  const struct {
    Rect other;
    bool overlap, touch;
  } cases[] = {
      {{19, 19, 30, 30}, true, true},   {{20, 10, 30, 19}, false, true},
      {{20, 20, 30, 30}, false, true},  {{0, 0, 9, 9}, false, true},
      {{21, 10, 30, 19}, false, false}, {{10, 0, 19, 8}, false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(RectsOverlap(box, c.other), c.overlap) << c.other.left << ' ' << c.other.top;
    EXPECT_EQ(RectsOverlap(c.other, box), c.overlap);
    EXPECT_EQ(RectsTouch(box, c.other), c.touch) << c.other.left << ' ' << c.other.top;
    EXPECT_EQ(RectsTouch(c.other, box), c.touch);
  }
}

// Later steps depend on which pieces come out, and in which order.
TEST(RectList, CutsABoxIntoTheSamePiecesInTheSameOrder) {
  // A cut inside the box, {3, 3, 5, 5}, leaves full-width pieces above and below and short ones
  // beside it. One that reaches the top edge, {3, 0, 5, 5}, leaves full-height pieces left and
  // right, with the piece below the cut between them in the list.
  const Rect box = {0, 0, 9, 9};
  const struct {
    Rect cut;
    RectList pieces;
  } cases[] = {
      {{10, 0, 20, 9}, {box}},
      {{-1, -1, 10, 10}, {}},
      {{0, 0, 9, 5}, {{0, 6, 9, 9}}},
      {{0, 3, 9, 9}, {{0, 0, 9, 2}}},
      {{0, 3, 9, 5}, {{0, 0, 9, 2}, {0, 6, 9, 9}}},
      {{0, 0, 5, 9}, {{6, 0, 9, 9}}},
      {{0, 0, 5, 5}, {{6, 0, 9, 5}, {0, 6, 9, 9}}},
      {{0, 3, 5, 9}, {{0, 0, 9, 2}, {6, 3, 9, 9}}},
      {{0, 3, 5, 5}, {{0, 0, 9, 2}, {6, 3, 9, 5}, {0, 6, 9, 9}}},
      {{3, 0, 9, 9}, {{0, 0, 2, 9}}},
      {{3, 0, 9, 5}, {{0, 0, 2, 9}, {3, 6, 9, 9}}},
      {{3, 3, 9, 9}, {{0, 0, 9, 2}, {0, 3, 2, 9}}},
      {{3, 3, 9, 5}, {{0, 0, 9, 2}, {0, 3, 2, 5}, {0, 6, 9, 9}}},
      {{3, 0, 5, 9}, {{0, 0, 2, 9}, {6, 0, 9, 9}}},
      {{3, 0, 5, 5}, {{0, 0, 2, 9}, {3, 6, 5, 9}, {6, 0, 9, 9}}},
      {{3, 3, 5, 9}, {{0, 0, 9, 2}, {0, 3, 2, 9}, {6, 3, 9, 9}}},
      {{3, 3, 5, 5}, {{0, 0, 9, 2}, {0, 3, 2, 5}, {6, 3, 9, 5}, {0, 6, 9, 9}}},
  };
  for (const auto& c : cases) {
    RectList list = {box};
    // The answer tells whether the list was changed: true even when nothing is left of the box,
    // false when the cut lies beside it.
    EXPECT_EQ(RectListSubtractBox(list, c.cut), RectsOverlap(box, c.cut));
    EXPECT_EQ(list, c.pieces) << "cut " << c.cut.left << ' ' << c.cut.top << ' ' << c.cut.right
                              << ' ' << c.cut.bottom;
  }
}

constexpr int kSide = 40;

// Gives 0 to `most` boxes, which may overlap. Sides are 1 to 16 pixels long and clipped to the
// page, so no box is empty or reaches outside.
RectList RandomBoxes(std::mt19937& random, int most) {
  RectList boxes(random() % static_cast<unsigned>(most + 1));
  for (Rect& box : boxes) {
    const int left = static_cast<int>(random() % kSide), top = static_cast<int>(random() % kSide);
    box = {left, top, std::min<int>(kSide - 1, left + static_cast<int>(random() % 16)),
           std::min<int>(kSide - 1, top + static_cast<int>(random() % 16))};
  }
  return boxes;
}

PageImage Painted(std::span<const Rect> boxes) {
  PageImage image(kSide, kSide);
  for (const Rect& box : boxes) image.Fill(box);
  return image;
}

TEST(RectList, DifferenceCoversExactlyWhatIsLeft) {
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    const RectList boxes = RandomBoxes(random, 5), cuts = RandomBoxes(random, 5);
    PageImage expected = Painted(boxes);
    for (const Rect& cut : cuts) expected.Fill(cut, false);

    RectList rest = boxes;
    // The difference is taken in place here and as a new list below; both must give the same
    // pieces in the same order.
    const bool changed = RectListSubtractList(rest, cuts);
    ASSERT_EQ(Painted(rest), expected);
    ASSERT_EQ(changed, rest != boxes);
    ASSERT_TRUE(RectListIsValid(rest));
    ASSERT_EQ(RectListDifference(boxes, cuts), rest);

    // The pieces of one box never overlap.
    const RectList pieces = RectListDifference(boxes.empty() ? boxes : RectList{boxes[0]}, cuts);
    // The area counts a pixel once for each box that holds it, the ink count just once, so they
    // agree only without overlap. A single source box is used because the random boxes may overlap
    // before they are cut.
    ASSERT_EQ(RectListArea(pieces), Painted(pieces).InkCount());
  }
}

TEST(RectList, MeasuresClipsAndGrows) {
  RectList list = {{5, 20, 9, 29}, {0, 0, 0, 0}, {-10, 5, 3, 6}};
  // 5 * 10, 1 * 1 and 14 * 2 pixels, as both ends of a side count.
  EXPECT_EQ(RectListArea(list), 50 + 1 + 28);
  EXPECT_EQ(RectListBounds(list), (Rect{-10, 0, 9, 29}));
  EXPECT_TRUE(RectListContainsPoint(list, 9, 29));
  EXPECT_FALSE(RectListContainsPoint(list, 10, 29));
  EXPECT_EQ(RectListGrow(list, 2, 1)[1], (Rect{-2, -1, 2, 1}));

  RectListClipToRect(list, {1, 1, 7, 40});
  // The one-pixel box at the origin lies outside the clip and leaves the list. The coordinates
  // also show that growing returned a new list and left this one alone.
  EXPECT_EQ(list, (RectList{{5, 20, 7, 29}, {1, 5, 3, 6}}));
  RectListSort(list);
  EXPECT_EQ(list[0].top, 5);

  EXPECT_TRUE(RectListBounds({}).IsEmpty());
  EXPECT_EQ(RectListArea(RectList{{0, 0, kMaxPageSide - 1, kMaxPageSide - 1}}),
            int64_t{kMaxPageSide} * kMaxPageSide);
}

}  // namespace
}  // namespace dorvane
