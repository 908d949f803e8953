/*
 * Draws small black-and-white pages from plain rectangles, runs RemoveChartBars on them and counts
 * the black pixels that are left. Some pages hold bars or bands that have to go while print near
 * them stays, others hold shapes that only resemble bars and have to stay whole. One image serves
 * as both ink and picture and is changed in place, so a total to compare with is taken before the
 * call. Only totals are compared, not where the pixels lie.
 */
#include "pagescan/chart_bars.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Solid rectangles on one foot with a small label above each, and a line of the grid between them.
// Returns how much ink is left.
int64_t InkLeft(const std::vector<int32_t>& heights, int32_t grid_lines) {
  constexpr int32_t kFoot = 300, kWide = 40, kStep = 60, kLabel = 10;
  const PixPointer ink = Checked(pixCreate(500, 400, 1));
  // A bar higher than 280 would push its label over the upper edge, and an eighth bar would end at
  // 510 of 500; pixRasterop clips both, and the sums expected would be wrong.
  int32_t left = 50;
  for (int32_t i = 0; i < grid_lines; ++i) {
    // Drawn before `left` moves, it runs from 50 to 410, through all five bars and 80 pixels past
    // the last. More than one line would fall on the same row.
    pixRasterop(ink.get(), left, kFoot - 20, 360, 1, PIX_SET, nullptr, 0, 0);
  }
  for (const int32_t height : heights) {
    const int32_t top = kFoot - height;
    pixRasterop(ink.get(), left, top, kWide, height, PIX_SET, nullptr, 0, 0);
    pixRasterop(ink.get(), left + 15, top - 2 * kLabel, kLabel, kLabel, PIX_SET, nullptr, 0, 0);
    left += kStep;
  }
  RemoveChartBars(ink.get(), ink.get());
  return CountPixels(ink.get());
}

TEST(ChartBars, LeaveTheirLabels) {
  EXPECT_EQ(InkLeft({100, 150, 60, 220, 180}, 0), 5 * 100);
  // The same total as without the grid, so its pieces between and beyond the bars have to go, too.
  EXPECT_EQ(InkLeft({100, 150, 60, 220, 180}, 1), 5 * 100);
}

TEST(ChartBars, MayStandAskew) {
  const PixPointer ink = Checked(pixCreate(1500, 900, 1));
  int32_t left = 100;
  for (const int32_t height : {400, 550, 160, 680, 300, 480}) {
    pixRasterop(ink.get(), left, 800 - height, 120, height, PIX_SET, nullptr, 0, 0);
    left += 220;
  }
  // Over the 1100 pixels from the first bar to the last, this angle shifts the feet by about 15
  // pixels.
  const PixPointer askew = Checked(pixRotate(ink.get(), 0.014f, L_ROTATE_SHEAR, L_BRING_IN_WHITE,
                                             pixGetWidth(ink.get()), pixGetHeight(ink.get())));
  RemoveChartBars(askew.get(), askew.get());
  EXPECT_EQ(CountPixels(askew.get()), 0);
}

// Two for each name, one above the other.
TEST(ChartBars, AcrossMayTouch) {
  constexpr int32_t kThick = 24, kStep = 60, kLengths[][2] = {{80, 200}, {150, 120}, {260, 60}};
  const PixPointer ink = Checked(pixCreate(500, 300, 1));
  int32_t top = 40;
  for (const auto& [first, second] : kLengths) {
    pixRasterop(ink.get(), 100, top, first, kThick, PIX_SET, nullptr, 0, 0);
    // No row is left between the two, so they are one shape with a step at its right end; 12 rows
    // part it from the next pair.
    pixRasterop(ink.get(), 100, top + kThick, second, kThick, PIX_SET, nullptr, 0, 0);
    top += kStep;
  }
  RemoveChartBars(ink.get(), ink.get());
  EXPECT_EQ(CountPixels(ink.get()), 0);
}

// The last one holds light print.
TEST(ChartBars, BandsLeaveTheirPrint) {
  constexpr int32_t kWide = 300, kThick = 24, kStep = 60;
  const PixPointer ink = Checked(pixCreate(500, 300, 1));
  for (int32_t top = 40; top <= 40 + 2 * kStep; top += kStep) {
    pixRasterop(ink.get(), 100, top, kWide, kThick, PIX_SET, nullptr, 0, 0);
    pixRasterop(ink.get(), 100, top + kThick + 5, 6, 20, PIX_SET, nullptr, 0, 0);
  }
  pixRasterop(ink.get(), 200, 40 + 2 * kStep + 4, 6, 16, PIX_CLR, nullptr, 0, 0);
  RemoveChartBars(ink.get(), ink.get());
  // The third band stays, less its hole: 360 + 7200 - 96 = 7464.
  EXPECT_EQ(CountPixels(ink.get()), 3 * 6 * 20 + kWide * kThick - 6 * 16);
}

// Such as letters of a headline.
TEST(ChartBars, HaveManyLengths) {
  // Five bars, but two heights: all 500 + 26800 pixels stay.
  EXPECT_EQ(InkLeft({150, 110, 150, 150, 110}, 0), 5 * 100 + 40 * (3 * 150 + 2 * 110));
  // worn ones
  EXPECT_EQ(InkLeft({144, 112, 140, 108}, 0), 4 * 100 + 40 * (144 + 112 + 140 + 108));
}

// Strokes of t, r, f and P have as many lengths as bars.
TEST(ChartBars, HaveNoBows) {
  constexpr int32_t kFoot = 300, kThick = 20, kBow = 24, kStep = 80;
  const PixPointer ink = Checked(pixCreate(500, 400, 1));
  int32_t left = 48;
  for (const int32_t height : {60, 80, 100, 120}) {
    pixRasterop(ink.get(), left, kFoot - height, kThick, height, PIX_SET, nullptr, 0, 0);
    pixRasterop(ink.get(), left + kThick, kFoot - height, kBow, kBow, PIX_SET, nullptr, 0, 0);
    left += kStep;
  }
  const int64_t all = CountPixels(ink.get());
  RemoveChartBars(ink.get(), ink.get());
  EXPECT_EQ(CountPixels(ink.get()), all);
}

// Beside the letters of its lines, it is as long as they are indented.
TEST(ChartBars, AreNoGroundOfLightLetters) {
  const PixPointer ink = Checked(pixCreate(500, 400, 1));
  pixSetAll(ink.get());
  int32_t top = 40;
  for (const int32_t indent : {40, 60, 80, 100, 120}) {
    // The black before the first letter is 40 to 120 long, like five bars that begin at the left
    // edge.
    for (int32_t left = indent; left < 450; left += 30) {
      pixRasterop(ink.get(), left, top, 10, 40, PIX_CLR, nullptr, 0, 0);
    }
    top += 64;
  }
  const int64_t all = CountPixels(ink.get());
  RemoveChartBars(ink.get(), ink.get());
  EXPECT_EQ(CountPixels(ink.get()), all);
}

}  // namespace
}  // namespace dorvane
