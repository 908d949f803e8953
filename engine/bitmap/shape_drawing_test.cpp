/*
 * Shapes and boxes are drawn at random scales and places and compared with a plain loop that
 * places each pixel by itself. Ink counts are then checked on the same bitmaps. Polygons are drawn
 * into an image of 12 by 8 and compared as text, mainly for the rows and columns that get special
 * treatment.
 */
#include "engine/bitmap/shape_drawing.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/raster_op.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::RandomBitmap;

int Scaled(int x, int shift) {
  return shift < 0 ? x >> -shift : x << shift;
}

// Shapes and boxes at any scale and place, against single pixels.
TEST(ShapeDrawing, PlacesEveryPixel) {
  std::mt19937 random(3);
  const auto number = [&random](int from, int to) {
    return from + static_cast<int>(random() % static_cast<unsigned>(to - from + 1));
  };
  for (int round = 0; round < 400; ++round) {
    const DrawPlace place = {number(-40, 40), number(-20, 20), number(-2, 2), number(-2, 2)};
    const Bitmap source = RandomBitmap(number(1, 70), number(1, 20), random());
    const RunShape shape = BitmapToRunShape(source);
    // The left side can exceed the right one, as in 25 and 21, and the top the bottom. Such boxes
    // must draw nothing, just as the loops below run zero times.
    const Rect box = {number(-5, 30), number(-5, 15), number(20, 50), number(10, 20)};
    Bitmap drawn(number(1, 100), number(1, 30));
    Bitmap boxed = BitmapCloneBlank(drawn), expected = BitmapCloneBlank(drawn);
    Bitmap expected_box = BitmapCloneBlank(drawn);
    // Every other round draws into a bitmap of the other pixel order. The blank copies were made
    // before, so they keep theirs.
    if (round % 2 == 0) drawn.TurnTo(PixelOrder::kLibrary);
    RunShapeDraw(shape, drawn, place);
    RectDraw(box, boxed, place);

    // Enlarged, a pixel fills a block: x = 3 at shift 2 with x0 = 5 covers columns 7 to 10.
    // Reduced, it sets a single pixel, and several may set the same one.
    const auto draw = [&place](Bitmap& bitmap, int x, int y) {
      const int left = Scaled(x, place.x_shift) - place.x0;
      const int top = Scaled(y, place.y_shift) - place.y0;
      for (int row = top; row < top + Scaled(1, std::max(place.y_shift, 0)); ++row) {
        for (int column = left; column < left + Scaled(1, std::max(place.x_shift, 0)); ++column) {
          if (row < 0 || column < 0 || row >= bitmap.height() || column >= bitmap.width()) continue;
          BitSpanSet(bitmap.Row(row), column, column);
        }
      }
    };
    for (int y = 0; y < source.height(); ++y) {
      for (int x = 0; x < source.width(); ++x) {
        if (BitmapGetPixel(source, x, y)) draw(expected, x, y);
      }
    }
    for (int y = box.top; y <= box.bottom; ++y) {
      for (int x = box.left; x <= box.right; ++x) draw(expected_box, x, y);
    }
    ASSERT_EQ(BitmapArt(drawn), BitmapArt(expected)) << "round " << round;
    ASSERT_EQ(BitmapArt(boxed), BitmapArt(expected_box)) << "round " << round;
    ASSERT_EQ(BitmapCountPixels(drawn), BitmapCountPixels(expected));  // nothing in the margins
    if (place.x_shift >= 0 && place.y_shift >= 0) {
      // All ink in this bitmap came from the shape, so the count under the shape is the whole.
      ASSERT_EQ(RunShapeCountInk(shape, drawn, place), BitmapCountPixels(expected));
      // Leaves in drawn the ink that both have, which is what the box's drawing holds under the
      // shape.
      RasterOp(boxed, drawn, RasterOpCode::kAnd);
      ASSERT_EQ(RunShapeCountInk(shape, boxed, place), BitmapCountPixels(drawn));
    }
  }
}

// The bounds stay empty because PolygonFill reads the points alone. A PolygonPlace lists its
// shifts first, a DrawPlace its origin, which matters for values in plain braces.
Art Polygon(EngineVector<Point> points, const PolygonPlace& place = {}) {
  Bitmap bitmap(12, 8);
  PolygonFill({.bounds = {}, .points = std::move(points)}, bitmap, place);
  return BitmapArt(bitmap);
}

// In the reduced case columns 4 to 15 become 2 to 7 and, moved by 1, 1 to 6; rows 4 to 11 become 2
// to 5.
TEST(PolygonFill, DrawsEdgesAndWhatLiesBetween) {
  const EngineVector<Point> box = {{2, 0}, {9, 0}, {9, 5}, {2, 5}};
  EXPECT_EQ(Polygon(box), (Art{"..########..", "..########..", "..########..", "..########..",
                               "..########..", "..########..", "............", "............"}));
  // No edge but horizontal ones.
  EXPECT_EQ(Polygon({{3, 4}, {8, 4}})[4], "...######...");
  EXPECT_EQ(Polygon({{3, 4}, {8, 4}})[3], "............");
  // At half the size and moved.
  EXPECT_EQ(Polygon({{4, 4}, {15, 4}, {15, 11}, {4, 11}}, {1, 1, 1, 0}),
            (Art{"............", "............", ".######.....", ".######.....", ".######.....",
                 ".######.....", "............", "............"}));
}

TEST(PolygonFill, LeavesTheFirstAndLastRowToHorizontalEdges) {
  // Larger than the image on all sides: only the rows between are filled.
  const Art all = Polygon({{-5, -5}, {40, -5}, {40, 40}, {-5, 40}});
  // The horizontal edges lie in rows -5 and 40, outside the image, so nothing draws the outer
  // rows.
  EXPECT_EQ(all[0], "............");
  for (int y = 1; y < 7; ++y) EXPECT_EQ(all[size_t(y)], "############");
  EXPECT_EQ(all[7], "............");
  // Spans that end in the first column are not drawn either.
  const Art edge = Polygon({{-5, 1}, {0, 1}, {0, 6}, {-5, 6}});
  // This pixel comes from the horizontal edge in row 1, which is free of the rule for column 0;
  // row 3 has only a span.
  EXPECT_EQ(edge[1], "#...........");
  EXPECT_EQ(edge[3], "............");
}

TEST(PolygonFill, FollowsSlopesFromWhereverTheImageBegins) {
  const EngineVector<Point> triangle = {{0, 0}, {11, 0}, {0, 11}};
  const Art whole = Polygon(triangle);
  EXPECT_EQ(whole[1], "###########.");
  EXPECT_EQ(whole[6], "######......");
  const Art lower = Polygon(triangle, {.y0 = 3});
  // Starts at 1 because the image's row 0 is left blank between slopes. Row 1 shows row 4 of the
  // whole, and the slope, begun three rows above the image, must be at the same column.
  for (size_t y = 1; y < 4; ++y) EXPECT_EQ(lower[y], whole[y + 3]);
}

}  // namespace
}  // namespace dorvane
