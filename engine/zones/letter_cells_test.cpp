/*
 * Draws rows of boxes with filled blocks for letters, has LetterCellsFind look at them, and spells
 * the first row with a space wherever LetterCellsPart reports a blank. An empty string stands for
 * a row that wasn't taken for cells. Every case goes through Parted, which finds, asks and frees
 * in that order, so no row is left over for the next case.
 */
#include "engine/zones/letter_cells.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 40, kHeight = 50;

struct Row {
  std::string text;  // a letter for each cell, '-' for an empty one, '=' for one with two letters
  int32_t side = 3;  // between two cells
  int32_t top = 20;
  std::vector<size_t> gaps = {};  // wider ones, before these cells
};

// The letters of the first row, parted as the cells say; empty if they say nothing.
std::string Parted(const std::vector<Row>& rows, bool is_turned = false) {
  Bitmap page(900, 300);
  std::vector<Rect> boxes, letters;
  std::string text;
  for (const Row& row : rows) {
    int32_t left = 20;
    for (size_t i = 0; i < row.text.size(); ++i) {
      if (std::ranges::find(row.gaps, i) != row.gaps.end()) left += 12;
      boxes.push_back({left, row.top, left + kWidth - 1, row.top + kHeight - 1});
      Rect letter = {left + 12, row.top + 12, left + 28, row.top + 38};
      // With a cell's left edge at 20, its letter takes columns 32 to 48. For '=' a strip of five
      // columns is cleared again from its middle, which leaves two pieces in one box.
      if (row.text[i] != '-') RowsFillBox(page, letter);
      if (row.text[i] == '=') RowsClearBox(page, {left + 18, row.top, left + 22, row.top + 40});
      // Further rows are drawn and found but not asked about. They are there to change what
      // becomes of the first.
      if (row.text[i] != '-' && &row == &rows.front()) {
        letters.push_back(letter);
        text += row.text[i];
      }
      left += kWidth + row.side;
    }
  }
  LetterCellsFind(boxes, page);
  if (is_turned) {
    CurrentPage() = {.width = page.width(), .height = page.height()};
    LetterCellsRotate180();
    // The letters keep the order of the text, so after the turn the first of two neighbours stands
    // further right. On a page 900 wide, columns 32 to 48 become 851 to 867.
    for (Rect& box : letters) {
      box = {page.width() - 1 - box.right, page.height() - 1 - box.bottom,
             page.width() - 1 - box.left, page.height() - 1 - box.top};
    }
    CurrentPage() = {};
  }
  std::string parted = text.substr(0, 1);
  for (size_t i = 1; i < letters.size(); ++i) {
    const std::optional<bool> is_parted = LetterCellsPart(letters[i - 1], letters[i]);
    // A single pair without an answer empties the whole result.
    if (!is_parted) return "";
    if (*is_parted) parted += ' ';
    parted += text[i];
  }
  LetterCellsFree();
  return parted;
}

TEST(LetterCells, EmptyOnesPartWords) {
  EXPECT_EQ(Parted({{"YO10-5LL--"}}), "YO10 5LL");
  EXPECT_EQ(Parted({{"YO10-5LL--"}}, true), "YO10 5LL");
  EXPECT_EQ(Parted({{.text = "YORK", .side = 14}}), "YORK");  // each has a frame of its own
}

TEST(LetterCells, GapsPartTheFieldsOfADate) {
  // Cells 2 and 4 have 15 blank columns before them, the others 3. Above, 14 between all cells
  // part nothing: it is the difference that counts.
  EXPECT_EQ(Parted({{.text = "24091963", .gaps = {2, 4}}}), "24 09 1963");
}

TEST(LetterCells, ThreeAreARowWhereLongerOnesHaveTheSame) {
  EXPECT_EQ(Parted({{"219"}, {.text = "1064", .top = 120}}), "219");
  EXPECT_EQ(Parted({{"219"}}), "");
  // The same three digits, now 15 columns apart, no longer pass for a row beside the longer one.
  EXPECT_EQ(Parted({{.text = "219", .gaps = {1, 2}}, {.text = "1064", .top = 120}}), "");
}

TEST(LetterCells, OfATableAreNone) {
  // The first row ends at 69, so one at 73 follows after 3 blank rows, as close as the cells stand
  // side by side. One at 120 leaves 50.
  EXPECT_EQ(Parted({{"46207"}, {.text = "13850", .top = 73}}), "");
  EXPECT_EQ(Parted({{"4620=7"}}), "");
  EXPECT_EQ(Parted({{"46207"}, {.text = "13850", .top = 120}}), "46207");  // two fields
}

}  // namespace
}  // namespace dorvane
