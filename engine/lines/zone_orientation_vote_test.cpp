/*
 * Checks that the vote judges the ink under the shape it is given and not the rest of the page.
 * One page carries upright lines in its left half and the same lines on their side in its right
 * half, and a lambda asks about a range of its columns.
 */
#include "engine/lines/zone_orientation_vote.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Text on the left, and the same text a quarter turn off on the right.
TEST(ZoneOrientation, IsThatOfTheInkUnderTheShape) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "All of these are ordinary words. ";
  const testkit::TextPage page = testkit::Worn(
      testkit::DrawPage({.width = 400, .height = 300}, {{.runs = {{text}}, .width = 180}}),
      {.skew = 3}, 1);
  testkit::PageImage both = page.image;
  const int half = both.width / 2;
  for (int y = 0; y < both.height; ++y) {
    for (int x = 0; x < half; ++x) {
      // Swapping x and y lays the lines on their side; the bounds keep the reading within the
      // page.
      if (y < half && x < both.height) both.Set(half + x, y, page.image.Get(y, x));
    }
  }
  const testkit::ZonedPage zoned(both);

  constexpr int kRowShift = 2;
  const auto vote = [&](int first_column, int last_column) {
    OutlineShape outline{.shape = {}, .row_shift = kRowShift};
    // A shape row covers four page rows: row 5 stands for 20 to 23.
    for (int32_t y = 0; y < both.height >> kRowShift; ++y) {
      RunShapeAppend(outline.shape, y, {first_column, last_column});
    }
    return ZoneOrientationVote(outline);
  };
  const ZoneOrientation upright = vote(0, half - 1);
  EXPECT_GE(upright.ratio, 76);
  EXPECT_GT(upright.confidence, 50);
  EXPECT_LT(vote(half, both.width - 1).ratio, 50);

  constexpr int kWhite = 32;  // the page's margin
  const ZoneOrientation white = vote(0, kWhite);
  EXPECT_EQ(white.ratio, 0);
  EXPECT_EQ(white.confidence, 100);
}

}  // namespace
}  // namespace dorvane
