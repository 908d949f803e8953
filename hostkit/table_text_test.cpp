#include "hostkit/table_text.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(TableText, CellsStandBelowOneAnother) {
  const std::vector<LineCells> statement = {
      {{u"Date", 0, 40, 0}, {u"Paid out", 100, 180, 6}, {u"Paid in", 200, 270, 1}},
      {{u"1 Feb", 0, 50, 0}, {u"7.00", 140, 180, 9}},
      {{u"2 Feb", 0, 50, 0}, {u"2,316.08", 190, 270, 14}},
      {{u"12 Feb", 0, 60, 0}, {u"850.00", 120, 180, 6}, {u"0.84", 230, 270, 5}},
  };
  EXPECT_EQ(TextOfLines(statement),
            u"Date      Paid out   Paid in\n"
            u"1 Feb         7.00\n"
            u"2 Feb               2,316.08\n"
            u"12 Feb      850.00      0.84\n");
}

// They stand halfway between the lines of the one that has two.
TEST(TableText, CellsBesideTwoLinesBelongToTheFirst) {
  constexpr int32_t kFont = 20;
  const std::vector<LineCells> statement = {
      {{u"1 Feb", 0, 50, 0, 30, kFont},
       {u"Rent", 100, 140, 5, 30, kFont},
       {u"7.00", 340, 380, 20, 30, kFont}},
      {{u"Standing order", 100, 240, 10, 60, kFont}},
      {{u"2 Feb", 0, 50, 0, 75, kFont}},
      {{u"950.00", 320, 380, 32, 75, kFont}},
      {{u"Hillside", 100, 180, 10, 90, kFont}},
      {{u"3 Feb", 0, 50, 0, 120, kFont},
       {u"Fee", 100, 130, 5, 120, kFont},
       {u"4.50", 340, 380, 21, 120, kFont}},
  };
  EXPECT_EQ(TextOfLines(statement),
            u"1 Feb     Rent                    7.00\n"
            u"2 Feb     Standing order        950.00\n"
            u"          Hillside\n"
            u"3 Feb     Fee                     4.50\n");
}

// A line that begins far from the left edge is indented, until another one is found beside it.
TEST(TableText, LinesSideBySideStandAsOnThePage) {
  constexpr int32_t kFont = 20;
  const std::u16string indent(30, u' ');
  const std::vector<LineCells> letterhead = {
      {{u"Rosemary", 0, 80, 0, 30, kFont}},
      {{indent + u"Placed", 300, 360, 0, 38, kFont}},
      {{indent + u"Ships", 300, 350, 0, 70, kFont}},
      {{u"Grace", 0, 50, 0, 78, kFont}},
  };
  const std::u16string expected = u"Rosemary                      Placed\n";
  EXPECT_EQ(TextOfLines(letterhead), expected + u"Grace                         Ships\n");
}

// Short words aren't taken for lines that run down the page.
TEST(TableText, AShortCellMayBeFirstInItsRow) {
  constexpr int32_t kFont = 20;
  const std::vector<LineCells> timetable = {
      {{u"PE", 100, 125, 0, 30, kFont}},
      {{u"10:10", 0, 50, 0, 40, kFont}, {u"Biology", 200, 270, 15, 40, kFont}},
      {{u"Hall", 95, 130, 0, 50, kFont}},
  };
  EXPECT_EQ(TextOfLines(timetable), u"10:10    PE       Biology\nHall\n");
}

// On a page that lies on its side, rows stand beside one another, each as wide as its letters are
// high, or a little more where it leans.
TEST(TableText, RowsOfAPageOnItsSideArePartedByTheirLines) {
  constexpr int32_t kFont = 20;
  const std::vector<LineCells> invoice = {
      {{u"Description", 100, 125, 0, 300, kFont}, {u"Amount", 110, 132, 4, 300, kFont}},
      {{u"Fence post, 180 cm", 150, 195, 0, 305, kFont}, {u"188.40", 165, 187, 4, 305, kFont}},
  };
  EXPECT_EQ(TextOfLines(invoice), u"Description    Amount\nFence post, 180 cm    188.40\n");
}

// The line below an entry may be longer than any entry, and words stand apart beside a 1.
TEST(TableText, WhatGoesOnBelowAnEntryStandsThere) {
  constexpr int32_t kFont = 20;
  const std::vector<LineCells> statement = {
      {{u"Date", 0, 40, 0, 30, kFont},
       {u"Entry", 100, 150, 6, 30, kFont},
       {u"Paid", 340, 380, 19, 30, kFont}},
      {{u"1", 0, 5, 0, 60, kFont},
       {u"Mar", 21, 50, 1, 60, kFont},
       {u"Rent", 100, 140, 5, 60, kFont},
       {u"7.00", 340, 380, 20, 60, kFont}},
      {{u"Mill Lane 4, March and April", 103, 350, 0, 90, kFont}},
      {{u"2 Mar", 0, 50, 0, 120, kFont},
       {u"Fee", 100, 130, 5, 120, kFont},
       {u"4.50", 340, 380, 21, 120, kFont}},
  };
  EXPECT_EQ(TextOfLines(statement),
            u"Date      Entry                     Paid\n"
            u"1 Mar     Rent                      7.00\n"
            u"          Mill Lane 4, March and April\n"
            u"2 Mar     Fee                       4.50\n");
}

TEST(TableText, TwoEntriesHaveColumnsWhereOneGoesOnBelow) {
  const LineCells first = {{u"2008", 0, 40, 0}, {u"University of Hull", 100, 280, 7}};
  const LineCells second = {{u"2001 - 2008", 0, 90, 0}, {u"Hill School", 100, 200, 4}};
  EXPECT_EQ(TextOfLines(std::vector<LineCells>{first, {{u"First class", 100, 200, 0}}, second}),
            u"2008         University of Hull\n"
            u"             First class\n"
            u"2001 - 2008  Hill School\n");
}

// The rows of a plan stand apart from one another, and some lines begin in a later column. Only the
// longest name reaches below its centred heading.
TEST(TableText, ParagraphsOfATableShareItsColumns) {
  const std::vector<LineCells> plan = {
      {{u"Name", 40, 80, 0}, {u"Monday", 100, 160, 6}, {u"Tuesday", 200, 270, 4}},
      {},
      {{u"Ann", 0, 30, 0}, {u"off", 100, 130, 7}, {u"9 to 17", 200, 270, 7}},
      {{u"Till 2", 200, 260, 0}},
      {},
      {{u"Benjamin", 0, 80, 0}, {u"6 to 14", 100, 170, 7}, {u"off", 200, 230, 3}},
      {},
      {{u"Ask the office for other days", 0, 290, 0}},
  };
  EXPECT_EQ(TextOfLines(plan),
            u"Name      Monday    Tuesday\n"
            u"\n"
            u"Ann       off       9 to 17\n"
            u"                    Till 2\n"
            u"\n"
            u"Benjamin  6 to 14   off\n"
            u"\n"
            u"Ask the office for other days\n");
}

// The label of its total begins under another column than any cell, and the address has other ones.
TEST(TableText, MostRowsTellTheColumns) {
  constexpr int32_t kFont = 20;
  const std::vector<LineCells> invoice = {
      {{u"Mill Lane", 0, 90, 0, 0, kFont}, {u"Order 4471", 210, 340, 9, 0, kFont}},
      {{u"Pens", 0, 40, 0, 30, kFont},
       {u"3", 200, 210, 13, 30, kFont},
       {u"8.49", 260, 300, 4, 30, kFont},
       {u"25.47", 350, 400, 5, 30, kFont}},
      {{u"Calendar", 0, 90, 0, 60, kFont},
       {u"2", 200, 210, 11, 60, kFont},
       {u"13.95", 250, 300, 4, 60, kFont},
       {u"27.90", 350, 400, 5, 60, kFont}},
      {{u"Stapler", 0, 70, 0, 90, kFont},
       {u"1", 200, 210, 14, 90, kFont},
       {u"21.75", 250, 300, 4, 90, kFont},
       {u"21.75", 350, 400, 5, 90, kFont}},
      {{u"Order total", 195, 300, 0, 120, kFont}, {u"75.12", 350, 400, 5, 120, kFont}},
  };
  EXPECT_EQ(TextOfLines(invoice),
            u"Mill Lane          Order 4471\n"
            u"Pens               3     8.49     25.47\n"
            u"Calendar           2    13.95     27.90\n"
            u"Stapler            1    21.75     21.75\n"
            u"                  Order total     75.12\n");
}

// Their gaps are no wider than those of justified prose, which aren't below one another. The marks
// of a list are, but are no cells.
TEST(TableText, NarrowTablesHaveColumns) {
  const auto text = [](std::vector<LineCells> lines) { return TextOfLines(lines); };
  EXPECT_EQ(text({{{u"Name", 0, 45, 0}, {u"In", 96, 111, 2}, {u"Out", 130, 155, 1}},
                  {{u"Ann", 0, 30, 0}, {u"8", 96, 104, 2}, {u"14", 130, 148, 1}},
                  {},
                  {{u"Benjamin", 0, 80, 0}, {u"10", 96, 114, 1}, {u"17", 130, 148, 1}}}),
            u"Name      In  Out\n"
            u"Ann       8   14\n"
            u"\n"
            u"Benjamin  10  17\n");
  EXPECT_EQ(text({{{u"The", 0, 30, 0}, {u"harbour lay", 40, 150, 1}},
                  {{u"in the dark,", 0, 110, 0}, {u"and", 120, 150, 1}},
                  {{u"no", 0, 20, 0}, {u"lamp was lit.", 30, 150, 1}}}),
            u"The harbour lay\nin the dark, and\nno lamp was lit.\n");
  EXPECT_EQ(text({{{u"1.", 0, 12, 0}, {u"Peel", 30, 70, 1}},
                  {{u"2.", 0, 12, 0}, {u"Slice", 30, 75, 1}},
                  {{u"3.", 0, 12, 0}, {u"Bake", 30, 70, 1}}}),
            u"1. Peel\n2. Slice\n3. Bake\n");
}

// Some of its words begin where columns do.
TEST(TableText, ProseBetweenRowsIsNotTornApart) {
  constexpr int32_t kFont = 15;
  const std::vector<LineCells> report = {
      {{u"Ohio", 0, 40, 0, 30, kFont}, {u"128", 200, 230, 16, 30, kFont}, {u"9", 300, 310, 7}},
      {{u"Utah", 0, 40, 0, 60, kFont}, {u"287", 200, 230, 16, 60, kFont}, {u"8", 300, 310, 7}},
      {{u"Fuel that was sold", 0, 180, 0, 90, kFont},
       {u"as reported by the states", 200, 450, 1, 90, kFont}},
      {{u"Iowa", 0, 40, 0, 120, kFont}, {u"103", 200, 230, 16, 120, kFont}, {u"7", 300, 310, 7}},
  };
  EXPECT_EQ(TextOfLines(report),
            u"Ohio                 128       9\n"
            u"Utah                 287       8\n"
            u"Fuel that was sold as reported by the states\n"
            u"Iowa                 103       7\n");
}

TEST(TableText, HeadingsStandAboveTheirColumns) {
  const std::vector<LineCells> census = {
      {{u"Counted", 135, 205, 0}, {u"Expected", 315, 395, 11}},
      {{u"Leeds", 0, 50, 0},
       {u"1990", 100, 140, 5},
       {u"2000", 200, 240, 4},
       {u"2030", 300, 340, 6},
       {u"2040", 400, 440, 6}},
      {{u"Hull", 0, 40, 0},
       {u"7", 130, 140, 9},
       {u"8", 230, 240, 8},
       {u"9", 330, 340, 9},
       {u"9", 430, 440, 9}},
      {{u"York", 0, 40, 0},
       {u"40", 120, 140, 8},
       {u"41", 220, 240, 8},
       {u"42", 320, 340, 8},
       {u"44", 420, 440, 8}},
  };
  EXPECT_EQ(TextOfLines(census),
            u"             Counted           Expected\n"
            u"Leeds     1990      2000      2030      2040\n"
            u"Hull         7         8         9         9\n"
            u"York        40        41        42        44\n");
}

// Where cells reach under others, there are no columns, and gaps are as wide as on the page.
TEST(TableText, OtherLinesKeepTheirSpaces) {
  const std::vector<LineCells> receipt = {
      {{u"MILK", 0, 40, 0}, {u"3.89", 200, 240, 16}},
      {{u"EGGS", 0, 40, 0}, {u"2 @ 3.49", 70, 150, 3}, {u"6.98", 200, 240, 5}},
      {{u"CARD PAYMENT", 0, 120, 0}, {u"10.87", 190, 240, 7}},
  };
  EXPECT_EQ(TextOfLines(receipt),
            u"MILK                3.89\n"
            u"EGGS   2 @ 3.49     6.98\n"
            u"CARD PAYMENT       10.87\n");
}

}  // namespace
}  // namespace dorvane
