/*
 * Draws pages with known lines on them, lets RemoveTableRules change them in place and looks at
 * what is left. Where lines must go, the result is compared with the same page without them; where
 * they must stay, with a copy, which has to be taken before the call. PageOf renders text and
 * notes where its lines of print lie, Draw adds sloping rules, and FillBox makes level ones and
 * simple shapes. DifferentPixels counts what can be told apart; two tests count black pixels or
 * the ink of the finished scan instead.
 */
#include "pagescan/table_rules.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// PageOf scales its ink from here down to 0 and Draw blends its rules into it, so a rule of 190
// differs from the paper by 50.
constexpr int32_t kPaper = 240;
// Rows down for each column to the right: a rule of 1000 columns ends 6 rows lower than it began.
constexpr double kSlope = 0.006;

// Shades each pixel by how much of it the rule covers, as a scanner would. With `from` at 10.5,
// rows 10, 11 and 12 are covered by 0.5, 1 and 0.5; a rule of 140 makes them 190, 140 and 190.
void Draw(int32_t rule_grey, int32_t first, int32_t end, double top, Pix* page) {
  constexpr int32_t kThickness = 2;
  for (int32_t x = first; x < end; ++x) {
    const double from = top + kSlope * (x - first);
    for (auto y = static_cast<int32_t>(from); y < from + kThickness; ++y) {
      const double covered = std::min(y + 1.0, from + kThickness) - std::max<double>(y, from);
      l_uint32 grey = 0;
      pixGetPixel(page, x, y, &grey);
      const int32_t ruled =
          static_cast<int32_t>(std::lround(kPaper - covered * (kPaper - rule_grey)));
      // The darker one wins, so letters that the rule crosses keep their ink.
      pixSetPixel(page, x, y, std::min(static_cast<int32_t>(grey), ruled));
    }
  }
}

struct Page {
  PixPointer picture;
  std::set<int32_t> baselines;
  int32_t end_of_words;
};

// Full ink of 255 becomes 0, none stays at kPaper, and 128 becomes 120.
Page PageOf(const std::string& text, const testkit::TextStyle& style = {}, double line_spacing = 2,
            int32_t dpi = 200) {
  const testkit::TextPage drawn =
      testkit::DrawPage({.width = 400, .margin = 20, .dpi = dpi},
                        {{.runs = {{text, style}}, .line_spacing = line_spacing}});
  Page page = {Checked(pixCreate(drawn.ink.width, drawn.ink.height, 8)), {}, 0};
  for (int32_t y = 0; y < drawn.ink.height; ++y) {
    for (int32_t x = 0; x < drawn.ink.width; ++x) {
      pixSetPixel(page.picture.get(), x, y, kPaper - kPaper * drawn.ink.Row(y)[x] / 255);
    }
  }
  for (const testkit::TrueChar& letter : drawn.chars) {
    // Baselines are cut to whole pixels and equal ones are kept once, so the letters of a line
    // don't each bring a rule of their own.
    page.baselines.insert(static_cast<int32_t>(letter.baseline));
    page.end_of_words = std::max(page.end_of_words, letter.box.right + 1);
  }
  return page;
}

// Counts the pixels that are alike and takes them from the area. The area is that of `a`, so both
// pictures must have the same size. What a removed rule leaves behind may differ by a few greys
// without being counted.
int32_t DifferentPixels(Pix* a, Pix* b) {
  constexpr int32_t kSeen = 40;  // greys
  const PixPointer difference = Checked(pixAbsDifference(a, b));
  const PixPointer same = DarkerThan(difference.get(), kSeen);
  return pixGetWidth(a) * pixGetHeight(a) - static_cast<int32_t>(CountPixels(same.get()));
}

TEST(TableRules, UnderRowsGoAndLeaveTheLetters) {
  const struct {
    const char* name;
    int32_t grey;
    bool goes;
  } kCases[] = {
      {"pale", 190, true}, {"grey", 140, true}, {"dark grey", 60, true}, {"black", 0, false}};
  const Page words =
      PageOf("Postage 12.50\nDelivery 8.25\nPaper by the gross 11.10\nTyping 4.75\n");
  for (const auto& [name, grey, goes] : kCases) {
    SCOPED_TRACE(name);
    const PixPointer& without = words.picture;
    const PixPointer page = Checked(pixCopy(nullptr, without.get()));
    for (const int32_t baseline : words.baselines) Draw(grey, 50, 1050, baseline + 10, page.get());
    const int32_t drawn = DifferentPixels(page.get(), without.get());
    // Makes sure that the shares below mean something. Each of the 1000 columns of a rule has at
    // least one fully covered row, so four rules give about 4000 pixels, less what letters hide.
    ASSERT_GT(drawn, 3000);
    RemoveTableRules(page.get());
    const int32_t left = DifferentPixels(page.get(), without.get());
    // A fiftieth of the rules may be left where they go. For black ones both bounds are `drawn`,
    // so the count must not change at all.
    EXPECT_LE(left, goes ? drawn / 50 : drawn);
    EXPECT_GE(left, goes ? 0 : drawn);
  }
}

// Each shows but a little beside the bars that stand on it.
TEST(TableRules, BehindTheBarsOfAChartGo) {
  // Bars of 130 at steps of 200 leave gaps of 70, and in these alone the two lowest grid lines
  // show between the first bar and the last.
  constexpr int32_t kBar = 110, kWide = 130, kStep = 200;
  const auto chart = [=](int32_t grid_lines) {
    PixPointer page = Checked(pixCreate(1800, 700, 8));
    pixSetAllArbitrary(page.get(), kPaper);
    for (int32_t i = 0; i < grid_lines; ++i) Draw(190, 60, 1700, 100 + 150 * i, page.get());
    for (int32_t i = 0; i < 8; ++i) {
      const int32_t top = 130 + 50 * (i % 5);
      const PixPointer bar = Checked(pixCreate(kWide, 650 - top, 8));
      pixSetAllArbitrary(bar.get(), kBar);
      // Bars are pasted over the grid lines, so chart(0) has the very same bars and is what must
      // remain once the lines are gone.
      pixRasterop(page.get(), 100 + kStep * i, top, kWide, 650 - top, PIX_SRC, bar.get(), 0, 0);
    }
    return page;
  };
  const PixPointer page = chart(4);
  RemoveTableRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), chart(0).get()), 0);
}

// It crosses some at a small angle, and the middle strokes of figures stand in line with others.
TEST(TableRules, LeaveTheLineOfAChartAndItsScale) {
  constexpr int32_t kLeft = 64, kStep = 50;
  const auto chart = [](bool has_grid) {
    PixPointer page = Checked(pixCreate(700, 400, 8));
    pixSetAllArbitrary(page.get(), kPaper);
    for (int32_t top = kStep; top < 400; top += kStep) {
      if (has_grid) FillBox(page.get(), {kLeft, top, 560, 2}, 180);
      FillBox(page.get(), {kLeft - 16, top - 8, 10, 18}, 30);
      // The holes leave rows `top` and `top` + 1 between them: the middle stroke of an 8, level
      // with the grid line, which begins 6 pixels to the right of the figure.
      for (const int32_t hole : {-6, 2}) {
        FillBox(page.get(), {kLeft - 14, top + hole, 6, 6}, kPaper);
      }
    }
    // Falls one row in four columns, from 70 to 179, and so crosses the grid lines at 100 and 150.
    for (int32_t x = 160; x < 600; ++x) FillBox(page.get(), {x, 30 + x / 4, 1, 3}, 60);
    return page;
  };
  const PixPointer page = chart(true);
  RemoveTableRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), chart(false).get()), 0);
}

// Thin ones that lie between two rows of pixels are paler than the others, but all of a table stay
// or go: those that are left would part its rows. The lines of double ones cross in small rings.
TEST(TableRules, GoOrStayTogether) {
  constexpr l_uint32 kBlack = 5, kPaler = 70;
  constexpr int32_t kRows = 7, kStep = 60;
  const struct {
    const char* name;
    int32_t paler;  // of the rules
    bool is_double, goes;
  } kCases[] = {
      {"all black", 0, false, false},
      {"one is paler", 1, false, false},
      {"half are paler", 3, false, true},
      {"double black ones", 3, true, false},
  };
  for (const auto& [name, paler, is_double, goes] : kCases) {
    SCOPED_TRACE(name);
    const PixPointer page = Checked(pixCreate(700, 500, 8));
    pixSetAllArbitrary(page.get(), kPaper);
    // Counts only greys up to kBlack. Paler rules don't enter either count, so the test tells what
    // becomes of the black ones.
    const auto count_black = [](Pix* grey) {
      const PixPointer black = DarkerThan(grey, kBlack + 1);
      return CountPixels(black.get());
    };
    for (int32_t row = 0; row < kRows; ++row) {
      // Paler rules take the odd rows: with 3 of them rows 1, 3 and 5, which leaves four black
      // ones. Three are as many as kFew in table_rules.cpp asks for before black rules go along.
      const bool is_paler = row % 2 == 1 && row < 2 * paler;
      for (const int32_t below : {0, 7}) {
        // Only black rules get a second line, 7 rows below. The paler ones stay single and would
        // take the black ones with them if these weren't double.
        if (below > 0 && (!is_double || is_paler)) continue;
        FillBox(page.get(), {100, 50 + kStep * row + below, 500, 2}, is_paler ? kPaler : kBlack);
      }
    }
    // Turned before the first call changes the page, so that the same rules are tried as columns
    // too. A quarter turn keeps the number of black pixels, and `drawn` holds for both.
    const PixPointer uprights = Checked(pixRotateOrth(page.get(), 1));
    const auto drawn = count_black(page.get());
    for (Pix* const rules : {page.get(), uprights.get()}) {
      RemoveTableRules(rules);
      EXPECT_EQ(count_black(rules), goes ? 0 : drawn);
    }
  }
}

// A shadow makes them as pale as its paper makes the print.
TEST(TableRules, GoInTheShadeToo) {
  constexpr double kShade = 0.3;
  const Page words =
      PageOf("Postage 12.50\nDelivery 8.25\nPaper by the gross 11.10\nTyping 4.75\n");
  const auto ink_of = [&](bool has_rules) {
    PixPointer page = Checked(pixCopy(nullptr, words.picture.get()));
    for (const int32_t baseline : words.baselines) {
      if (has_rules) Draw(180, 50, 1050, baseline + 10, page.get());
    }
    const int32_t width = pixGetWidth(page.get());
    for (int32_t y = 0; y < pixGetHeight(page.get()); ++y) {
      for (int32_t x = 0; x < width; ++x) {
        // Full light on the first twentieth of the width, then falling to 0.3 at 0.225 of it and
        // staying there. In the shade paper of 240 becomes 72 and a rule of 180 becomes 54.
        const double light = std::clamp(1.2 - 4.0 * x / width, kShade, 1.0);
        l_uint32 grey = 0;
        pixGetPixel(page.get(), x, y, &grey);
        pixSetPixel(page.get(), x, y, static_cast<l_uint32>(light * grey));
      }
    }
    int32_t ink = 0;
    // MakePageScan does the whole work here, and each set bit is a pixel of ink. Rules that came
    // through would raise the sum.
    for (const uint8_t byte : MakePageScan(std::move(page)).bits) ink += std::popcount(byte);
    return ink;
  };
  const int32_t plain = ink_of(false);
  EXPECT_NEAR(ink_of(true), plain, plain / 50);
}

TEST(TableRules, EvenLettersAndBlanksStay) {
  // Small print full of equal upright strokes, whose ends stand in line across the page.
  const Page even = PageOf("minimum aluminium illumination until illuminated", {}, 2, 90);
  const PixPointer letters = Checked(pixCopy(nullptr, even.picture.get()));
  RemoveTableRules(letters.get());
  EXPECT_EQ(DifferentPixels(letters.get(), even.picture.get()), 0);

  constexpr int32_t kEnd = 900;
  const Page words = PageOf("Name:");
  const PixPointer blank = Checked(pixCopy(nullptr, words.picture.get()));
  // A single rule that begins 8 pixels after the word and near its baseline is a blank to fill in,
  // not part of a table.
  Draw(150, words.end_of_words + 8, kEnd, *words.baselines.begin() - 1, blank.get());
  const PixPointer before = Checked(pixCopy(nullptr, blank.get()));
  RemoveTableRules(blank.get());
  EXPECT_EQ(DifferentPixels(blank.get(), before.get()), 0);
}

// Those around the links of a contents page begin below one another, as the rows of a table do. On
// a fine scan those of a form are higher.
TEST(TableRules, LowBoxesStayWhole) {
  const struct { int32_t height, gap; } kCases[] = {{24, 0}, {24, 6}, {88, 12}};
  for (const auto& [height, gap] : kCases) {
    SCOPED_TRACE(testing::Message() << height << " pixels, " << gap << " apart");
    const PixPointer page = Checked(pixCreate(2500, 600, 8));
    pixSetAllArbitrary(page.get(), kPaper);
    for (int32_t line = 0; line < 5; ++line) {
      // Left sides stand in one line while each box is 3 pixels wider than the one above. Without
      // a gap the foot of one box meets the top of the next.
      Box* box = boxCreate(50, 50 + (height + gap) * line, 400 + 3 * line, height);
      pixRenderBoxArb(page.get(), box, 2, 76, 76, 76);
      boxDestroy(&box);
    }
    const PixPointer before = Checked(pixCopy(nullptr, page.get()));
    RemoveTableRules(page.get());
    EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
  }
}

// A letter below the table may stand in the line of one, and a figure below the bars of a code.
TEST(TableRules, BetweenColumnsEndWithThem) {
  constexpr int32_t kTop = 50, kFoot = 750, kLetter = 48;
  for (const int32_t below : {950, kFoot + 24}) {
    SCOPED_TRACE(below);
    const PixPointer page = Checked(pixCreate(600, 1100, 8));
    pixSetAllArbitrary(page.get(), kPaper);
    const auto draw = [&page](int32_t left, int32_t top, int32_t height) {
      FillBox(page.get(), {left, top, 2, height}, 120);
    };
    // Stands in the column of the first rule and is as thick and as dark. The copy is taken
    // between this and the rules, so it asks for the letter to stay and the rules to go.
    draw(100, below, kLetter);
    const PixPointer without = Checked(pixCopy(nullptr, page.get()));
    for (const int32_t left : {100, 300, 500}) draw(left, kTop, kFoot - kTop);
    RemoveTableRules(page.get());
    EXPECT_EQ(DifferentPixels(page.get(), without.get()), 0);
  }
}

// Two tables have their left sides in one line. Those of a single row are as short as letters.
TEST(TableRules, SidesOfCellsGoWithTheRows) {
  constexpr int32_t kLeft = 60, kWidth = 200, kColumns = 4, kRow = 44, kThickness = 2;
  const PixPointer page = Checked(pixCreate(900, 700, 8));
  pixSetAllArbitrary(page.get(), kPaper);
  const auto fill = [&page](int32_t left, int32_t top, int32_t width, int32_t height, int grey) {
    FillBox(page.get(), {left, top, width, height}, static_cast<l_uint32>(grey));
  };
  // Rows are 44 high, so the first table ends at 128 and the second begins at 180. Their sides are
  // 88 and 396 long, and only 52 rows part them.
  const struct { int32_t top, rows; } kTables[] = {{40, 2}, {180, 9}};
  constexpr int32_t kLetterLeft = 100, kLetterTop = 10, kLetterHeight = 24;
  const auto write = [&] {
    for (const auto& [top, rows] : kTables) {
      for (int32_t row = 0; row < rows; ++row) {
        fill(kLetterLeft, top + row * kRow + kLetterTop, 3, kLetterHeight, 20);
      }
    }
  };
  write();
  const PixPointer without = Checked(pixCopy(nullptr, page.get()));
  for (const auto& [top, rows] : kTables) {
    for (int32_t row = 0; row <= rows; ++row) {
      // The added thickness takes the rule to the outer edge of the last column; `<=` in both
      // loops closes the table at its foot and its right.
      fill(kLeft, top + row * kRow, kColumns * kWidth + kThickness, kThickness, 80);
    }
    for (int32_t column = 0; column <= kColumns; ++column) {
      fill(kLeft + column * kWidth, top, kThickness, rows * kRow, 80);
    }
  }
  const int32_t drawn = DifferentPixels(page.get(), without.get());
  RemoveTableRules(page.get());
  EXPECT_LE(DifferentPixels(page.get(), without.get()), drawn / 100);
}

// In large pictures they are as long as the sides of a table's rows, and end alike.
TEST(TableRules, StrokesOfTallLettersStay) {
  constexpr int32_t kHeight = 150, kStroke = 8, kWidth = 50, kStep = 70;
  const PixPointer page = Checked(pixCreate(600, 400, 8));
  pixSetAllArbitrary(page.get(), kPaper);
  const auto fill = [&page](int32_t left, int32_t top, int32_t width, int32_t height) {
    FillBox(page.get(), {left, top, width, height}, 50);
  };
  for (int32_t left = 100; left < 400; left += kStep) {  // each a T
    fill(left, 100, kWidth, kStroke);
    // Five stems, each from row 100 to 250, are more than the three alike that make a table.
    fill(left + (kWidth - kStroke) / 2, 100, kStroke, kHeight);
  }
  const PixPointer before = Checked(pixCopy(nullptr, page.get()));
  RemoveTableRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
}

TEST(TableRules, DecimalPointsStayOnAPageOnItsSide) {
  std::string amounts;
  for (int line = 0; line < 20; ++line) amounts += "17.65\n";
  // The same amount on each line of a font with equal widths puts the points below one another.
  // Turned by a quarter, they form a level row of dots.
  const Page upright =
      PageOf(amounts, {.font = testkit::InstalledFont("Liberation Mono"), .points = 10}, 1.2);
  const PixPointer page = Checked(pixRotateOrth(upright.picture.get(), 1));
  const PixPointer before = Checked(pixCopy(nullptr, page.get()));
  RemoveTableRules(page.get());
  EXPECT_EQ(DifferentPixels(page.get(), before.get()), 0);
}

}  // namespace
}  // namespace dorvane
