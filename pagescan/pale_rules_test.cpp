/*
 * Draws small grey pages with known rules, runs RemovePaleRules on them in place, and counts the
 * pixels that differ from what should be left. What should be left is a copy taken beforehand,
 * blank paper, or the same page drawn without its rules. Rules that should stay must keep every
 * pixel, as half a rule is worse than a whole one. The greys and lengths sit close to the limits
 * in pale_rules.cpp, so a change of those may need new numbers here.
 */
#include "pagescan/pale_rules.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

#include "pagescan/page_scan.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// Words between the lines of a spreadsheet.
PixPointer Cells(int line_grey) {
  constexpr int kRowHeight = 20, kColumnWidth = 150;
  const testkit::GreyImage words =
      testkit::DrawPage(
          {.width = 300, .margin = 8, .dpi = 96},
          {{.runs = {{"Lily  H14  glyph\nTill  114  Ely\nHilly  1  fly\nIll  471  lily"}},
            .line_spacing = 1.5}})
          .ink;
  PixPointer page(pixCreate(words.width, words.height, 8));
  for (int y = 0; y < words.height; ++y) {
    for (int x = 0; x < words.width; ++x) {
      // The first upright is at x = 2, the first column that RemovePaleRules looks at, as it needs
      // two pixels on either side.
      const bool is_line = y % kRowHeight == 7 || x % kColumnWidth == 2;
      pixSetPixel(page.get(), x, y, std::min(is_line ? line_grey : 255, 255 - words.Row(y)[x]));
    }
  }
  return page;
}

// Walks the size of `a`, so both pictures should be equally large.
int DifferentPixels(Pix* a, Pix* b) {
  int count = 0;
  for (int y = 0; y < pixGetHeight(a); ++y) {
    for (int x = 0; x < pixGetWidth(a); ++x) {
      l_uint32 in_a = 0, in_b = 0;
      pixGetPixel(a, x, y, &in_a);
      pixGetPixel(b, x, y, &in_b);
      count += in_a != in_b;
    }
  }
  return count;
}

TEST(PaleRules, OnlyTheyGo) {
  const PixPointer words = Cells(255);
  const PixPointer untouched(pixCopy(nullptr, words.get()));
  RemovePaleRules(words.get());
  EXPECT_EQ(DifferentPixels(words.get(), untouched.get()), 0);

  const PixPointer ruled = Cells(212);
  // Shows that rules were drawn at all; without it, the next check could pass on a page that has
  // none. At 212 they are 43 darker than the paper, between the 12 and 90 that make a pale rule.
  EXPECT_GT(DifferentPixels(ruled.get(), untouched.get()), 500);
  RemovePaleRules(ruled.get());
  EXPECT_LT(DifferentPixels(ruled.get(), untouched.get()), 50) << "ends and crossings";

  // 255 - 60 = 195 is more than 90, so these count as print.
  const PixPointer printed = Cells(60);
  const PixPointer before(pixCopy(nullptr, printed.get()));
  RemovePaleRules(printed.get());
  EXPECT_EQ(DifferentPixels(printed.get(), before.get()), 0);
}

// The uprights of a frame around a link are no longer than letters.
TEST(PaleRules, LowFramesGoAsAWholeOrStay) {
  // The uprights, 28 high, are below the 60 that RemoveRule asks for, and go only as short sides
  // of the long rules. At a thickness of 3, the outer rows have the rule itself two pixels away
  // and do not stand out, and the middle one is thick.
  for (const int thickness : {1, 2, 3}) {
    SCOPED_TRACE(thickness);
    const PixPointer page = Checked(pixCreate(300, 60, 8));
    pixSetAllArbitrary(page.get(), 255);
    const PixPointer paper = Checked(pixCopy(nullptr, page.get()));
    for (int i = 0; i < thickness; ++i) {
      Box* frame = boxCreate(40 + i, 15 + i, 200 - 2 * i, 28 - 2 * i);
      pixRenderBoxArb(page.get(), frame, 1, 200, 200, 200);
      boxDestroy(&frame);
    }
    const PixPointer framed = Checked(pixCopy(nullptr, page.get()));
    RemovePaleRules(page.get());
    EXPECT_EQ(DifferentPixels(page.get(), (thickness > 2 ? framed : paper).get()), 0);
  }
}

TEST(PaleRules, ThoseThatSlopeStayWhole) {
  constexpr int kStep = 100;  // pixels in each row
  const PixPointer page = Checked(pixCreate(700, 60, 8));
  pixSetAllArbitrary(page.get(), 255);
  // The inner pieces are 100 long, enough to be removed on their own. The one in row 21 ends at x
  // = 199; from x = 203 on, row 22 has all of the 32 pixels looked at, so it slopes.
  for (int x = 50; x < 650; ++x) pixSetPixel(page.get(), x, 20 + x / kStep, 200);
  const PixPointer before = Checked(pixCopy(nullptr, page.get()));
  RemovePaleRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
}

// On a scan, the middle of an upright may be as even as that of a screen's.
TEST(PaleRules, ThoseWhoseEdgesChangeStayWhole) {
  constexpr int kLength = 180;
  const PixPointer page = Checked(pixCreate(60, 300, 8));
  pixSetAllArbitrary(page.get(), 235);
  for (int y = 0; y < kLength; ++y) {
    // The middle is 75 darker than its ground and even all along, so only the edges can save it.
    // They change by one grey in four pixels, and few of them stay within 6 greys of the pixel
    // looked at.
    pixSetPixel(page.get(), 29, 50 + y, 180 + 45 * y / kLength);
    pixSetPixel(page.get(), 30, 50 + y, 160);
    pixSetPixel(page.get(), 31, 50 + y, 225 - 45 * y / kLength);
  }
  const PixPointer before(pixCopy(nullptr, page.get()));
  RemovePaleRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
}

TEST(PaleRules, LettersThatEndOnThemStayWhole) {
  constexpr int kRow = 50, kHeight = 9, kRule = 215;
  const auto stems_at = [](int rule_grey) {
    PixPointer page = Checked(pixCreate(400, 100, 8));
    pixSetAllArbitrary(page.get(), 255);
    for (int x = 20; x < 380; ++x) pixSetPixel(page.get(), x, kRow, rule_grey);
    for (int x = 100; x < 140; x += 5) {
      for (int y = 0; y < kHeight; ++y) {
        // Four stems hang from the rule and four stand on it. Where they meet it they are 215 - 30
        // = 185 darker than the rule, far more than 40, and are left when it is cleared.
        pixSetPixel(page.get(), x, x < 120 ? kRow + y : kRow - y, 30);
      }
    }
    return page;
  };
  const PixPointer ruled = stems_at(kRule);
  RemovePaleRules(ruled.get());
  EXPECT_EQ(DifferentPixels(ruled.get(), stems_at(255).get()), 0);
}

TEST(PaleRules, DarkAndBlurredOnesKeepTheirPaleEdges) {
  // Greys from top to bottom across four rules. In the first, the upper 34 is only 77 darker than
  // the 111 two rows below, but 221 darker than the paper three rows above, so it is dark. In the
  // last, 3 * (245 - 222) = 69 exceeds 245 - 200 = 45, so it is blurred.
  constexpr int kGreys[][6] = {{177, 34, 34, 111, 255, 255},
                               {111, 34, 34, 34, 111, 255},
                               {227, 34, 34, 34, 34, 177},
                               {245, 222, 200, 222, 245, 255}};
  const PixPointer page(pixCreate(400, 100, 8));
  pixSetAllArbitrary(page.get(), 255);
  int top = 20;
  for (const auto& greys : kGreys) {
    for (const int grey : greys) {
      for (int x = 50; x < 350; ++x) pixSetPixel(page.get(), x, top, grey);
      ++top;
    }
    top += 15;
  }
  const PixPointer before(pixCopy(nullptr, page.get()));
  RemovePaleRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
}

// As browsers draw a table with a border: each cell has a frame of its own that looks carved.
TEST(PaleRules, CarvedFramesGoAsAWhole) {
  // Pale sides are 255 - 168 = 87 darker than the paper, just within 90. The dark side of the next
  // cell is 4 pixels further on, the widest gap at which it is still looked for.
  constexpr int kCellWidth = 40, kCellHeight = 20, kApart = 3, kDarkSide = 84, kPaleSide = 168;
  const PixPointer table(pixCreate(6 * (kCellWidth + kApart), 6 * (kCellHeight + kApart), 8));
  int sides = 0;
  for (int y = 0; y < pixGetHeight(table.get()); ++y) {
    for (int x = 0; x < pixGetWidth(table.get()); ++x) {
      const int column = x % (kCellWidth + kApart) - kApart,
                row = y % (kCellHeight + kApart) - kApart;
      const bool is_cell = column >= 0 && row >= 0;
      const bool is_dark = is_cell && (column == 0 || row == 0);
      const bool is_pale = is_cell && (column == kCellWidth - 1 || row == kCellHeight - 1);
      sides += is_dark || is_pale;
      pixSetPixel(table.get(), x, y, is_dark ? kDarkSide : is_pale ? kPaleSide : 255);
    }
  }
  const std::vector<uint8_t> bits = MakePageScan(Checked(pixCopy(nullptr, table.get()))).bits;
  EXPECT_LT(std::ranges::count_if(bits, [](uint8_t byte) { return byte != 0; }),
            std::ssize(bits) / 20);
  const PixPointer paper(pixCreateTemplate(table.get()));
  pixSetAllArbitrary(paper.get(), 255);
  RemovePaleRules(table.get());
  // The dark sides at the top and left have no pale ones near them, and the last row and column
  // are too close to the edge to be looked at.
  EXPECT_LT(DifferentPixels(table.get(), paper.get()), sides / 5) << "only at the edge";
}

}  // namespace
}  // namespace dorvane
