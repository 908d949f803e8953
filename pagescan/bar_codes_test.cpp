#include "pagescan/bar_codes.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kTop = 50, kHigh = 60;

// Strokes of these widths with a letter below. Returns how much ink is left.
int64_t InkLeft(const std::vector<int32_t>& widths, int32_t gap) {
  const PixPointer ink = Checked(pixCreate(600, 200, 1));
  int32_t left = 40;
  for (const int32_t width : widths) {
    pixRasterop(ink.get(), left, kTop, width, kHigh, PIX_SET, nullptr, 0, 0);
    left += width + gap;
  }
  pixRasterop(ink.get(), 60, kTop + kHigh + 4, 10, 10, PIX_SET, nullptr, 0, 0);
  RemoveBarCodes(ShapeBoxes(ink.get()), ink.get(), ink.get());
  return CountPixels(ink.get());
}

TEST(BarCodes, LeaveTheirFigures) {
  EXPECT_EQ(InkLeft({2, 4, 2, 6, 2, 2, 4, 6, 2}, 4), 100);
  EXPECT_EQ(InkLeft({2, 4, 2, 6, 2, 30, 4, 6, 2}, 4), 100);  // some touch each other
}

// As scanned askew, after some of its bars were taken for a photograph.
TEST(BarCodes, GoWithPartsThatStandApart) {
  const PixPointer ink = Checked(pixCreate(600, 200, 1));
  const auto draw = [&ink](int32_t left, int32_t top, const std::vector<int32_t>& widths) {
    for (const int32_t width : widths) {
      pixRasterop(ink.get(), left, top, width, kHigh, PIX_SET, nullptr, 0, 0);
      left += width + 4;
    }
  };
  draw(60, kTop, {2, 4, 2});
  draw(125, kTop + 2, {2, 4, 2});
  draw(190, kTop + 4, {2, 4, 2, 6, 2, 2, 4, 6, 2});
  RemoveBarCodes(ShapeBoxes(ink.get()), ink.get(), ink.get());
  EXPECT_EQ(CountPixels(ink.get()), 0);
}

TEST(BarCodes, OtherStrokesStay) {
  EXPECT_EQ(InkLeft({4, 4, 5, 4, 4, 5, 4, 4, 4}, 8), 100 + 38 * kHigh);  // tallies
  const std::vector<int32_t> capitals = {30, 4, 30, 30, 4, 8, 30, 8, 30, 4, 30, 30, 4, 30, 4, 30};
  EXPECT_EQ(InkLeft(capitals, 4), 100 + 306 * kHigh);
  EXPECT_EQ(InkLeft({2, 4, 2, 6, 2, 2, 4, 6, 2}, 40), 100 + 30 * kHigh);  // rules of a table
}

}  // namespace
}  // namespace dorvane
