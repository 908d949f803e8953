// The masks that automatic zoning makes on its way, where whole pages don't show their limits.
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/picture_verdict.h"
#include "engine/prep/solid_blobs.h"
#include "engine/prep/solid_mask.h"
#include "engine/prep/text_masks.h"
#include "engine/runtime/settings.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

Bitmap WithRuns(const std::vector<std::pair<int, int>>& lengths_and_counts) {
  Bitmap image(64, 200);
  int y = 0;
  for (const auto& [length, count] : lengths_and_counts) {
    for (int i = 0; i < count; ++i, y += 2) RowsFillBox(image, {4, y, 3 + length, y});
  }
  return image;
}

TEST(TextMasks, TypicalRunLengths) {
  const struct {
    const char* what;
    std::vector<std::pair<int, int>> runs;
    int mode;
  } cases[] = {
      {"none", {}, 15},
      {"only long ones", {{40, 9}}, 15},
      {"one length", {{6, 9}}, 7},  // its neighbours' sums are the same, and the longest counts
      {"the most frequent", {{4, 3}, {9, 8}, {10, 1}}, 10},
      {"the longer of two", {{4, 5}, {9, 5}}, 10},
  };
  for (const auto& [what, runs, mode] : cases) EXPECT_EQ(RunModeH(WithRuns(runs)), mode) << what;
  EXPECT_EQ(RunModeV(Bitmap(64, 64)), 18);
}

TEST(TextMasks, ABlankPageHasNone) {
  const testkit::ZonedPage page(Bitmap(1000, 1000));
  const auto resolution = WorkingResolutionOf(300, 300);
  PrepBitmaps bitmaps(CurrentPage(), *resolution);
  bitmaps.page_level2_text = BitmapCloneBlank(bitmaps.solid_mask);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  TextCandidatesClean(params, bitmaps);
  EXPECT_FALSE(TextMaskBuild(params, SolidRegionsOnPage::kNone, bitmaps));
  EXPECT_FALSE(bitmaps.text_mask);
}

// Of two solid regions, one full of text and one with the dots of a screen, only the text is given
// back, though the dots stand in lines, too.
TEST(SolidBlobs, TextIsToldFromScreens) {
  SettingsDefaults();
  std::string text;
  for (int i = 0; i < 60; ++i) text += "Dense lines of ordinary text. ";
  testkit::TextPage drawn = testkit::DrawPage({.width = 480, .height = 300, .margin = 0},
                                              {{.runs = {{text}}, .width = 220, .height = 180}});
  const Rect words = drawn.image.InkBox(), screen = {1000, 0, 1800, 800};
  for (int y = screen.top; y <= screen.bottom; ++y) {
    for (int x = screen.left; x <= screen.right; ++x) drawn.image.Set(x, y, x % 6 < 4 && y % 6 < 4);
  }
  const testkit::ZonedPage page(drawn.image);
  const auto resolution = WorkingResolutionOf(300, 300);
  PrepBitmaps bitmaps(CurrentPage(), *resolution);
  const auto reduced = [](const Rect& box) {
    return Rect{box.left / 8, box.top / 8, box.right / 8, box.bottom / 8};
  };
  RowsFillBox(bitmaps.solid_mask, reduced(words));
  RowsFillBox(bitmaps.solid_mask, reduced(screen));
  const TextBlobs blobs = SplitSolidBlobs(CurrentPage(), bitmaps.solid_mask, {3, 3});
  ASSERT_TRUE(blobs.full);
  EXPECT_EQ(BitmapInkBounds(blobs.full), reduced(words));
  EXPECT_FALSE(blobs.loose);
}

// A barcode isn't a line of large type, and the other way round.
TEST(SolidMask, TakesRowsOfBars) {
  testkit::TextPage drawn =
      testkit::DrawPage({.width = 480, .height = 200, .margin = 0},
                        {{.runs = {{"mill hill minimum", {.points = 44}}}, .top = 10}});
  const Rect bars = {200, 400, 679, 599};
  for (int x = bars.left, width = 3; x + width <= bars.right; x += 2 * width) {
    drawn.image.Fill({x, bars.top, x + width - 1, bars.bottom});
    width = width % 12 + 3;
  }
  const testkit::ZonedPage page(drawn.image);
  const auto resolution = WorkingResolutionOf(300, 300);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  PrepBitmaps bitmaps(CurrentPage(), *resolution);
  PageLevelsBuild(CurrentPage(), params, bitmaps);
  EXPECT_TRUE(SolidMaskAddBars(PageRows(CurrentPage(), 0, CurrentPage().height), params, bitmaps));
  const Rect found = BitmapInkBounds(bitmaps.solid_mask);
  EXPECT_EQ(found.top, bars.top / 8);
  EXPECT_EQ(found.bottom, bars.bottom / 8);
  EXPECT_GE(found.Width(), bars.Width() / 8 - 3);
}

// Text lies on one side of it only, as it does of a sign that stands beside a heading.
TEST(PictureTest, KnowsTheInitialOfAHeading) {
  SettingsDefaults();
  const struct {
    const char* what;
    double distance;  // of the next letters, in points
    PictureVerdict verdict;
  } cases[] = {{"initial", 62, PictureVerdict::kNoPicture}, {"sign", 90, PictureVerdict::kPicture}};
  for (const auto& [what, distance, verdict] : cases) {
    const testkit::TextPage drawn = testkit::DrawPage(
        {.width = 480, .height = 200},
        {{.runs = {{"C", {.points = 88}}}},
         {.runs = {{"ountry Walks", {.points = 44}}}, .left = distance, .top = 40}});
    const testkit::ZonedPage page(drawn.image);
    const auto resolution = WorkingResolutionOf(300, 300);
    const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
    PrepBitmaps bitmaps(CurrentPage(), *resolution);
    PageLevelsBuild(CurrentPage(), params, bitmaps);
    const Bitmap image = PageRows(CurrentPage(), 0, CurrentPage().height);
    const Bitmap none = BitmapCloneBlank(bitmaps.solid_mask);
    Bitmap ink = MaskReduced(bitmaps.page_level1), place = BitmapClone(none);
    const Rect initial = drawn.Boxes(&testkit::TrueChar::block)[0];
    RowsFillBox(place, {initial.left / 8, initial.top / 8, initial.right / 8, initial.bottom / 8});
    const PictureTest test(params, {image, place, none, none, ink});
    EXPECT_EQ(test.Judge(CcrExtract(place, {.with_shapes = true})[0]), verdict) << what;
  }
}

// A dark edge of the scan goes, with the fold that hangs on it. A picture in the middle stays.
TEST(SolidMask, LosesTheBordersOfTheScan) {
  const auto resolution = WorkingResolutionOf(300, 300);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  const Rect picture = {100, 100, 179, 199}, edge = {2, 0, 7, 439}, fold = {8, 300, 150, 305};
  Bitmap mask(320, 440), text(320, 440);
  for (const Rect& box : {picture, edge, fold}) RowsFillBox(mask, box);
  SolidMaskBorderClean(params, mask, text);
  EXPECT_EQ(BitmapInkBounds(mask), picture);
  EXPECT_EQ(BitmapInkBounds(text), picture);
}

}  // namespace
}  // namespace dorvane
