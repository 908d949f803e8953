/*
 * Checks the records of a table of two rows and two columns against the full expected text. Each
 * case gives the ranges of its cells; TableOfCells links them as zones of one table and runs them
 * through VeldTableWriter, with an x as the text of each cell. The place of an x among the records
 * shows which were written before the cell's text and which after it.
 */
#include "engine/output/veld_table_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/output/page_text_buffer.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// Frees the buffer after copying, so that the next case starts with an empty one.
std::string TakeText() {
  std::vector<uint8_t> bytes(static_cast<size_t>(PageTextPending()));
  MemStream stream(bytes);
  PageTextCopyTo(stream);
  PageTextBufferFree();
  return {bytes.begin(), bytes.end()};
}

struct Cell {
  int first_row, last_row, first_column, last_column;
};

// A table of two rows and two columns, and its cells.
class TableOfCells {
 public:
  // The zones get their number at once and the vector doesn't grow later, because the zones point
  // to each other and to the table. For the same reason an object shouldn't be copied.
  explicit TableOfCells(const std::vector<Cell>& cells) : zones(cells.size()) {
    table.id = 9;
    table.box = {100, 200, 500, 300};
    table.columns = {100, 250, 500};
    table.rows = {200, 240, 300};
    for (size_t i = 0; i < cells.size(); ++i) {
      zones[i].table = &table;
      zones[i].layout_flags = kTableCell;
      zones[i].first_row = cells[i].first_row;
      zones[i].last_row = cells[i].last_row;
      zones[i].first_column = cells[i].first_column;
      zones[i].last_column = cells[i].last_column;
      if (i > 0) zones[i - 1].next = &zones[i];
    }
  }

  std::string Write() {
    VeldTableWriter writer(true);
    for (DocZone& zone : zones) {
      writer.VeldTableCellStart(zone);
      PageTextPutByte('x');
      writer.VeldTableCellEnd(zone, zone.next == nullptr);
    }
    // Adds nothing here, as the last cell has already closed the table.
    writer.Close();
    return TakeText();
  }

  DocTable table;
  std::vector<DocZone> zones;
};

TEST(VeldTableWriterTest, EveryRowIsComplete) {
  // Places count from the table's corner at 100, 200: the columns 100 to 250 and 250 to 500 become
  // 0;150;150;400.
  const std::string grid = "[j;9;100;200;500;300;2;2;1;0;150;150;400;0;40;40;100]";
  const std::string row = "[o;0;0000;0000]";
  // In an [n; record the second number is the column, then come the column span and the row span,
  // and then 1 for a new cell or 0 for one that goes on. Where cells overlap and the row is
  // already full, an x comes without any record.
  const struct {
    const char* what;
    std::vector<Cell> cells;
    std::string expected;
  } cases[] = {
      {"a cell over both columns",
       {{0, 0, 0, 1}, {1, 1, 0, 0}, {1, 1, 1, 1}},
       row + "[n;9;1;2;1;1;0;2;0]x[n;9;2;1;1;0;0;2;0]" + row +
           "[n;9;1;1;1;1;0;2;0]x[n;9;2;1;1;1;0;2;0]x[A"},
      {"a cell over both rows",
       {{0, 1, 0, 0}, {0, 0, 1, 1}, {1, 1, 1, 1}},
       row + "[n;9;1;1;2;1;0;2;0]x[n;9;2;1;1;1;0;2;0]x" + row +
           "[n;9;1;1;1;0;0;2;0][n;9;2;1;1;1;0;2;0]x[A"},
      {"the last row has no cells",
       {{0, 0, 1, 1}},
       row + "[n;9;1;0;0;1;0;2;0][n;9;2;1;1;1;0;2;0]x" + row +
           "[n;9;1;0;0;1;0;2;0][n;9;2;0;0;1;0;2;0][A"},
      {"places outside the table",
       {{-2, -2, -2, -2}, {7, 9, 7, 9}},
       row + "[n;9;1;1;1;1;0;2;0]x[n;9;2;0;0;1;0;2;0]" + row +
           "[n;9;1;0;0;1;0;2;0][n;9;2;1;1;1;0;2;0]x[A"},
      {"cells that overlap",
       {{1, 1, 0, 1}, {1, 1, 0, 1}, {0, 0, 0, 0}},
       row + "[n;9;1;0;0;1;0;2;0][n;9;2;0;0;1;0;2;0]" + row +
           "[n;9;1;2;1;1;0;2;0]x[n;9;2;1;1;0;0;2;0]xx[A"},
  };
  for (const auto& [what, cells, expected] : cases) {
    EXPECT_EQ(TableOfCells(cells).Write(), grid + expected) << what;
  }
  TableOfCells no_grid({{0, 0, 0, 0}});
  // One boundary encloses no row or column, so both counts are 0 and just the grid, the text and
  // the end are left.
  no_grid.table.columns = no_grid.table.rows = {0};
  EXPECT_EQ(no_grid.Write(), "[j;9;100;200;500;300;0;0;1]x[A");
}

TEST(VeldTableWriterTest, NeighboursShareTheirBorder) {
  TableOfCells cells({{0, 0, 0, 0}, {0, 0, 1, 1}, {1, 1, 0, 1}});
  cells.zones[1].borders = {1, 0, 1, 1};  // left, top, right, bottom
  cells.zones[2].borders = {0, 1, 0, 0};
  const std::string text = cells.Write();
  // The first cell has no borders of its own; its last digit, the right side, comes from the left
  // border of its neighbour.
  EXPECT_NE(text.find("[o;0;0001;0111]"), std::string::npos) << text;
  EXPECT_NE(text.find("[o;0;1000;1000]"), std::string::npos) << text;
}

}  // namespace
}  // namespace dorvane
