/*
 * Checks how columns of text that stand side by side are judged: whether their lines keep step,
 * whether one notes the entries of the other, and how many columns a set of cells holds. No page
 * is drawn for this. The cases give baselines by hand, ColumnOf() makes cells of them, and what
 * RowBondOf(), FindNotedEntries() and ColumnsIn() return is compared with the expected values. The
 * tests share nothing but that helper, so their order doesn't matter.
 */
#include "engine/plan/row_bond.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/plan/column_judge.h"

namespace dorvane {
namespace {

struct Lines {
  int32_t left, length;  // the length in letter sizes; every other line ends early
  std::vector<int32_t> baselines;
  int32_t size = 40;
};

// Lines are numbered from 0 in each column, so cells of two columns have the same numbers until a
// test gives them others. Even ones have the full length and odd ones lose four letter sizes: at
// size 40 and length 12 they are 480 and 320 wide.
TextColumn ColumnOf(const Lines& lines) {
  const int32_t size = lines.size, high = 3 * size / 4;
  TextCells cells;
  for (const int32_t baseline : lines.baselines) {
    const auto number = static_cast<int32_t>(cells.size());
    const int32_t length = size * lines.length - (number % 2 == 0 ? 0 : 4 * size);
    TextCell cell = {.line = number, .size = size, .baseline = baseline, .words = 3};
    cell.box = {lines.left, baseline - high, lines.left + length, baseline};
    cell.first_word = {lines.left, baseline - high, lines.left + 2 * size, baseline};
    cells.push_back(cell);
  }
  return TextColumn(cells);
}

// Equal baselines alone make no bond: the addresses are level on all nine lines, in steps of 50
// and 150, and still give kUnknown. The dates give kEachLine although the heading at 440 has
// nothing beside it. On the creased slip three lines are within 1 of their neighbours and two are
// 16 off, which mustn't count as kNone.
TEST(RowBond, LinesThatBelongTogetherKeepStep) {
  const struct {
    const char* what;
    Lines left, right;
    RowBond bond;
  } kCases[] = {{"times beside entries of two or three lines, without white between them",
                 {0, 5, {100, 200, 300, 400, 580, 680, 830, 980}},
                 {300,
                  20,
                  {100, 150, 200, 250, 300, 350, 400, 450, 580, 630, 680, 730, 780, 830, 880, 930,
                   980, 1030}},
                 RowBond::kSure},
                {"dates with a heading among them",
                 {0, 5, {100, 180, 260, 440, 520, 600, 680}},
                 {300, 15, {100, 180, 260, 520, 600, 680}},
                 RowBond::kEachLine},
                {"a panel beside the text of a slide",
                 {0, 7, {187, 322, 427, 558, 663}},
                 {600, 21, {176, 305, 378, 495, 612, 685, 802}},
                 RowBond::kNone},
                {"rows of addresses",
                 {0, 9, {100, 150, 200, 350, 400, 450, 600, 650, 700}},
                 {500, 8, {100, 150, 200, 350, 400, 450, 600, 650, 700}},
                 RowBond::kUnknown},
                {"prose on common lines",
                 {0, 20, {100, 150, 200, 300, 350, 400, 450, 550, 600}},
                 {1000, 20, {100, 150, 200, 250, 300, 350, 450, 500, 550, 600}},
                 RowBond::kUnknown},
                {"the rows of a creased slip",
                 {0, 5, {153, 222, 290, 537, 607}},
                 {300, 16, {137, 221, 274, 432, 538, 608}},
                 RowBond::kUnknown}};
  for (const auto& [what, left, right, bond] : kCases) {
    EXPECT_EQ(RowBondOf(ColumnOf(left), ColumnOf(right)), bond) << what;
    // The bond must not depend on which column comes first.
    EXPECT_EQ(RowBondOf(ColumnOf(right), ColumnOf(left)), bond) << what;
  }
}

// In the centred case 125 is halfway between 100 and 150, and 275 of the other column halfway
// between 250 and 300, so either side may hold the cell of several lines. In the last case 125 is
// halfway between two lines as well, but both columns go on in steps of 50 and no white parts the
// rows.
TEST(RowBond, CellsOfSeveralLinesStandInTheMiddleOfTheirRows) {
  const struct {
    const char* what;
    Lines left, right;
    bool are_cells;
  } kCases[] = {
      {"centred", {0, 6, {125, 250, 300, 425}}, {300, 8, {100, 150, 275, 400, 450}}, true},
      {"at the foot", {0, 6, {150, 250, 300, 450}}, {300, 8, {100, 150, 300, 400, 450}}, true},
      {"paragraphs", {0, 9, {100, 250, 300, 350, 450}}, {500, 9, {100, 150, 250, 400, 450}}, false},
      {"lines of one distance",
       {0, 6, {125, 175, 225, 275}},
       {300, 8, {100, 150, 200, 250}},
       false},
  };
  for (const auto& [what, left, right, are_cells] : kCases) {
    // Where are_cells is false, any bond but kEachLine will do.
    EXPECT_EQ(RowBondOf(ColumnOf(left), ColumnOf(right)) == RowBond::kEachLine, are_cells) << what;
    EXPECT_EQ(RowBondOf(ColumnOf(right), ColumnOf(left)) == RowBond::kEachLine, are_cells) << what;
  }
}

// The first entry isn't counted: notes at 100, 320, 540 and 760 give three starts, and the heading
// at 940 gives none, as the text ends at 829. In the list, 200 and 400 have no line of text level
// with them, and no starts are expected at all.
TEST(RowBond, NotesWaitUntilTheEntriesBesideThemEnd) {
  const struct {
    const char* what;
    Lines notes, text;
    ptrdiff_t starts;
    bool are_rows;
  } kCases[] = {{"at one distance, with a heading below",
                 {0, 5, {100, 320, 540, 760, 940}},
                 {300, 20, {100, 169, 228, 320, 389, 448, 540, 609, 668, 760, 829}},
                 3,
                 true},
                {"larger ones, a little lower than the first lines",
                 {0, 5, {125, 275, 475, 625}},
                 {300, 20, {100, 150, 250, 300, 350, 450, 500, 600, 650}},
                 3,
                 true},
                {"of two lines",
                 {0, 5, {100, 150, 300, 350, 500, 550}},
                 {300, 20, {100, 150, 200, 300, 350, 400, 500, 550, 600}},
                 2,
                 false},
                {"sentences in smaller type, behind the text of a manual",
                 {1900, 15, {432, 479, 791, 841, 888, 1223, 1270}, 36},
                 {100, 30, {449, 518, 586, 657, 808, 877, 946, 1013, 1085, 1239, 1308, 1377}, 46},
                 2,
                 false},
                {"a list beside paragraphs",
                 {0, 5, {100, 200, 300, 400, 500, 600}},
                 {300, 20, {100, 150, 250, 300, 350, 450, 500, 550, 600, 650}},
                 0,
                 false}};
  for (const auto& [what, notes, text, starts, are_rows] : kCases) {
    // The notes are passed first wherever they stand, as those of the manual do at the right. The
    // two have different parts, so they aren't swapped as for RowBondOf().
    const NotedEntries entries = FindNotedEntries(ColumnOf(notes), ColumnOf(text));
    EXPECT_EQ(std::ssize(entries.starts), starts) << what;
    EXPECT_EQ(entries.are_rows, are_rows) << what;
  }
}

// Each line tells about its own column only.
TEST(ColumnJudge, ColumnsAreFoundHoweverManyStandSideBySide) {
  for (const ptrdiff_t count : {2, 8}) {
    TextCells cells;
    for (int32_t column = 0; column < count; ++column) {
      for (TextCell cell : ColumnOf({600 * column, 12, {100, 150, 200, 250, 300, 350}}).cells) {
        // Counted on over all columns, so that no two cells share a line although they are level.
        cell.line = static_cast<int32_t>(cells.size());
        cells.push_back(cell);
      }
    }
    EXPECT_EQ(std::ssize(ColumnsIn(cells)), count);
  }
}

// A few lines that reach over two columns are as many as a short one has.
TEST(ColumnJudge, AShortColumnIsFoundWhereFewLinesReachOverIt) {
  TextCells cells;
  const std::vector<int32_t> rows = {100, 150, 200,  250,  300,  350,  400,  450,
                                     500, 550, 600,  650,  700,  750,  800,  850,
                                     900, 950, 1000, 1050, 1100, 1150, 1200, 1250};
  // The middle column gets 4 lines beside 24 in each of the others.
  const std::vector<int32_t> few(rows.begin(), rows.begin() + 4);
  for (const auto& [left, lines] :
       {std::pair(0, rows), std::pair(600, few), std::pair(1200, rows)}) {
    for (TextCell cell : ColumnOf({left, 12, lines}).cells) {
      // Here level cells do share a line across the columns, since the baseline serves as its
      // number.
      cell.line = cell.baseline;
      cells.push_back(cell);
    }
  }
  EXPECT_EQ(std::ssize(ColumnsIn(cells)), 2);
  // The same cells give one column more when 3 is passed.
  EXPECT_EQ(std::ssize(ColumnsIn(cells, 3)), 3);
}

}  // namespace
}  // namespace dorvane
