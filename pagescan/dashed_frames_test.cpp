/*
 * Draws small pages with frames, tables and things that resemble them, and checks what
 * RemoveDashedFrames leaves of each. Boxes and dashes are filled into a picture of 1 bit a pixel,
 * its shapes are taken, and the result is compared with the print that should remain. That is the
 * text alone where dashes must go, and the whole page where they must stay. The shapes are taken
 * after the last stroke is drawn, since the call wants the boxes of the ink as it stands. Two
 * tests allow for some pixels where print or corners meet the dashes.
 */
#include "pagescan/dashed_frames.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <string>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/print_size.h"
#include "testkit/pix.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kTextHeight = 10;

void Fill(int32_t left, int32_t top, int32_t width, int32_t height, Pix* ink) {
  pixRasterop(ink, left, top, width, height, PIX_SET, nullptr, 0, 0);
}

// Down or across, dashes of this length at this distance, which move aside after so many.
void DrawDashes(bool is_row, int32_t left, int32_t top, int32_t length, int32_t thickness,
                int32_t dash, int32_t pitch, int32_t aside_after, Pix* ink) {
  // Only whole dashes are drawn, so a side may end early: of 150 pixels, dashes of 8 at a pitch of
  // 12 fill 140.
  for (int32_t at = 0; at + dash <= length; at += pitch) {
    // The number of the dash, divided by `aside_after`, gives the shift. With 5, dashes 0 to 4
    // stay in place and 5 to 9 move by one pixel; 0 keeps the side straight.
    const int32_t aside = aside_after == 0 ? 0 : at / pitch / aside_after;
    if (is_row) {
      Fill(left + at, top + aside, dash, thickness, ink);
    } else {
      Fill(left + aside, top + at, thickness, dash, ink);
    }
  }
}

// Leaves every other square of two pixels, as grey is printed.
void Screen(Pix* ink) {
  for (int32_t y = 0; y < pixGetHeight(ink); y += 2) {
    // Starts at 0 and 2 by turns, so that the cleared squares form a chequerboard.
    for (int32_t x = y % 4; x < pixGetWidth(ink); x += 4) {
      pixRasterop(ink, x, y, 2, 2, PIX_CLR, nullptr, 0, 0);
    }
  }
}

// A word beside the left upright, and a leader behind it that ends at the right one.
void DrawText(Pix* ink) {
  for (int32_t x = 40; x < 100; x += 12) Fill(x, 60, 8, kTextHeight, ink);
  // The dashes end level with the word, at 70, and stop at 238, short of an upright at 245.
  DrawDashes(true, 110, 68, 130, 2, 2, 6, 0, ink);
}

TEST(DashedFrames, OnlyTheirSidesBecomePaper) {
  const struct {
    const char* what;
    // `thickness` is measured across a side, `dash` and `pitch` along it.
    int32_t thickness, dash, pitch, aside_after;
    // `distance` is from the left edge of one upright to that of the next.
    int32_t uprights, distance;
    bool is_frame;
    bool is_grey = false;
  } cases[] = {
      {"dots", 2, 2, 4, 0, 2, 220, true},
      {"dashes", 2, 8, 12, 0, 2, 220, true},
      {"strokes across", 5, 1, 3, 0, 2, 220, true},
      {"skewed", 2, 6, 9, 5, 2, 220, true},
      {"grey, printed in dots", 4, 6, 8, 0, 2, 220, true, true},
      {"bars of a table in letters", 2, 20, 24, 0, 2, 220, false},
      {"figures below each other", 2, 14, 24, 0, 2, 220, false},
      {"capitals of a typewriter", 8, 12, 16, 0, 2, 220, false},
      {"a ground of dots", 2, 2, 6, 0, 38, 6, false},
  };
  for (const auto& [what, thickness, dash, pitch, aside_after, uprights, distance, is_frame,
                    is_grey] : cases) {
    SCOPED_TRACE(what);
    const PixPointer ink(pixCreate(300, 200, 1)), text(pixCreate(300, 200, 1));
    DrawText(text.get());
    for (int32_t i = 0; i < uprights; ++i) {
      DrawDashes(false, 25 + i * distance, 20, 150, thickness, dash, pitch, aside_after, ink.get());
    }
    if (is_frame) {
      // The upper row lies one pitch above the uprights, the lower one just below them. Both start
      // at the left upright and, if their last dash fits, reach 247, across the start of the right
      // one at 245.
      for (const int32_t top : {std::max(20 - pitch, 2), 172}) {
        DrawDashes(true, 25, top, 222, thickness, dash, pitch, aside_after, ink.get());
      }
    }
    // Comes before the text is drawn, which must stay solid to equal `text` afterwards.
    if (is_grey) Screen(ink.get());
    DrawText(ink.get());
    const PixPointer before(pixCopy(nullptr, ink.get()));
    // Paper becomes kPaper and ink 0, so that cutting at half of kPaper below gives back a picture
    // of 1 bit, comparable with the same expected one.
    const PixPointer even(pixConvert1To8(nullptr, ink.get(), kPaper, 0));
    RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), even.get());
    const PixPointer still_dark = DarkerThan(even.get(), kPaper / 2);
    l_int32 is_same = 0, is_same_in_grey = 0;
    Pix* const expected = is_frame ? text.get() : before.get();
    pixEqual(ink.get(), expected, &is_same);
    pixEqual(still_dark.get(), expected, &is_same_in_grey);
    EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(expected);
    EXPECT_TRUE(is_same_in_grey != 0);
  }
}

// The same four rows of dashes are drawn twice, and only the place of the words decides whether
// they are leaders.
TEST(DashedFrames, RowsBetweenThoseOfATableBecomePaperButLeadersStay) {
  for (const bool has_words : {false, true}) {
    SCOPED_TRACE(has_words);
    const PixPointer ink(pixCreate(300, 200, 1));
    for (int32_t top = 30; top < 180; top += 40) {
      // For the row at 70, a word on its line covers 62 to 72 and ends level with the dashes.
      // Otherwise it covers 45 to 55, between this row and the one at 30.
      Fill(10, has_words ? top - kTextHeight + 2 : top - 25, 30, kTextHeight, ink.get());
    }
    // Copied before the rows are drawn: this is what remains when they go.
    const PixPointer words(pixCopy(nullptr, ink.get()));
    for (int32_t top = 30; top < 180; top += 40)
      DrawDashes(true, 45, top, 200, 2, 3, 7, 0, ink.get());
    const PixPointer before(pixCopy(nullptr, ink.get()));
    RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), nullptr);
    l_int32 is_same = 0;
    pixEqual(ink.get(), (has_words ? before : words).get(), &is_same);
    EXPECT_TRUE(is_same != 0);
  }
}

// As tall figures do in a receipt whose lines are tight.
TEST(DashedFrames, PrintMayTouchTheRowsOfATable) {
  constexpr int32_t kWidth = 12, kThickness = 2;
  const PixPointer ink(pixCreate(300, 200, 1));
  for (int32_t top = 30; top < 150; top += 40) {
    DrawDashes(true, 25, top, 222, kThickness, 3, 7, 0, ink.get());
  }
  // Its upper edge lies on the second of the rows at 30, 70 and 110, so box and dashes share two
  // lines of pixels.
  Fill(130, 70, kWidth, kTextHeight, ink.get());
  RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), nullptr);
  // The box has 120 pixels, and the strip it shares with the row 12 * 2 = 24. A result from 96 to
  // 144 passes.
  EXPECT_NEAR(CountPixels(ink.get()), kWidth * kTextHeight, 12 * kThickness);  // cut a little
}

// Low rows leave room for three dashes between the corners of a cell.
TEST(DashedFrames, CornersBelongToTheUprightsThatRowsCross) {
  constexpr int32_t kWidth = 72, kHeight = 37;  // of a cell
  // Three cells by four, and two pixels more for the last line: 218 by 150.
  constexpr ShapeBox kTable = {25, 20, 3 * kWidth + 2, 4 * kHeight + 2};
  const PixPointer ink(pixCreate(300, 200, 1)), text(pixCreate(300, 200, 1));
  for (int32_t top = kTable.top; top < kTable.Bottom(); top += kHeight) {
    for (int32_t left = kTable.left; left < kTable.Right(); left += kWidth) {
      // A cross of 12 by 12 pixels, whose arms reach 5 pixels beyond the lines on each side.
      Fill(left - 5, top, 12, 2, ink.get());
      Fill(left, top - 5, 2, 12, ink.get());
      // Dashes at 0, 7 and 14 fill the 19 pixels exactly, with 3 pixels of paper to the crosses
      // above and below.
      DrawDashes(false, left, top + 10, 19, 2, 5, 7, 0, ink.get());
      DrawDashes(true, left + 11, top, 56, 2, 4, 8, 0, ink.get());
      Fill(left + 50, top + 13, 8, kTextHeight, text.get());
    }
  }
  // The loops also draw beyond the last row and column. Cutting both pages to the table drops
  // those dashes and texts, and the outer arms of the crosses.
  for (Pix* const page : {ink.get(), text.get()}) {
    const PixPointer table = Clipped(page, kTable.left, kTable.top, kTable.width, kTable.height);
    pixClearAll(page);
    pixRasterop(page, kTable.left, kTable.top, kTable.width, kTable.height, PIX_SRC, table.get(), 0,
                0);
  }
  pixOr(ink.get(), ink.get(), text.get());
  RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), nullptr);
  // Counts dashes that were left as well as text that was lost.
  const PixPointer wrong = Checked(pixXor(nullptr, ink.get(), text.get()));
  // Five lines by four uprights make 20 crosses of 44 pixels; 12 of each may remain.
  EXPECT_LE(CountPixels(wrong.get()), 20 * 12);  // a dot of each corner
}

TEST(DashedFrames, DecimalPointsAboveADashedLineAreNoSide) {
  const PixPointer ink(pixCreate(300, 200, 1));
  // Five points, from 30 to 113, stand in one column above the row at 125.
  DrawDashes(false, 230, 30, 100, 3, 3, 20, 0, ink.get());
  DrawDashes(true, 25, 125, 222, 3, 4, 8, 0, ink.get());
  const PixPointer before(pixCopy(nullptr, ink.get()));
  RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), nullptr);
  l_int32 is_same = 0;
  pixEqual(ink.get(), before.get(), &is_same);
  EXPECT_TRUE(is_same != 0);
}

TEST(DashedFrames, ThinLettersThatLinesBeginWithAreNoSide) {
  const PixPointer ink(pixCreate(300, 200, 1));
  for (int32_t top = 20; top < 170; top += 14) {
    // Strokes 2 wide with gaps of 4 are what the case "dashes" has for its uprights, but here
    // letters follow on each line.
    Fill(25, top, 2, kTextHeight, ink.get());
    for (int32_t x = 30; x < 90; x += 10) Fill(x, top + 3, 7, kTextHeight - 3, ink.get());
    Fill(90, top, 2, 2, ink.get());  // an i
    Fill(90, top + 3, 2, kTextHeight - 3, ink.get());
  }
  const PixPointer before(pixCopy(nullptr, ink.get()));
  RemoveDashedFrames(ShapeBoxes(ink.get()), kTextHeight, ink.get(), nullptr);
  l_int32 is_same = 0;
  pixEqual(ink.get(), before.get(), &is_same);
  EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(before.get());
}

// Only some are equally wide, and stand in columns as dashes do.
TEST(DashedFrames, SmallLettersBesideLargePrintAreNoSide) {
  constexpr int32_t kLargeText = 3 * kTextHeight;
  const PixPointer ink(pixCreate(300, 200, 1));
  for (int32_t top = 20; top < 180; top += 14) {
    // Lines are 3 pixels wider by turns: 20 / 14 is odd and gives letters 8 wide, 34 / 14 is even
    // and gives 5. The column at 45 keeps its 7 throughout.
    const int32_t wider = top / 14 % 2 * 3;
    for (const int32_t x : {25, 35, 55, 65}) Fill(x, top, 5 + wider, kTextHeight, ink.get());
    Fill(45, top, 7, kTextHeight, ink.get());
  }
  const PixPointer before(pixCopy(nullptr, ink.get()));
  // The height passed is 30, though the letters are only 10 high, as if larger print had set the
  // measure.
  RemoveDashedFrames(ShapeBoxes(ink.get()), kLargeText, ink.get(), nullptr);
  l_int32 is_same = 0;
  pixEqual(ink.get(), before.get(), &is_same);
  EXPECT_TRUE(is_same != 0) << CountPixels(ink.get()) << " for " << CountPixels(before.get());
}

void AddDashedBorder(const Rect& frame, testkit::PageImage* page) {
  constexpr int32_t kDash = 12, kPitch = 20, kWidth = 5;
  for (int32_t y = frame.top; y + kDash <= frame.bottom; y += kPitch) {
    for (const int32_t x : {frame.left, frame.right}) {
      page->Fill({x, y, x + kWidth, y + kDash});
    }
  }
  // Leaves out the corners, which the uprights have drawn. For a frame from 20 to 800, the dashes
  // start at 40 and the last ends at 772.
  for (int32_t x = frame.left + kPitch; x + kDash <= frame.right - kPitch / 2; x += kPitch) {
    for (const int32_t y : {frame.top, frame.bottom}) {
      page->Fill({x, y, x + kDash, y + kWidth});
    }
  }
}

TEST(DashedFrames, TheTextOfACouponStays) {
  std::string list;
  // The brackets come below each other on 14 lines, thin and high like dashes of an upright.
  for (int line = 0; line < 14; ++line) list += "e (S)\n";
  std::string dates;  // their slashes stand closer together than others
  for (int line = 0; line < 14; ++line) dates += "7/8/9\n";
  for (const std::string& text :
       {std::string("LO 0D - 1\nLO 0D - 1\nLO 0D - 1\nLO 0D - 1"), list, dates}) {
    const testkit::PageImage words =
        testkit::DrawPage({.width = 200, .height = 250, .margin = 20, .dpi = 300},
                          {{.runs = {{text}}}})
            .image;
    // The border goes on a copy, so that `words` remains as the expected result.
    testkit::PageImage page = words;
    AddDashedBorder({20, 20, 800, 1000}, &page);
    const PixPointer ink = testkit::ToPix(page);
    const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
    // The height of the text is measured from the bordered page itself, so the dashes are among
    // the shapes it is taken from.
    RemoveDashedFrames(shapes, MeasurePrint(shapes, ink.get()).text, ink.get(), nullptr);
    l_int32 is_same = 0;
    pixEqual(ink.get(), testkit::ToPix(words).get(), &is_same);
    EXPECT_TRUE(is_same != 0) << text;
  }
}

}  // namespace
}  // namespace dorvane
