/*
 * Checks RestoredPrint() on text drawn by the test font and thinned until its letters fall apart,
 * on pages all white or all black, and through MakePageScan(), which is to restore just pages with
 * print that is too small. Success is judged by the number of separate shapes and by the ink that
 * both pictures share, as the result needn't match the print pixel by pixel.
 */
#include "pagescan/restored_print.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <string>
#include <utility>

#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
#include "testkit/font.h"
#include "testkit/page_image.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::GreyImage;
using testkit::PageImage;

constexpr int kMargin = 8;

PixPointer ToPix(const PageImage& image) {
  PixPointer pix = Checked(pixCreate(image.width, image.height, 1));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) pixSetPixel(pix.get(), x, y, image.Get(x, y));
  }
  return pix;
}

// At twice the resolution, and as a scanner has it that takes no notice of thin strokes.
struct Print {
  PixPointer printed, thin;
};

// The text is drawn once, at twice the resolution. Each 2 by 2 pixels are then averaged into one,
// so that `printed` is twice as wide and high as `thin` and can be compared with what is restored
// from it.
Print DrawPrint(const std::u32string& text, double em, int least_ink) {
  constexpr double kPointsPerInch = 72;
  testkit::Font font({.points = kPointsPerInch}, 2 * em);
  GreyImage fine = font.Draw(text, 2 * kMargin).ink;
  GreyImage coarse(fine.width / 2, fine.height / 2);
  for (int y = 0; y < coarse.height; ++y) {
    for (int x = 0; x < coarse.width; ++x) {
      const uint8_t *const upper = fine.Row(2 * y) + 2 * x, *const lower = upper + fine.width;
      coarse.Row(y)[x] = static_cast<uint8_t>((upper[0] + upper[1] + lower[0] + lower[1]) / 4);
    }
  }
  return {ToPix(fine.Threshold()), ToPix(coarse.Threshold(least_ink))};
}

TEST(RestoredPrint, BringsHairlinesBack) {
  // Three black pixels of four give 191 and stay, while two give 127 and vanish, and with them
  // strokes that fill half a pixel.
  constexpr int kThinScan = 185;  // of 255
  for (const double em : {17.0, 21.0, 27.0}) {
    SCOPED_TRACE(em);
    const std::u32string text = U"one hundred men moved the stone";
    const Print print = DrawPrint(text, em, kThinScan);
    const size_t letters = ShapeBoxes(print.printed.get()).size();
    const size_t pieces = ShapeBoxes(print.thin.get()).size();
    // Unless the scan has broken many letters, the test would show nothing.
    ASSERT_GT(pieces, letters * 3 / 2);
    const PixPointer restored = RestoredPrint(print.thin.get());
    // At least half of the surplus pieces must be gone: of 26 letters in 50 pieces, fewer than 38
    // may remain.
    EXPECT_LT(ShapeBoxes(restored.get()).size(), (letters + pieces) / 2);

    // It isn't just more ink: most of it stands where the print has some.
    const PixPointer missing = Checked(pixSubtract(nullptr, print.printed.get(), restored.get()));
    // Less than a fifth of the print's pixels may be white in the restored picture.
    EXPECT_LT(5 * CountPixels(missing.get()), CountPixels(print.printed.get()));
  }
}

TEST(RestoredPrint, PaperStaysWhiteAndInkMayReachAllEdges) {
  // One pixel alone, odd sides with a row just over one word of 32 pixels, and rows that fill two
  // words exactly.
  for (const auto& [width, height] : {std::pair(1, 1), {33, 5}, {64, 40}}) {
    SCOPED_TRACE(width);
    const PixPointer page = Checked(pixCreate(width, height, 1));
    EXPECT_EQ(CountPixels(RestoredPrint(page.get()).get()), 0);
    pixSetAll(page.get());
    const PixPointer black = RestoredPrint(page.get());
    EXPECT_EQ(pixGetWidth(black.get()), 2 * width);
    EXPECT_EQ(pixGetHeight(black.get()), 2 * height);
  }
}

// At 300 dpi, even footnotes have pixels enough.
TEST(RestoredPrint, PagesWithAPartInSmallPrintAreRestored) {
  struct Case {
    int dpi;
    double points, footnote;
    bool is_restored;
  };
  for (const auto& [dpi, points, footnote, is_restored] :
       {Case{200, 12, 12, false}, {200, 12, 7, true}, {300, 12, 6, false}}) {
    // The sums 212, 207 and 306 differ, so each tells its case.
    SCOPED_TRACE(dpi + footnote);
    std::string text;
    // The body takes these nine lines twice and the footnote once, so a third of the lines are
    // small.
    for (int line = 0; line < 9; ++line) text += "When it is very late, few people wait here.\n";
    const testkit::TextPage page = testkit::DrawPage(
        {.margin = 20, .dpi = dpi},
        {{.runs = {{text + text, {.points = points}}, {text, {.points = footnote}}}}});
    PixPointer ink = ToPix(page.image);
    // ToPix() sets no resolution, and the cases differ in it. A footnote of 7 points has about 19
    // pixels to the em at 200 dpi, one of 6 points has 25 at 300.
    pixSetResolution(ink.get(), dpi, dpi);
    EXPECT_EQ(MakePageScan(std::move(ink)).x_scale, is_restored ? 2 : 1);
  }
}

}  // namespace
}  // namespace dorvane
