/*
 * Wears small drawn pages and measures the result: pixels against the clean page or a second run,
 * the box of a square against its spread, and the reported boxes and baselines against the ink.
 */
#include "testkit/wear.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace dorvane::testkit {
namespace {

TEST(Wear, NoneLeavesThePageAsItIsAndASeedDecidesTheRest) {
  const TextPage page = DrawText("Worn by seed", {.points = 9});
  EXPECT_EQ(Worn(page, {}, 1).image, page.image);
  const PageImage first = Worn(page, kPhotocopy, 1).image;
  // Both overloads must draw the same random numbers in the same order, or equal seeds would give
  // different pixels.
  EXPECT_EQ(Worn(page.ink, kPhotocopy, 1), first);
  EXPECT_NE(Worn(page.ink, kPhotocopy, 2), first);
}

TEST(Wear, SpreadMovesStraightEdgesByItsLength) {
  PageImage square(60, 60);
  square.Fill({20, 20, 39, 39});
  for (int spread : {-2, -1, 0, 1, 2}) {
    // Without roughness and unevenness the edges stay straight, so the box is exact: spread 2
    // turns 20..39 into 18..41.
    const PageImage worn = Worn(GreyImage(square), {.spread = 1.0 * spread}, 1);
    EXPECT_EQ(worn.InkBox(), (Rect{20 - spread, 20 - spread, 39 + spread, 39 + spread}));
    EXPECT_TRUE(worn.Get(30, 30));
  }
}

TEST(Wear, TruthFollowsSkewAndCurve) {
  const TextStyle apart = {.font = InstalledFont("DejaVu Sans"), .points = 10, .tracking = 9};
  const TextPage page = DrawPage({.width = 300, .height = 90, .margin = 20, .dpi = 200},
                                 {{.runs = {{"Where is the ink of each letter?", apart}}}});
  for (double skew : {-3.0, 2.0}) {
    const TextPage worn = Worn(page, {.skew = skew, .curve = 8, .blur = 0.5, .spread = 0.3}, 5);
    ASSERT_EQ(worn.Text(), page.Text());
    for (const TrueChar& character : worn.chars) {
      const Rect& box = character.box;
      // The margin of 4 lets ink outside the box show up; the letters are tracked apart so that no
      // neighbour's ink gets in.
      const Rect ink =
          worn.image.InkBox({box.left - 4, box.top - 4, box.right + 4, box.bottom + 4});
      EXPECT_LE(std::abs(ink.left - box.left), 1);
      EXPECT_LE(std::abs(ink.top - box.top), 1);
      EXPECT_LE(std::abs(ink.right - box.right), 1);
      EXPECT_LE(std::abs(ink.bottom - box.bottom), 1);
      if (character.code == 'h') {
        EXPECT_NEAR(character.baseline, ink.bottom, 2);
      }
    }
    const auto end_of_line = std::find_if(worn.chars.begin(), worn.chars.end(),
                                          [](const TrueChar& c) { return c.line == 1; });
    ASSERT_NE(end_of_line, worn.chars.end());
    EXPECT_EQ(end_of_line[-1].baseline > worn.chars.front().baseline, skew > 0);
  }
}

}  // namespace
}  // namespace dorvane::testkit
