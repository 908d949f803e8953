/*
 * Draws synthetic pages of boxes, rings, dots and dashes and checks the heights that
 * MeasurePrint() finds in them. Most pages mix a few letters 24 high with many more small marks,
 * which would pull the text height down if they were taken for print. The last page has letters in
 * pieces, where the plain measure must fail before the one for broken print is tried.
 */
#include "pagescan/print_size.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdlib>

#include "pictures/pix_pointer.h"

namespace dorvane {
namespace {

// Sets the pixels of a rectangle by default, and clears them with PIX_CLR.
void Fill(Pix* ink, int left, int top, int width, int height, int operation = PIX_SET) {
  pixRasterop(ink, left, top, width, height, operation, nullptr, 0, 0);
}

// Lines of a table of contents: a word, many dots, and a page number.
TEST(PrintSize, IsThatOfTheLettersBesideLeaders) {
  constexpr int kHeight = 24;
  // Dots follow each other at up to 25 pixels for a height of 5, within the ten heights that a
  // leader may leave.
  const struct { int size, step; } kDots[] = {{5, 25}, {6, 8}, {9, 30}};
  for (const auto& dots : kDots) {
    const PixPointer ink = Checked(pixCreate(2000, 1000, 1));
    for (int top = 100; top < 900; top += 50) {
      for (const int left : {100, 120, 140, 160, 180, 200, 1800, 1820}) {
        Fill(ink.get(), left, top, 15, kHeight);
        // The hole makes a ring with walls 3 pixels thick, as in an o, so it isn't solid.
        Fill(ink.get(), left + 3, top + 3, 9, kHeight - 6, PIX_CLR);
      }
      for (int left = 230; left < 1780; left += dots.step) {
        Fill(ink.get(), left, top + kHeight - dots.size, dots.size, dots.size);
      }
    }
    const PrintSizes print = MeasurePrint(ShapeBoxes(ink.get()), ink.get());
    EXPECT_EQ(print.text, kHeight) << "dots of " << dots.size;
    EXPECT_EQ(print.smallest, 0) << "no row has ten letters";
  }
}

// The corners of round dots are white, and worn ones have holes.
TEST(PrintSize, IsNotThatOfRoundOrWornDots) {
  constexpr int kHeight = 24;
  const PixPointer ink = Checked(pixCreate(2000, 1000, 1));
  for (int top = 100; top < 900; top += 50) {
    for (int left = 100; left < 200; left += 20) {
      Fill(ink.get(), left, top, 15, kHeight);
      Fill(ink.get(), left + 3, top + 3, 9, kHeight - 6, PIX_CLR);
    }
    for (int left = 230; left < 1780; left += 14) {
      const int dot = top + kHeight - 6;
      Fill(ink.get(), left + 2, dot, 2, 6);
      Fill(ink.get(), left + 1, dot + 1, 4, 4);
      Fill(ink.get(), left, dot + 2, 6, 2);
      // One dot in three gets a hole. A whole dot has 24 of 36 pixels and is just solid; a worn
      // one has 20, and two runs in each of its middle rows, so it isn't. Two thirds of solid dots
      // still make a leader.
      if (left % 3 == 0) Fill(ink.get(), left + 2, dot + 2, 2, 2, PIX_CLR);
    }
  }
  EXPECT_EQ(MeasurePrint(ShapeBoxes(ink.get()), ink.get()).text, kHeight);
}

// The smallest round dots are diamonds.
TEST(PrintSize, IsNotThatOfDiamonds) {
  constexpr int kHeight = 24, kHalf = 3;
  const PixPointer ink = Checked(pixCreate(2000, 1000, 1));
  for (int top = 100; top < 900; top += 50) {
    // These are solid, but five in a row are too few for a leader.
    for (int left = 100; left < 200; left += 20) Fill(ink.get(), left, top, 15, kHeight);
    for (int middle = 230; middle < 1780; middle += 14) {
      for (int row = -kHalf; row <= kHalf; ++row) {
        const int reach = kHalf - std::abs(row);
        Fill(ink.get(), middle - reach, top + kHeight - kHalf + row, 2 * reach + 1, 1);
      }
    }
  }
  EXPECT_EQ(MeasurePrint(ShapeBoxes(ink.get()), ink.get()).text, kHeight);
}

// Dashed frames have sides that run down, too.
TEST(PrintSize, IsNotThatOfDashesBelowEachOther) {
  constexpr int kHeight = 24;
  const PixPointer ink = Checked(pixCreate(2000, 1000, 1));
  for (int left = 100; left < 900; left += 20) {
    Fill(ink.get(), left, 100, 15, kHeight);
    // Forty letters in an even row would be a leader themselves if they were solid.
    Fill(ink.get(), left + 3, 103, 9, kHeight - 6, PIX_CLR);
  }
  for (int left = 100; left < 1900; left += 150) {
    // Each dash passes for a letter by its proportions, and 600 of them would outweigh the 40
    // letters. They are 14 apart, within twice their height of 9.
    for (int top = 200; top < 900; top += 14) Fill(ink.get(), left, top, 4, 9);
  }
  EXPECT_EQ(MeasurePrint(ShapeBoxes(ink.get()), ink.get()).text, kHeight);
}

TEST(PrintSize, IsThatOfWholeLettersWhereAllAreInPieces) {
  constexpr int kHeight = 9;  // of an o without its hairlines
  const PixPointer ink = Checked(pixCreate(400, 400, 1));
  for (int top = 20; top < 380; top += 20) {
    for (int left = 20; left < 380; left += 14) {
      // Four strokes, 2 or 3 pixels high, that don't touch. All are lower than kSmallestLetter, so
      // none counts as a letter.
      for (const int far : {0, kHeight - 2}) {
        Fill(ink.get(), left + far, top + 3, 2, 3);
        Fill(ink.get(), left + 3, top + far, 3, 2);
      }
    }
  }
  ASSERT_EQ(MeasurePrint(ShapeBoxes(ink.get()), ink.get()).text, 0);
  // Grown by a pixel on each side, the strokes meet at the corners and make a shape of 11 rows,
  // from which 2 are taken off.
  EXPECT_EQ(MeasureBrokenPrint(ink.get()).text, kHeight);
}

}  // namespace
}  // namespace dorvane
