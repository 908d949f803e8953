/*
 * Run shapes are checked against the same operation done pixel by pixel on a small image. ShapeOf
 * builds the expected shape with RunShapeAppend, so one equality covers the pixels, the tight box
 * and the runs being joined as far as they go. Fixed seeds drive the random rounds, holes are
 * checked against the white components of the same bitmap, and drawn patterns pin down the order
 * of boxes and the limits.
 */
#include "engine/bitmap/run_shape.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "testkit/bitmap_art.h"
#include "testkit/page_image.h"

namespace dorvane {
namespace {

using testkit::PageImage;

constexpr int kSide = 48;

RunShape ShapeOf(const PageImage& image) {
  RunShape shape;
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      if (!image.Get(x, y)) continue;
      // The run is followed to its end, so the next one starts at least two columns further on, as
      // RunShapeAppend asserts. The walk needs Get to answer false in the column behind the image.
      const int first = x;
      while (image.Get(x + 1, y)) ++x;
      RunShapeAppend(shape, y, {first, x});
    }
  }
  return shape;
}

// Pixels, bars and boxes in a part of the image, so that shapes lie beside, above, over and within
// one another.
PageImage RandomImage(std::mt19937& random) {
  PageImage image(kSide, kSide);
  const int left = static_cast<int>(random() % kSide), top = static_cast<int>(random() % kSide);
  // A count of 0 leaves the image blank, so the rounds also try empty shapes.
  for (unsigned count = random() % 12; count > 0; --count) {
    const int x = left + static_cast<int>(random() % 24), y = top + static_cast<int>(random() % 24);
    image.Fill({x, y, x + static_cast<int>(random() % 10), y + static_cast<int>(random() % 5)},
               random() % 4 != 0);
  }
  return image;
}

TEST(RunShape, UnionHoldsThePixelsOfBoth) {
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    const PageImage a = RandomImage(random), b = RandomImage(random);
    PageImage both = a;
    for (size_t byte = 0; byte < both.bytes.size(); ++byte) both.bytes[byte] |= b.bytes[byte];

    RunShape shape = ShapeOf(a);
    RunShapeUnion(shape, ShapeOf(b));
    ASSERT_EQ(shape, ShapeOf(both));
    ASSERT_EQ(RunShapeArea(shape), both.InkCount());
    ASSERT_EQ(shape.box, both.InkBox());
    // Both arguments are the same object here: the union must not lose runs that it has yet to
    // read while it rewrites the shape.
    RunShapeUnion(shape, shape);
    ASSERT_EQ(shape, ShapeOf(both));
  }
}

TEST(RunShape, ComesBackFromBoxes) {
  std::mt19937 random(2);
  for (int i = 0; i < 3000; ++i) {
    const RunShape shape = ShapeOf(RandomImage(random));
    const RectList boxes = RunShapeToRectList(shape);
    ASSERT_EQ(RectListArea(boxes), RunShapeArea(shape));
    // A row of 48 pixels holds at most 24 runs and the image 1,152, far below the limit at which
    // RectListToRunShape becomes coarse, so the way back is exact.
    ASSERT_EQ(RectListToRunShape(boxes), shape);
  }
}

TEST(RunShape, TurnsExpandsAndReducesLikeItsPixels) {
  std::mt19937 random(3);
  for (int i = 0; i < 1000; ++i) {
    const PageImage image = RandomImage(random);
    const int x_shift = static_cast<int>(random() % 4), y_shift = static_cast<int>(random() % 4);
    PageImage turned(kSide, kSide), wide(kSide << x_shift, kSide + 3), reduced(kSide, kSide);
    for (int y = 0; y < kSide; ++y) {
      for (int x = 0; x < kSide; ++x) {
        if (!image.Get(x, y)) continue;
        turned.Set(kSide - 1 - x, kSide - 1 - y);
        // With a shift of 2, column 5 becomes columns 20 to 23.
        wide.Fill({x << x_shift, y + 3, ((x + 1) << x_shift) - 1, y + 3});
        reduced.Set(x >> x_shift, y >> y_shift);
      }
    }
    RunShape shape = ShapeOf(image);
    ASSERT_EQ(RunShapeReduce(shape, x_shift, y_shift), ShapeOf(reduced));
    RunShapeRotate180(shape, kSide, kSide);
    ASSERT_EQ(shape, ShapeOf(turned));

    // The rotation changed the shape in place, so this part starts again from the image.
    shape = ShapeOf(image);
    RunShapeExpandX(shape, x_shift, 0, 3);
    ASSERT_EQ(shape, ShapeOf(wide));
  }
}

TEST(RunShape, CountsTheHolesThatItEncloses) {
  const RunShape shape = ShapeOf(PageImage::FromText({
      "###########",
      "#..#...####",
      "#..##.##...",
      "#####.#####",
      "#...##.####",
      "###########",
  }));
  // On the left a hole of 2 rows and one of 1; in the middle one of 4 rows, part of which hangs on
  // by a corner only; the white on the right leads out.
  EXPECT_EQ(RunShapeHoleCount(shape), 3);
  // Height is counted in rows: 2 drops the hole in row 4, columns 1 to 3, and 3 also the one in
  // rows 1 and 2. The middle hole steps from column 5 to column 6 between rows 3 and 4.
  EXPECT_EQ(RunShapeHoleCount(shape, 2), 2);
  EXPECT_EQ(RunShapeHoleCount(shape, 3), 1);
  EXPECT_EQ(RunShapeHoleCount({}), 0);
}

TEST(RunShape, HolesAreWhiteThatMeetsNoEdge) {
  std::mt19937 random(5);
  for (int i = 0; i < 500; ++i) {
    const Bitmap image = testkit::RandomBitmap(20, 12, random(), 70);
    const RunShape shape = BitmapToRunShape(image);
    // White that reaches the outermost rows or columns of the box leads out, so a hole's box has
    // to fit into the box less one pixel on each side.
    const Rect inside = RectGrown(shape.box, -1, -1);
    for (const int32_t height : {1, 3}) {
      const CcrResult holes =
          CcrExtract({image, shape.box}, {.white = true, .least_height = height},
                     [&](const IpFoundComponent& white) {
                       return RectIntersection(BoxOf(white), inside) == BoxOf(white);
                     });
      ASSERT_EQ(RunShapeHoleCount(shape, height), std::ssize(holes));
    }
  }
}

TEST(RunShape, BoxesComeInTheOrderInWhichTheyEnd) {
  const RunShape shape = ShapeOf(PageImage::FromText({
      "##..#.##",
      "##..#..#",
      "....#..#",
      "#...#...",
  }));
  // Only equal runs stack: 6 to 7 shrinks to 7 in row 1, which ends its box and starts another.
  // The two boxes that end in row 3 come from left to right.
  EXPECT_EQ(RunShapeToRectList(shape),
            (RectList{{6, 0, 7, 0}, {0, 0, 1, 1}, {7, 1, 7, 2}, {0, 3, 0, 3}, {4, 0, 4, 3}}));
  // Moved first, scaled second: columns 0 to 1 become 10 to 11 and then 20 to 23, rows 0 to 1
  // become -1 to 0 and then -4 to 3.
  EXPECT_EQ(RunShapeToRectList(shape, 1, 2, 10, -1)[1], (Rect{20, -4, 23, 3}));
}

TEST(RunShape, JoinsBoxesThatTouchInARow) {
  const RunShape shape = RectListToRunShape(RectList{{5, 0, 9, 0}, {0, 0, 4, 0}, {-3, 2, -1, 2}});
  EXPECT_EQ(shape.box, (Rect{-3, 0, 9, 2}));
  EXPECT_EQ(shape.runs, (EngineVector<ShapeRun>{{0, 9}, {-3, -1}}));
  // Row 1 has no runs, so its entry equals the next one.
  EXPECT_EQ(shape.rows, (EngineVector<uint32_t>{0, 1, 1, 2}));
  EXPECT_EQ(RectListToRunShape({}), RunShape{});
}

// A comb of 40 teeth over 2,000 rows would need 80,000 runs.
TEST(RunShape, ManyRunsFromBoxesBecomeCoarse) {
  RectList comb;
  for (int tooth = 0; tooth < 40; ++tooth) comb.push_back({3 * tooth, 0, 3 * tooth + 1, 1999});
  const RunShape shape = RectListToRunShape(comb);
  // Row n is the first with (2000 - n) + 40 + 40 n > 65,535.
  EXPECT_EQ(shape.Row(1628).size(), 40u);
  // For n = 1628 the sum is 372 + 40 + 65,120 = 65,532, which still fits; for 1629 it is 65,571.
  // The last tooth covers columns 117 and 118, where the single run ends.
  for (int y = 1629; y < 2000; ++y) {
    ASSERT_EQ(shape.Row(y).size(), 1u);
    ASSERT_EQ(shape.Row(y)[0], (ShapeRun{0, 118}));
  }
}

}  // namespace
}  // namespace dorvane
