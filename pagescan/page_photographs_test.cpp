/*
 * Checks which parts of a page PagePhotographs turns into paper and which it leaves. The tests
 * draw a grey page, build the object from it, and let LeavePrintAlone() paint on a second picture,
 * mostly the same page after EvenlyLit(). They then count the boxes that were blanked, or compare
 * the dark pixels that remain with the ink that was drawn. The pages cover both kinds of mistake:
 * photographs that stay as ink, and print, shade or large letters that are wiped out.
 */
#include "pagescan/page_photographs.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "pagescan/even_light.h"
#include "testkit/font.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// The shorter side is under 1000 pixels, so a page in which the search at a quarter of the size
// finds nothing is searched again at half.
constexpr int32_t kWidth = 600, kHeight = 420;

PixPointer InkOf(const testkit::TextPage& page) {
  const testkit::PageImage& drawn = page.image;
  PixPointer ink = Checked(pixCreate(drawn.width, drawn.height, 1));
  for (int32_t y = 0; y < drawn.height; ++y) {
    for (int32_t x = 0; x < drawn.width; ++x) pixSetPixel(ink.get(), x, y, drawn.Get(x, y));
  }
  return ink;
}

// At 72 dots an inch a point is a pixel, so `pixels` can be given as points. The page is as large
// as that of Photograph(), and the two can be laid over each other.
PixPointer Words(const std::string& lines, double pixels) {
  return InkOf(testkit::DrawPage({.width = kWidth, .height = kHeight, .margin = 60, .dpi = 72},
                                 {{.runs = {{lines, {.points = pixels}}}}}));
}

// Hills, with some grain, on a page with a white margin.
PixPointer Photograph() {
  constexpr int32_t kMargin = 30;
  uint32_t grain = 1;
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAll(page.get());
  for (int32_t y = kMargin; y < kHeight - kMargin; ++y) {
    for (int32_t x = kMargin; x < kWidth - kMargin; ++x) {
      // Greys run from 95 to 165 before the grain, all of them well darker than the margin.
      const double hills = 35 * std::sin(x / 70.0) * std::cos(y / 45.0 + x / 120.0);
      // The number wraps around at 32 bits and starts from 1, so the grain is the same in every
      // run. Its top three bits add 0 to 7.
      grain = grain * 1'103'515'245 + 12'345;
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(130 + hills + grain / 0x20000000));
    }
  }
  return page;
}

// The photographs are looked for in the page as it was, but painted over in the evened copy, and
// the ink is what is still dark there.
PixPointer InkLeft(Pix* grey) {
  const PagePhotographs photographs(grey);
  const PixPointer even = EvenlyLit(grey, LightOf(grey));
  photographs.LeavePrintAlone(even.get());
  return DarkerThan(even.get(), kPaper * 2 / 3);
}

int64_t Differences(Pix* a, Pix* b) {
  return CountPixels(Checked(pixXor(nullptr, a, b)).get());
}

// Edges and grain have to go as well: a single dark pixel left over fails this.
TEST(PagePhotographs, AreNoInk) {
  EXPECT_EQ(CountPixels(InkLeft(Photograph().get()).get()), 0);
}

TEST(PagePhotographs, GroundsOfPrintAreNone) {
  const PixPointer page = Photograph(), even = EvenlyLit(page.get(), LightOf(page.get()));
  const PixPointer before = Checked(pixCopy(nullptr, even.get()));
  PagePhotographs photographs(page.get());
  // Each half has more than half of its own area on the photograph, so both count. Either covers
  // only about half of the photograph, 540 * 180 of 540 * 360 pixels, which isn't more than half;
  // it takes the two together to drop it.
  photographs.LeaveOut({{0, 0, kWidth, kHeight / 2}, {0, kHeight / 2, kWidth, kHeight / 2}});
  EXPECT_TRUE(photographs.LeavePrintAlone(even.get()).empty());
  l_int32 is_same = 0;
  pixEqual(even.get(), before.get(), &is_same);
  EXPECT_TRUE(is_same);
}

TEST(PagePhotographs, MayStandOnAGroundOfPrint) {
  const PixPointer page = Photograph(), even = EvenlyLit(page.get(), LightOf(page.get()));
  PagePhotographs photographs(page.get());
  // This ground covers the photograph entirely, but twice the shared 540 * 360 pixels is still
  // less than its own 600 * 1260, so it's taken for a panel on which the photograph stands.
  photographs.LeaveOut({{0, 0, kWidth, 3 * kHeight}});
  EXPECT_EQ(photographs.LeavePrintAlone(even.get()).size(), 1U);
}

// As much of it is alike as of a panel.
TEST(PagePhotographs, MayShowMuchSky) {
  const PixPointer page = Photograph();
  // The sky takes 140 of 360 rows and is lighter than all hills, which end at 172. So the grey at
  // 90 percent is 190 while that at 10 percent lies in the hills, too far apart for a plain
  // ground.
  FillBox(page.get(), {30, 30, kWidth - 60, kHeight / 3}, 190);
  const PixPointer even = EvenlyLit(page.get(), LightOf(page.get()));
  EXPECT_EQ(PagePhotographs(page.get()).LeavePrintAlone(even.get()).size(), 1u);
  EXPECT_EQ(CountPixels(DarkerThan(even.get(), kPaper * 2 / 3).get()), 0);
}

// They leave no place free between photographs that are close together.
TEST(PagePhotographs, SmallCaptionsPartThem) {
  constexpr int32_t kTop = 203, kHigh = 16;
  const PixPointer page = Photograph();
  // A white strip across the photograph, just high enough for the caption, whose ink starts two
  // rows into it.
  pixRasterop(page.get(), 0, kTop, kWidth, kHigh, PIX_SET, nullptr, 0, 0);
  const PixPointer caption = Words("The old quay at low tide, seen from the mill", 12);
  const int32_t top = ShapeBoxes(caption.get())[0].top;
  pixSetMaskedGeneral(page.get(), caption.get(), 0, 0, kTop + 2 - top);
  const PixPointer even = EvenlyLit(page.get(), LightOf(page.get()));
  EXPECT_EQ(PagePhotographs(page.get()).LeavePrintAlone(even.get()).size(), 2u);
}

// The light of its ground goes on over them.
TEST(PagePhotographs, CaptionsRightUnderThemKeepTheirHeads) {
  // The photograph ends at row 389, which leaves three white rows above the caption.
  constexpr int32_t kTop = kHeight - 27, kHead = 4;
  const PixPointer page = Photograph(), even = Checked(pixCreateTemplate(page.get()));
  const PixPointer words = Words("The old quay at low tide, seen from the mill", 16);
  const PixPointer caption = Checked(pixCreate(kWidth, kHeight, 1));
  pixRasterop(caption.get(), 0, kTop, kWidth, kHeight - kTop, PIX_SRC, words.get(), 0,
              ShapeBoxes(words.get())[0].top);
  pixSetMaskedGeneral(page.get(), caption.get(), 0, 0, 0);
  pixSetAllArbitrary(even.get(), kPaper);
  pixSetMaskedGeneral(even.get(), caption.get(), 0, 0, 0);
  // Wipes the top four rows of the letters, as if the light of the photograph had been evened
  // across them. `page` still has them, and LeavePrintAlone() must bring them back from there.
  FillBox(even.get(), {0, kTop, kWidth, kHead}, kPaper);
  PagePhotographs(page.get()).LeavePrintAlone(even.get());
  // Nothing may differ: neither lost heads nor remains of the photograph.
  EXPECT_EQ(Differences(DarkerThan(even.get(), kPaper / 2).get(), caption.get()), 0);
}

TEST(PagePhotographs, CaptionsCloseToAskewOnesStayWhole) {
  constexpr int32_t kTop = kHeight - 26;  // a few pixels below
  const PixPointer words = Words("The old quay at low tide, seen from the mill", 16);
  const PixPointer caption = Checked(pixCreate(kWidth, kHeight, 1));
  pixRasterop(caption.get(), 0, kTop, kWidth, kHeight - kTop, PIX_SRC, words.get(), 0,
              ShapeBoxes(words.get())[0].top);
  // In radians: at 0.025 the ends of the page, 300 pixels from its middle, move by 7.5 pixels,
  // more than the gap above the caption.
  for (const l_float32 slope : {-0.025f, -0.01f, 0.01f, 0.025f}) {
    SCOPED_TRACE(slope);
    const PixPointer page = Photograph();
    pixSetMaskedGeneral(page.get(), caption.get(), 0, 0, 0);
    const PixPointer askew =
        Checked(pixVShear(nullptr, page.get(), kWidth / 2, slope, L_BRING_IN_WHITE));
    // The caption is sheared just as the page was, so that what is compared differs only by what
    // the photograph did to it.
    const PixPointer expected =
        Checked(pixVShear(nullptr, caption.get(), kWidth / 2, slope, L_BRING_IN_WHITE));
    EXPECT_LT(Differences(InkLeft(askew.get()).get(), expected.get()),
              CountPixels(expected.get()) / 50);
  }
}

TEST(PagePhotographs, AListingOnADarkScreenIsNone) {
  const PixPointer text =
      InkOf(testkit::DrawText("def main(args):\n    total = 0\n    for name in args:\n"
                              "        total += len(name)\n    return total\n",
                              {.font = testkit::InstalledFont("DejaVu Sans Mono"), .points = 10}));
  // Paper becomes 48 and ink 255, so the letters are light on a dark ground that is one grey
  // throughout.
  const PixPointer screen = Checked(pixConvert1To8(nullptr, text.get(), 48, 255));
  // The evened page has the letters dark on light, while the photographs are looked for in the
  // dark screen. The ground must be found plain there, or the listing would be painted over.
  const PixPointer dark_on_light = Checked(pixInvert(nullptr, screen.get()));
  const PixPointer even = EvenlyLit(dark_on_light.get(), LightOf(dark_on_light.get()));
  PagePhotographs(screen.get()).LeavePrintAlone(even.get());
  EXPECT_EQ(Differences(DarkerThan(even.get(), kPaper / 2).get(), text.get()), 0);
}

TEST(PagePhotographs, TextReachesIntoTheCornersOfRoundOnes) {
  // The circle just fits the height of the photograph, from row 30 to 390. The corners that must
  // be empty are an eighth of its box, 45 pixels; their innermost point is 135 pixels from the
  // middle both ways, or 191 in all, and so outside.
  constexpr int32_t kRadius = 180;
  const PixPointer page = Photograph();
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      if (std::hypot(x - kWidth / 2, y - kHeight / 2) > kRadius) {
        pixSetPixel(page.get(), x, y, kPaper);
      }
    }
  }
  // It starts left of the circle's box and ends in the upper left corner of that box, where
  // painting the whole box would wipe it out.
  const PixPointer text = Words("Set around", 20);
  pixSetMaskedGeneral(page.get(), text.get(), 0, 0, 0);
  EXPECT_LT(Differences(InkLeft(page.get()).get(), text.get()), CountPixels(text.get()) / 10);
}

// It has as many greys as a photograph, and no white paper either.
PixPointer SheetInTheShade() {
  PixPointer sheet = Checked(pixCreate(kWidth, kHeight, 8));
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // From 90 in one corner to 217 in the opposite one.
      pixSetPixel(sheet.get(), x, y, static_cast<l_uint32>(90 + (x + y) / 8));
    }
  }
  return sheet;
}

TEST(PagePhotographs, TextOnASheetInTheShadeStays) {
  std::string lines, receipt;
  for (int i = 0; i < 12; ++i) {
    lines += "Letters that stand in the shade are print\n";
    // Short words far apart hardly form rows, so they are counted with a lower limit, which asks
    // for more than 100 letters. These are 17 a line without the points, 204 in all.
    receipt += "Tea      2.40      Milk      1.15      Salt\n";
  }
  const PixPointer sheet = SheetInTheShade();
  for (const std::string& text : {lines, receipt}) {
    const PixPointer with_text = Checked(pixCopy(nullptr, sheet.get()));
    pixSetMaskedGeneral(with_text.get(), Words(text, 20).get(), 30, 0, 0);
    // A quarter turn sets the lines upright, and the shapes have to be flipped before rows can be
    // counted.
    for (const int32_t turns : {0, 1}) {
      SCOPED_TRACE(text.substr(0, 10) + std::to_string(turns));
      const PixPointer turned = Checked(pixRotateOrth(with_text.get(), turns));
      const PixPointer even = EvenlyLit(turned.get(), LightOf(turned.get()));
      const PixPointer before = Checked(pixCopy(nullptr, even.get()));
      PagePhotographs(turned.get()).LeavePrintAlone(even.get());
      l_int32 is_same = 0;
      pixEqual(even.get(), before.get(), &is_same);
      // The whole evened page has to be untouched, not just its ink.
      EXPECT_TRUE(is_same);
    }
  }
}

TEST(PagePhotographs, TextBesideTheScrapsOfAPictureStays) {
  constexpr int32_t kScrap = 5, kStep = 8, kLower = 3;  // than the one beside it
  const PixPointer sheet = SheetInTheShade();
  const PixPointer words =
      Words("Have you seen our grey cat with a torn ear?\nPlease call Ruth", 20);
  pixSetMaskedGeneral(sheet.get(), words.get(), 30, 0, 0);
  // There are 300 scraps against 48 letters. Text needs more than a tenth of all shapes in rows,
  // here 35 of 348, so it's kept as long as the scraps don't hide the letters.
  for (int32_t column = 0; column < 20; ++column) {
    for (int32_t row = 0; row < 15; ++row) {
      // Neighbours start 0, 3, 6, 1, 4 and so on pixels lower, so that no row of scraps looks like
      // a line of letters.
      const int32_t lower = column * kLower % kStep;
      FillBox(sheet.get(), {180 + column * kStep, 220 + row * kStep + lower, kScrap, kScrap}, 30);
    }
  }
  const PixPointer even = EvenlyLit(sheet.get(), LightOf(sheet.get()));
  EXPECT_TRUE(PagePhotographs(sheet.get()).LeavePrintAlone(even.get()).empty());
}

// There a photograph on it, and the light that it lies in, are much the same.
TEST(PagePhotographs, AreLookedForOnSheetsThatWereCutOutInEvenLight) {
  // The border makes the sheet 720 by 540 pixels, of which the photograph takes half. Enough white
  // paper is left for the light to count as even.
  const PixPointer scanned = Checked(pixAddBorder(Photograph().get(), 60, 255));
  const PixPointer lit = Checked(pixCopy(nullptr, scanned.get()));
  for (int32_t y = 0; y < pixGetHeight(lit.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(lit.get()); ++x) {
      l_uint32 grey = 0;
      pixGetPixel(lit.get(), x, y, &grey);
      // Darkens the left edge to a third and leaves the right edge at 93 percent: white paper runs
      // from 85 to 237, and no one grey stands for it.
      pixSetPixel(lit.get(), x, y, grey * static_cast<l_uint32>(400 + x) / 1200);
    }
  }
  for (const bool is_lit : {false, true}) {
    SCOPED_TRACE(is_lit);
    const PixPointer even = Checked(pixCopy(nullptr, is_lit ? lit.get() : scanned.get()));
    const PagePhotographs photographs(even.get(), true);
    // In uneven light only what is full of scraps is kept as a photograph, and smooth hills
    // aren't.
    EXPECT_EQ(photographs.LeavePrintAlone(even.get()).size(), is_lit ? 0 : 1);
  }
}

// Its light is no matter where it would be read as hundreds of scraps.
TEST(PagePhotographs, TextureIsNoTextOnAnUnevenlyLitSheet) {
  constexpr int32_t kLeaf = 5, kBetween = 8;  // pixels
  constexpr int32_t kLower = 3;  // than the leaf beside it; letters would stand in rows
  const PixPointer page = Checked(pixCreate(kWidth, 3 * kHeight, 8));
  for (int32_t y = 0; y < 3 * kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // The wood is 540 by 360 pixels with a leaf in each square of 8, so about 3000 scraps, well
      // over the 1000 that are asked for.
      const bool is_wood = x >= 30 && x < kWidth - 30 && y >= 60 && y < kHeight;
      const int32_t in_column = y + kLower * (x / kBetween);
      const bool is_leaf = x % kBetween < kLeaf && in_column % kBetween < kLeaf;
      const double wood = is_leaf ? 10 : 100 + 30 * std::sin(x / 70.0) * std::cos(y / 45.0);
      pixSetPixel(
          page.get(), x, y,
          is_wood ? static_cast<l_uint32>(wood) : 250 - static_cast<l_uint32>(x / 8 + y / 12));
    }
  }
  const PixPointer even = EvenlyLit(page.get(), LightOf(page.get()));
  EXPECT_EQ(PagePhotographs(page.get(), true).LeavePrintAlone(even.get()).size(), 1u);
  EXPECT_EQ(CountPixels(DarkerThan(even.get(), kPaper / 2).get()), 0);
}

// Of a book that lies a little askew. What stands beside it is no part of a photograph.
TEST(PagePhotographs, ShadowOfSpineIsNone) {
  constexpr double kSlope = 0.08, kReach = 90;  // pixels on each side
  const PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // The darkest line moves from column 30 at the top to 63 at the bottom. From there the grey
      // climbs from 60 to 240 within 90 pixels, so the shadow runs to the left edge of the page.
      const double far = std::min(std::abs(x - 30 - kSlope * y) / kReach, 1.0);
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(60 + 180 * far));
    }
  }
  const PixPointer even = Checked(pixCopy(nullptr, page.get()));
  EXPECT_TRUE(PagePhotographs(page.get()).LeavePrintAlone(even.get()).empty());
}

// Their blurred edges have many greys.
TEST(PagePhotographs, AreNoLargeLetters) {
  constexpr int32_t kSide = 1200;
  const PixPointer ink = Checked(pixCreate(kSide, kSide, 1));
  // Draws a ring like a letter O, 65 pixels thick. The order matters, as the smaller disc is cut
  // out of the larger one.
  for (const auto& [radius, operation] : {std::pair{130, PIX_SET}, std::pair{65, PIX_CLR}}) {
    for (int32_t y = -radius; y <= radius; ++y) {
      const auto reach = static_cast<int32_t>(std::sqrt(radius * radius - y * y));
      pixRasterop(ink.get(), 600 - reach, 600 + y, 2 * reach + 1, 1, operation, nullptr, 0, 0);
    }
  }
  const PixPointer page = Checked(pixConvert1To8(nullptr, ink.get(), 255, 60));
  // Each pixel becomes the mean of 9 by 9, which gives the edges their many greys.
  const PixPointer grey = Checked(pixBlockconvGray(page.get(), nullptr, 4, 4));
  // The blur makes some of the edge too light to count, hence nine tenths.
  EXPECT_GT(CountPixels(InkLeft(grey.get()).get()), CountPixels(ink.get()) * 9 / 10);
}

}  // namespace
}  // namespace dorvane
