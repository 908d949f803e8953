/*
 * Checks the class that RunStatsEvaluate leaves in the status word, on drawn pages of upright
 * bars. One test moves the bar width around the limit for several resolutions. The other covers a
 * picture with the solid mask and looks at both the class and the ink left on the page.
 */
#include "engine/prep/run_statistics.h"

#include <gtest/gtest.h>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/runtime/status.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int kSide = 640;

// Sixteen bars from top to bottom, one in 40 columns. Each row of a bar is one run of the given
// width.
Bitmap Bars(int width) {
  Bitmap page(kSide, kSide);
  for (int x = 0; x < kSide; x += 40) RowsFillBox(page, {x, 0, x + width - 1, kSide - 1});
  return page;
}

TEST(RunStatistics, TellThinPrintFromSolidPrint) {
  struct Case {
    const char* what;
    int resolution, bar_width, expected;
  };
  // The limit is resolution / 100 + 2, at most 21. So 5 pixels are long at 300 dpi, where the
  // limit is 5, but short at 400, where it is 6. At 3000 the cap of 21 holds, and 20 stays below
  // it.
  const Case cases[] = {
      {"thin at 300 dpi", 300, 4, 1}, {"solid at 300 dpi", 300, 5, 2},
      {"the same at 400", 400, 5, 1}, {"beyond the cap", 3000, 20, 1},
      {"nothing at all", 300, 0, 1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const testkit::ZonedPage page(Bars(c.bar_width), c.resolution);
    const auto resolution = WorkingResolutionOf(c.resolution, c.resolution);
    PrepBitmaps bitmaps(CurrentPage(), *resolution);
    RunStatsEvaluate(CurrentPage(), PrepMaskParamsBuild(*resolution, false), bitmaps.solid_mask,
                     SolidRegions::kKeep);
    EXPECT_EQ(StatusGet(StatusWord::kRunLengthClass), c.expected);
  }
}

TEST(RunStatistics, LeaveSolidRegionsOut) {
  Bitmap drawn = Bars(4);
  const Rect picture = {64, 0, kSide - 1, kSide - 1};
  RowsClearBox(drawn, picture);
  // Eighteen bars of 24 pixels against two thin ones, at 0 and 40: 90 percent of the runs are long
  // until the mask covers them.
  for (int x = 64; x < kSide; x += 32) RowsFillBox(drawn, {x, 0, x + 23, kSide - 1});
  const testkit::ZonedPage page(std::move(drawn));
  const auto resolution = WorkingResolutionOf(300, 300);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  PrepBitmaps bitmaps(CurrentPage(), *resolution);
  const Bitmap image = PageRows(CurrentPage(), 0, kSide);
  const int64_t ink = BitmapCountPixels(image);
  const auto evaluate = [&](SolidRegions solid_regions) {
    RunStatsEvaluate(CurrentPage(), params, bitmaps.solid_mask, solid_regions);
    return StatusGet(StatusWord::kRunLengthClass);
  };

  EXPECT_EQ(evaluate(SolidRegions::kKeep), 2);
  // The solid mask has an eighth of the page's scale here.
  RowsFillBox(bitmaps.solid_mask, {64 / 8, 0, kSide / 8 - 1, kSide / 8 - 1});
  EXPECT_EQ(evaluate(SolidRegions::kKeep), 1);
  EXPECT_EQ(BitmapCountPixels(image), ink);
  // Erasing comes last, since it changes the page that the calls before it count on. What remains
  // are the two thin bars, 2 * 4 * 640 = 5120 pixels.
  EXPECT_EQ(evaluate(SolidRegions::kErase), 1);
  EXPECT_EQ(BitmapCountPixels(image), 2 * 4 * kSide);
}

}  // namespace
}  // namespace dorvane
