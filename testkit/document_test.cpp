/*
 * Draws a document of two parts at 144 dpi, then checks its plain text and the columns that each
 * colour covers. ReachOf scans the picture for one colour, and the expected columns follow from
 * the margin, widths and tabs.
 */
#include "testkit/document.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

namespace dorvane::testkit {
namespace {

// How far a colour's pixels reach across the picture.
struct Reach {
  // Starts inside out, so the first pixel found sets both ends.
  int left = 1 << 20, right = -1;
};
Reach ReachOf(Pix* picture, Colour colour) {
  l_uint32 wanted = 0;
  composeRGBPixel(colour.red, colour.green, colour.blue, &wanted);
  Reach reach;
  for (int y = 0; y < pixGetHeight(picture); ++y) {
    for (int x = 0; x < pixGetWidth(picture); ++x) {
      l_uint32 pixel = 0;
      pixGetPixel(picture, x, y, &pixel);
      // The lowest byte of the pixel isn't part of the colour, so it's set on both sides before
      // comparing.
      if ((pixel | 255) != (wanted | 255)) continue;
      reach = {std::min(reach.left, x), std::max(reach.right, x)};
    }
  }
  return reach;
}

TEST(Document, PartsHaveTheirColoursAndCellsEndAtTheirTabs) {
  const Document document = {
      .width = 200,
      .margin = 20,
      .parts = {{.text = "*Bill*", .ink = kBlue, .ground = kOrange, .width = 100},
                {.text = "Milk\t1.89\nBread\t12.40", .tabs = {0, -150}, .ink = kRed}}};
  const DrawnDocument drawn = Draw(document, 144);
  EXPECT_EQ(drawn.text, "Bill\nMilk\t1.89\nBread\t12.40\n");
  ASSERT_EQ(pixGetWidth(drawn.picture.get()), 400);

  const Reach ground = ReachOf(drawn.picture.get(), kOrange);
  // Two pixels to a unit: the margin of 20 ends at 40, and a width of 100 covers 40 to 239.
  EXPECT_EQ(ground.left, 40);
  EXPECT_EQ(ground.right, 239);
  EXPECT_LT(ReachOf(drawn.picture.get(), kBlue).right, 100);
  const Reach cells = ReachOf(drawn.picture.get(), kRed);
  EXPECT_NEAR(cells.left, 42, 2);
  // The tab at -150 ends its cell at (20 + 150) * 2 = 340, so the last ink lies just before that.
  EXPECT_NEAR(cells.right, 338, 2);
}

}  // namespace
}  // namespace dorvane::testkit
