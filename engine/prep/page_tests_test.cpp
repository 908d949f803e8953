/*
 * Checks how inverted pages, dot-matrix print and rough outlines are told, on drawn pages and on
 * copies that are worn or dotted artificially. Cases close to a limit stand beside clear ones:
 * half a page of ink, letters broken by light print, a form with dotted lines. The tested
 * functions read the current page and its resolution, so a ZonedPage has to be alive before masks
 * are made.
 */
#include "engine/prep/page_tests.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_changes.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

testkit::TextPage Text(int dpi, double points = 12) {
  std::string text;
  for (int i = 0; i < 300; ++i) text += "Ordinary words fill these lines. ";
  return testkit::DrawPage({.width = 500, .height = 500, .margin = 40, .dpi = dpi},
                           {{.runs = {{text, {.points = points}}}}});
}

Bitmap NoSolidRegions() {
  // One mask pixel stands for 8 by 8 of the page: the stride in bytes is the width, and 50 rows
  // give 2 * 4 = 8.
  return Bitmap(CurrentPage().stride, (CurrentPage().height + 31) / 32 * 4);
}

size_t ComponentCount() {
  return BitmapExtractFragments(PageView(CurrentPage())).size();
}

TEST(PageTests, TellAnInvertedPage) {
  Bitmap image(100, 50);
  // Rows 0 to 24 hold 2500 of 5000 pixels, and twice the ink must exceed the area. The single
  // pixel set below in row 25 makes it 5002.
  RowsFillBox(image, {0, 0, 99, 24});
  const testkit::ZonedPage zoned(std::move(image));
  EXPECT_FALSE(InvertedPageTest(CurrentPage()));  // exactly half
  EXPECT_EQ(StatusGet(StatusWord::kPageInverted), 0);
  CurrentPage().Row(25)[0] = 0x80;
  EXPECT_TRUE(InvertedPageTest(CurrentPage()));
  EXPECT_EQ(StatusGet(StatusWord::kPageInverted), 1);

  PageInvert(CurrentPage());
  EXPECT_FALSE(InvertedPageTest(CurrentPage()));
  EXPECT_EQ(RectCountInk({0, 0, 99, 49}, PageView(CurrentPage())), 100 * 25 - 1);
  // Rows in memory are 128 pixels wide here, 28 more than the page, and inverting must leave those
  // white.
  const Bitmap rows = PageRows(CurrentPage(), 0, 50);
  EXPECT_EQ(RectCountInk({100, 0, 127, 49}, rows), 0) << "beside the page";
}

TEST(PageTests, TellASheetOnADarkTableFromAnInvertedPage) {
  const Bitmap sheet = testkit::BitmapFromPage(Text(200).image);
  {
    const testkit::ZonedPage zoned(BitmapClone(sheet), 200);
    PageInvert(CurrentPage());
    EXPECT_TRUE(InvertedPageTest(CurrentPage()));
  }
  // The sheet covers a quarter, so ink prevails and the status word is set. HasMostlyDarkPrint
  // still finds dark print: a wholly black cell has no white to count and adds to neither side.
  Bitmap table(2 * sheet.width(), 2 * sheet.height());
  RowsFillBox(table, {0, 0, table.width() - 1, table.height() - 1});
  BitmapCopyRect(sheet, 0, 0, sheet.width(), sheet.height(), table, 100, 100);
  const testkit::ZonedPage zoned(std::move(table), 200);
  EXPECT_FALSE(InvertedPageTest(CurrentPage()));
  EXPECT_EQ(StatusGet(StatusWord::kPageInverted), 1)
      << "the host only hears that there is much ink";
}

TEST(PageTests, TellDotMatrixPrint) {
  // Pitch less dot leaves gaps of 1, 2 and 2 pixels, which the boxes of 3, 5 and 6 that
  // DotGapElement picks at these resolutions can close.
  const struct { int dpi, pitch, dot; } cases[] = {{200, 3, 2}, {300, 5, 3}, {400, 6, 4}};
  for (const auto& [dpi, pitch, dot] : cases) {
    SCOPED_TRACE(dpi);
    const testkit::TextPage text = Text(dpi, 14);
    {
      const testkit::ZonedPage zoned(text.image, dpi);
      EXPECT_FALSE(DotMatrixTest(NoSolidRegions()));
    }
    const testkit::ZonedPage zoned(testkit::PrintedInDots(text.image, pitch, dot), dpi);
    EXPECT_TRUE(DotMatrixTest(NoSolidRegions()));
    Bitmap solid = NoSolidRegions();
    // A patch of 4 by 4 mask pixels is enough: DotMatrixTest gives up on a solid spot within its
    // cells.
    RowsFillBox(solid, {solid.width() / 2, solid.height() / 2, solid.width() / 2 + 3,
                        solid.height() / 2 + 3});
    EXPECT_FALSE(DotMatrixTest(solid));

    // Afterwards letters hold together.
    const size_t dots = ComponentCount();
    ASSERT_EQ(DotJoinPass(CurrentPage()), 0);
    EXPECT_LT(ComponentCount(), 2 * text.chars.size());
    EXPECT_GT(dots, 5 * text.chars.size());
  }
  {
    const testkit::ZonedPage small(testkit::PrintedInDots(Text(300, 9).image, 5, 4));
    EXPECT_TRUE(DotMatrixTest(NoSolidRegions())) << "few dots make a letter";
  }
  for (const int seed : {1, 2, 3}) {  // its letters break into pieces, but not into dots
    const testkit::TextPage light = testkit::Worn(Text(300, 9), testkit::kLightPrint, seed);
    const testkit::ZonedPage zoned(light.image);
    EXPECT_FALSE(DotMatrixTest(NoSolidRegions())) << seed;
  }
  testkit::PageImage form(2000, 2000);  // its dots are there to be written on
  for (int y = 0; y < 2000; y += 60) {
    // Dots 6 wide with gaps of 4: at 300 dpi the 5 by 5 closing can join a row into one bar, and
    // VoteOfCell turns down cells with several bars.
    for (int x = 0; x < 2000; x += 10) form.Fill({x, y, x + 5, y + 5});
  }
  {
    const testkit::ZonedPage zoned(form, 300);
    EXPECT_FALSE(DotMatrixTest(NoSolidRegions()));
  }
  const testkit::ZonedPage blank(Bitmap(2000, 2000));
  EXPECT_FALSE(DotMatrixTest(NoSolidRegions()));
  const testkit::ZonedPage small(Bitmap(100, 100));
  EXPECT_FALSE(DotMatrixTest(NoSolidRegions()));
  CurrentPage().y_resolution = 900;
  EXPECT_EQ(DotJoinPass(CurrentPage()), Result(EngineError::kPreprocessingRefused));
}

TEST(PageTests, TellSmoothPrintFromRoughPrint) {
  constexpr int kSamples = 4;
  // A function, not a value, since the mask takes its size from the page that is current when it
  // runs.
  const auto level1 = [] { return MaskExpanded(NoSolidRegions()); };
  const auto texture = [&](const testkit::PageImage& image, int dpi) {
    const testkit::ZonedPage zoned(image, dpi);
    // The result is kept for one page, so it has to be forgotten before the next.
    TextureStateReset();
    return PageTextureTest(NoSolidRegions(), level1(), kSamples);
  };
  for (const int dpi : {300, 400}) {
    SCOPED_TRACE(dpi);
    const testkit::TextPage text = Text(dpi, 8);
    EXPECT_EQ(texture(text.image, dpi), PageTexture::kClean);
    EXPECT_TRUE(PageIsKnownClean());
    EXPECT_EQ(PageTextureTest(NoSolidRegions(), level1(), kSamples), PageTexture::kClean);
    EXPECT_EQ(texture(Worn(text, testkit::kPhotocopy, 1).image, dpi), PageTexture::kWorn);
    EXPECT_FALSE(PageIsKnownClean());
    EXPECT_EQ(texture(Worn(text, {.blur = 3, .spread = 1}, 1).image, dpi), PageTexture::kRough);
  }
  // Nothing to look at, and the smallest speck there is.
  testkit::PageImage speck(2000, 2000);
  EXPECT_EQ(texture(speck, 300), PageTexture::kClean);
  speck.Set(1000, 1000);
  EXPECT_EQ(texture(speck, 300), PageTexture::kRough);
  // There is no fixture to clean up, so the last result is dropped here.
  TextureStateReset();
}

}  // namespace
}  // namespace dorvane
