#include "engine/lines/zone_orientation.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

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
      if (y < half && x < both.height) both.Set(half + x, y, page.image.Get(y, x));
    }
  }
  const Bitmap image = testkit::BitmapFromPage(both);
  const SpanAllocator allocator{.image = image, .x_resolution = 300, .y_resolution = 300};

  // Zones are drawn at a reduced scale: eight columns and four rows to the pixel.
  constexpr int kXShift = 3, kYShift = 2;
  const auto vote = [&](int first_column, int last_column) {
    RunShape shape;
    for (int32_t y = 0; y < image.height() >> kYShift; ++y) {
      RunShapeAppend(shape, y, {first_column >> kXShift, last_column >> kXShift});
    }
    return ZoneOrientationVote(allocator, shape, {.x_shift = kXShift, .y_shift = kYShift});
  };
  const OrientationVoteResult upright = vote(0, half - 8);
  EXPECT_GE(upright.ratio, 76);
  EXPECT_GT(upright.confidence, 50);
  EXPECT_LT(vote(half + 8, image.width() - 8).ratio, 50);

  constexpr int kWhite = 32;  // the page's margin
  const OrientationVoteResult white = vote(0, kWhite);
  EXPECT_EQ(white.ratio, 0);
  EXPECT_EQ(white.confidence, 100);
}

}  // namespace
}  // namespace dorvane
