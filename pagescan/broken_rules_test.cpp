/*
 * Draws a table of figures, with dashed rules or with boxes, and lets MendRules change it in
 * place. The first test slopes the broken grid and wants it joined without the loss of a figure's
 * pixel. The second wants plain figures, and boxes in a row, back exactly as they were.
 */
#include "pagescan/broken_rules.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>

#include "pagescan/steep_page.h"
#include "testkit/pix.h"

namespace dorvane {
namespace {

constexpr int32_t kTextHeight = 14, kLeft = 60, kTop = 60, kColumn = 150, kRow = 30;
constexpr int32_t kColumns = 4, kRows = 14;

void Fill(int32_t left, int32_t top, int32_t width, int32_t height, Pix* ink) {
  pixRasterop(ink, left, top, width, height, PIX_SET, nullptr, 0, 0);
}

// Figures with a 1 at the left of each cell: these ones stand in columns.
PixPointer Figures() {
  PixPointer ink(pixCreate(750, 560, 1));
  for (int32_t row = 0; row < kRows; ++row) {
    for (int32_t column = 0; column < kColumns; ++column) {
      const int32_t x = kLeft + column * kColumn + 12, y = kTop + row * kRow + 8;
      // Ones stand below each other every 30 pixels, 14 high and 3 wide. Once turned, they
      // resemble a thin rule with gaps of 16, well within the 42 that a gap may have.
      Fill(x, y, 3, kTextHeight, ink.get());
      for (int32_t figure = 1; figure < 3 + (row + column) % 4; ++figure) {
        Fill(x + 12 * figure, y, 8, 3, ink.get());
        Fill(x + 12 * figure + (row + figure) % 5, y, 3, kTextHeight, ink.get());
        Fill(x + 12 * figure, y + kTextHeight - 3, 8, 3, ink.get());
      }
    }
  }
  return ink;
}

// A table's rules, each with gaps after so many pixels.
void DrawRules(int32_t dash, int32_t gap, Pix* ink) {
  constexpr int32_t kWidth = kColumns * kColumn, kHeight = kRows * kRow;
  const auto is_ink = [&](int32_t at) { return at % (dash + gap) < dash; };
  for (int32_t row = 0; row <= kRows; ++row) {
    for (int32_t x = 0; x <= kWidth; ++x) {
      // Each row starts 7 pixels further into the pattern, so the gaps don't stand straight below
      // one another.
      if (is_ink(x + 7 * row)) pixSetPixel(ink, kLeft + x, kTop + row * kRow, 1);
    }
  }
  for (int32_t column = 0; column <= kColumns; ++column) {
    for (int32_t y = 0; y <= kHeight; ++y) {
      if (is_ink(y + 5 * column)) pixSetPixel(ink, kLeft + column * kColumn, kTop + y, 1);
    }
  }
}

PixPointer Sloping(Pix* ink, double degrees) {
  return PixPointer(pixRotate(ink, static_cast<l_float32>(degrees * kDegree), L_ROTATE_SHEAR,
                              L_BRING_IN_WHITE, 0, 0));
}

size_t LargestHeight(Pix* ink) {
  int32_t highest = 0;
  for (const ShapeBox& shape : ShapeBoxes(ink)) highest = std::max(highest, shape.height);
  return static_cast<size_t>(highest);
}

TEST(BrokenRules, OfATableBecomeWhole) {
  for (const double degrees : {0.0, 1.0, -1.5}) {
    for (const auto& [dash, gap] : {std::pair(3, 2), {40, 12}}) {
      SCOPED_TRACE(testing::Message() << degrees << " degrees, dashes of " << dash);
      PixPointer table = Figures();
      DrawRules(dash, gap, table.get());
      table = Sloping(table.get(), degrees);
      MendRules(ShapeBoxes(table.get()), kTextHeight, table.get());
      // Dashes are 40 pixels long at most, so a shape 420 high means that gaps down the table are
      // closed.
      EXPECT_GE(LargestHeight(table.get()), kRows * kRow);  // one grid
      // The figures stay as they are.
      const PixPointer figures = Sloping(Figures().get(), degrees);
      const int32_t own = CountPixels(figures.get());
      PixPointer common(pixAnd(nullptr, figures.get(), table.get()));
      EXPECT_EQ(CountPixels(common.get()), own);
      // The joined grid is a single shape. More shapes than the 56 cells show that the figures
      // haven't all grown into it.
      EXPECT_GT(ShapeBoxes(table.get()).size(), kRows * kColumns);
    }
  }
}

TEST(BrokenRules, FiguresAndBoxesInARowStay) {
  PixPointer boxes = Figures();
  for (int32_t row = 0; row < kRows; row += 2) {
    for (int32_t column = 0; column < kColumns; ++column) {
      const int32_t x = kLeft + column * kColumn, y = kTop + row * kRow;
      // A box ends 18 pixels before its right neighbour and 8 before the one below, so their sides
      // line up as long rules with short gaps. The three gaps across are too few for the length,
      // as 10 * 3 * 14 = 420 is less than 581, and the six down have a crossing at each end.
      const int32_t width = kColumn - 20, height = 2 * kRow - 10;
      Fill(x, y, width, 2, boxes.get());
      Fill(x, y + height, width, 2, boxes.get());
      Fill(x, y, 2, height, boxes.get());
      Fill(x + width, y, 2, height + 2, boxes.get());
    }
  }
  const PixPointer figures = Figures();
  for (Pix* const page : {figures.get(), boxes.get()}) {
    const PixPointer before(pixCopy(nullptr, page));
    MendRules(ShapeBoxes(page), kTextHeight, page);
    l_int32 is_same = 0;
    pixEqual(before.get(), page, &is_same);
    EXPECT_EQ(is_same, 1);
  }
}

}  // namespace
}  // namespace dorvane
