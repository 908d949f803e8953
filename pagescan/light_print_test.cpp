/*
 * Draws pages with testkit, turns some of their boxes dark, and checks what becomes of them. Most
 * tests go through WrongPixels, which runs TurnLightPrint on a page in 1 bit and counts the pixels
 * that differ from the page expected: the words before they were inverted, or the page itself
 * where nothing may change. The last two paint dark pages in grey and ask MakePageScan whether it
 * took them for a sheet on a table or found photographs there.
 */
#include "pagescan/light_print.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <random>
#include <string>
#include <utility>

#include "pagescan/page_scan.h"
#include "testkit/pix.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::ToPix;

// TurnLightPrint derives its limits from this: light shapes lower than 10 pixels don't count as
// letters, and ink thinner than 6 is no solid area.
constexpr double kLetterHeight = 20;  // of the print at 300 dpi

// The pixels that turning changes so that they differ from `expected`.
int WrongPixels(const PageImage& page, const PageImage& expected) {
  // Turning works in place on this Pix. The image stays as it was, so a caller may pass the same
  // one as `page` and `expected`.
  const PixPointer turned = ToPix(page);
  TurnLightPrint(turned.get(), kLetterHeight);
  l_int32 wrong = 0;
  // The exclusive or keeps ink that is missing as well as ink that is too much.
  pixCountPixels(Checked(pixXor(nullptr, turned.get(), ToPix(expected).get())).get(), &wrong,
                 nullptr);
  return wrong;
}

// The right column and the bottom row belong to the box. Ink becomes paper and paper ink, so dark
// words turn into light ones on a dark box.
void Invert(PageImage* page, const Rect& box) {
  for (int y = box.top; y <= box.bottom; ++y) {
    for (int x = box.left; x <= box.right; ++x) page->Set(x, y, !page->Get(x, y));
  }
}

Rect Grown(Rect box, int by) {
  return {box.left - by, box.top - by, box.right + by, box.bottom + by};
}

TEST(LightPrint, WordsOfSmallDarkBoxesBecomeInk) {
  const testkit::TextPage words = testkit::DrawText("Choose     $ 2,291.20     OK     gypsy");
  PageImage page = words.image;
  const std::vector<Rect> boxes = words.Boxes(&testkit::TrueChar::word);
  // The indices below rely on five words: the dollar sign and the amount are words 1 and 2, and
  // stay dark on white between the boxes.
  ASSERT_EQ(boxes.size(), 5u);
  for (const size_t dark : {0, 3, 4}) Invert(&page, Grown(boxes[dark], 10));
  EXPECT_EQ(WrongPixels(page, words.image), 0);
}

// A descender may come so close to the edge that a rule is as thick as what is left below it.
TEST(LightPrint, WordsMayStandCloseToTheEdgeOfTheirBox) {
  const testkit::TextPage words = testkit::DrawText("Locks and hinges");
  PageImage page = words.image;
  Rect box = Grown(words.Boxes(&testkit::TrueChar::line).front(), 12);
  // Leaves 12 - 8 = 4 rows below the line, fewer than the 6 that ink needs to pass for solid.
  box.bottom -= 8;
  Invert(&page, box);
  EXPECT_EQ(WrongPixels(page, words.image), 0);
}

// The rules of the table may be thick.
TEST(LightPrint, WordsOfATablesDarkHeadBecomeInk) {
  // Allows for ten rows of each of the four rules, 200 pixels in all, where they meet the head.
  constexpr int kRule = 5, kColumns = 4, kMostAtEdge = 10 * kColumns * kRule;
  const testkit::TextPage words = testkit::DrawPage({.width = 240, .height = 120},
                                                    {{.runs = {{"Winter    Copper    Magnet"}}}});
  const Rect head = {20, 50, words.image.width - 20, 150};
  PageImage expected = words.image, page = words.image;
  Invert(&page, head);
  // The rules go into both images, since they have to outlast the head that they hang on.
  for (PageImage* const table : {&expected, &page}) {
    for (int column = 0; column < kColumns; ++column) {
      // Dividing by one less than the number of rules puts the first at the left end of the head
      // and the last at its right end.
      const int left = head.left + column * (head.Width() - kRule) / (kColumns - 1);
      table->Fill({left, head.bottom + 1, left + kRule - 1, 400});
    }
    table->Fill({head.left, 300, head.right, 300 + kRule - 1});
  }
  EXPECT_LE(WrongPixels(page, expected), kMostAtEdge);
}

TEST(LightPrint, AllElseStays) {
  const auto print = [](const std::string& text, double points, double weight = 0) {
    testkit::TextRun run = {text, {.points = points, .weight = weight}};
    return testkit::DrawPage({.width = 240, .height = 240}, {{.runs = {run}}}).image;
  };
  const Rect box = {100, 300, 499, 419};

  PageImage table = print("Table", 10), barcode = table, photograph = table;
  for (PageImage* page : {&table, &barcode, &photograph}) page->Fill(box);
  // Four cells in each of two rows, with 10 pixels of ink between them. A cell has 85 x 45 = 3825
  // light pixels, less 51 x 23 = 1173 for the bar in it. Eight make 21216, or 44 percent of the
  // box's 48000, and LineHeightOfPrint takes no more than 40 for print.
  for (int left = 110; left < 490; left += 95) {
    table.Fill({left, 310, left + 84, 354}, false);
    table.Fill({left, 365, left + 84, 409}, false);
    table.Fill({left + 10, 318, left + 60, 340});
    table.Fill({left + 10, 373, left + 60, 395});
  }
  // These 27 bars of 6 x 100 take only 34 percent of the box, but fill the rectangles around them
  // wholly, where print may fill 75 percent.
  for (int left = 110; left < 480; left += 14) barcode.Fill({left, 310, left + 5, 409}, false);
  // The seed is fixed, and the standard lays down what this generator yields, so the spots are the
  // same in each run.
  std::mt19937 random(1);
  for (int spot = 0; spot < 60; ++spot) {
    // Spots reach from 105 to 488 across and from 305 to 409 down, so they are holes in the box
    // and never cut its edge.
    const int x = 105 + static_cast<int>(random() % 360);
    const int y = 305 + static_cast<int>(random() % 85);
    photograph.Fill({x, y, x + 5 + static_cast<int>(random() % 20), y + 20}, false);
  }

  // The panel is 381 rows high. TurnLightPrint leaves alone what is more than five times as high
  // as its highest line, and letters of 10 points are far from the 76 rows needed.
  PageImage panel = print("A panel", 10);
  Invert(&panel, {20, 20, 400, 400});

  const struct {
    const char* name;
    PageImage page;
  } kCases[] = {
      {"table with thick rules", table},
      {"barcode in a frame", barcode},
      {"dark photograph", photograph},
      {"high panel", panel},
      {"large letters", print("B8Og", 72, 4)},
      {"letters joined by heavy ink", print("Ragged edges agree", 18, 1.5)},
  };
  for (const auto& [name, page] : kCases) EXPECT_EQ(WrongPixels(page, page), 0) << name;
}

void WriteLight(const std::string& text, int32_t left, int32_t top, Pix* page) {
  const testkit::TextRun run = {
      text, {.font = testkit::InstalledFont("Liberation Sans"), .points = 15, .weight = 0.3}};
  const testkit::TextPage words =
      testkit::DrawPage({.width = 150, .height = 24, .margin = 2, .dpi = 72}, {{.runs = {run}}});
  // Only the pixels under the letters become 240, so the ground shows between them. `left` and
  // `top` place the corner of the drawn page, not of its first letter.
  pixSetMaskedGeneral(page, ToPix(words.image).get(), 240, left, top);
}

// Every other row of a table has a lighter ground, and looks like a sheet on something black.
TEST(LightPrint, DarkPagesStayWhole) {
  constexpr int32_t kLeft = 120, kTop = 120, kWidth = 780, kRow = 32, kRows = 27;
  // pixCreate sets all pixels to 0, so the page is black where nothing is painted.
  PixPointer page = Checked(pixCreate(1240, 1754, 8));
  for (int32_t row = 0; row < kRows; ++row) {
    const int32_t top = kTop + kRow * row;
    if (row % 2 == 1) FillBox(page.get(), {kLeft, top, kWidth, kRow}, 20);
    int32_t left = kLeft + 17;
    for (const char* const cell : {"Winter", "2011-07-10", "15.04.2013", "chapter"}) {
      WriteLight(cell, left, top + 4, page.get());
      left += kWidth / 4;
    }
  }
  EXPECT_FALSE(MakePageScan(std::move(page)).place.has_value());
}

// With a strip of white below it, one looks like a photograph on paper.
TEST(LightPrint, DarkSlidesAreNoPhotographs) {
  constexpr int32_t kWidth = 640, kFoot = 380, kStep = 79;
  PixPointer slide = Checked(pixCreate(kWidth, 530, 8));
  pixSetAllArbitrary(slide.get(), UINT8_MAX);
  // Leaves 90 of the 530 rows white at the foot.
  FillBox(slide.get(), {0, 0, kWidth, 440}, 34);
  WriteLight("Ferry per ferry", 260, 0, slide.get());
  for (int32_t mark = 0; mark < 6; ++mark) {
    WriteLight(std::to_string(400 * mark), 20, 370 - 66 * mark, slide.get());
  }
  int32_t left = 85, year = 2015;
  for (const int32_t height : {257, 286, 323, 263, 248, 38, 41}) {
    // Bars stand on row 380 and grow upwards, 47 wide with 32 between them. Odd years are 134,
    // even ones 119, both well above the ground of 34.
    FillBox(slide.get(), {left, kFoot - height, 47, height}, year % 2 == 0 ? 119 : 134);
    // The year moves on only here, after the grey of its bar has been chosen.
    WriteLight(std::to_string(year++), left, kFoot + 5, slide.get());
    left += kStep;
  }
  EXPECT_TRUE(MakePageScan(std::move(slide)).photographs.empty());
}

}  // namespace
}  // namespace dorvane
