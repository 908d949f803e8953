/*
 * Writes a table as a stream of records: the grid once, then row by row a record for each column.
 * The writer keeps a position in the grid, row_ and column_, that moves forward only; each cell
 * first has the grid filled up to its own place. For every column, columns_ remembers how many
 * rows the cell there still covers, so that later rows can continue it. Cells have to come in the
 * order of rows and columns, with VeldTableCellStart before the text and VeldTableCellEnd after
 * it.
 */
#include "engine/output/veld_table_writer.h"

#include <algorithm>

namespace dorvane {
namespace {

// The left edge of the column of text that the table stands in, where layout analysis knows it.
int32_t ColumnLeft(const DocZone& first_cell) {
  const int32_t left = first_cell.table->box.left;
  const int32_t column = first_cell.column_number;
  if (column < 0 || column >= first_cell.column_count) return 0;
  // Walks back to the nearest zone that holds the list of columns. When there is none, the result
  // is 0 and the grid counts from the table's own left edge: 100, 250, 500 become 0, 150, 400.
  const DocZone* group = &first_cell;
  while (group != nullptr && group->columns.empty()) group = group->previous;
  if (group == nullptr || column >= static_cast<int32_t>(group->columns.size())) return 0;
  return std::min(left, group->columns[static_cast<size_t>(column)].start);
}

// Writes each column or row as a pair of start and end, so an inner boundary comes twice: 200,
// 240, 300 with a shift of -200 give 0;40;40;100. Fewer than two boundaries add nothing.
void AddSpans(const EngineVector<int32_t>& boundaries, int32_t shift,
              EngineVector<VeldField>& fields) {
  for (size_t i = 1; i < boundaries.size(); ++i) {
    fields.push_back(boundaries[i - 1] + shift);
    fields.push_back(boundaries[i] + shift);
  }
}

}  // namespace

DocCellRange TableCellRange(const DocZone& cell) {
  // Kept at 0 or above, because std::clamp needs a lower bound that isn't above the upper one.
  const int last_row = std::max(cell.table->RowCount() - 1, 0);
  const int last_column = std::max(cell.table->ColumnCount() - 1, 0);
  DocCellRange range;
  range.first_row = std::clamp(cell.first_row, 0, last_row);
  // Bounded by the first row, so that the range is never reversed: in a table of two rows, 7 to 9
  // becomes 1 to 1.
  range.last_row = std::clamp(cell.last_row, range.first_row, last_row);
  range.first_column = std::clamp(cell.first_column, 0, last_column);
  range.last_column = std::clamp(cell.last_column, range.first_column, last_column);
  return range;
}

void VeldTableWriter::VeldTableLayout(const DocZone& first_cell) {
  table_ = first_cell.table;
  cell_ = &first_cell;
  row_count_ = std::max(table_->RowCount(), 0);
  column_count_ = std::max(table_->ColumnCount(), 0);
  // No row has been started yet; the first cell starts row 0 because its first row is above -1.
  row_ = -1;
  column_ = 0;
  columns_.assign(static_cast<size_t>(column_count_), {});
  borders_.assign(static_cast<size_t>(row_count_) * static_cast<size_t>(column_count_), {});
  // A table without rows or columns gets its grid record and the closing [A, but no records for
  // rows or cells.
  if (!borders_.empty()) CollectBorders(first_cell);
  VeldTableGridRecord(first_cell);
}

// Neighbours share a border: whichever cell comes last decides how it looks.
void VeldTableWriter::CollectBorders(const DocZone& first_cell) {
  // Takes in the cells that follow one another in the zone list, and stops at the first zone of
  // another table.
  for (const DocZone* cell = &first_cell; cell != nullptr && cell->table == table_;
       cell = cell->next) {
    const auto [first_row, last_row, first_column, last_column] = TableCellRange(*cell);
    for (int row = first_row; row <= last_row; ++row) {
      for (int column = first_column; column <= last_column; ++column) {
        VeldBorders& borders = BordersAt(row, column);
        // Only the outer edge of the cell is drawn; the places inside a cell that covers several
        // keep no lines between them.
        borders.top = row == first_row && cell->borders.top != 0;
        borders.left = column == first_column && cell->borders.left != 0;
        borders.bottom = row == last_row && cell->borders.bottom != 0;
        borders.right = column == last_column && cell->borders.right != 0;
        if (column > 0) BordersAt(row, column - 1).right = borders.left;
        if (row + 1 < row_count_) BordersAt(row + 1, column).top = borders.bottom;
        if (column + 1 < column_count_) BordersAt(row, column + 1).left = borders.right;
      }
    }
  }
}

void VeldTableWriter::VeldTableGridRecord(const DocZone& first_cell) const {
  const Rect& box = table_->box;
  EngineVector<VeldField> fields = {table_->id, box.left,      box.top,    box.right,
                                    box.bottom, column_count_, row_count_, 1};
  AddSpans(table_->columns, shifts_origin_ ? ColumnLeft(first_cell) - box.left : 0, fields);
  AddSpans(table_->rows, shifts_origin_ ? -box.top : 0, fields);
  VeldRecordWrite('j', fields);
}

void VeldTableWriter::VeldTableRowStart() {
  ++row_;
  column_ = 0;
  // Callers make sure that there is a next row, since BordersAt doesn't check its place.
  EngineVector<VeldField> fields = {0};
  for (int column = 0; column < column_count_; ++column) fields.push_back(BordersAt(row_, column));
  VeldRecordWrite('o', fields);
}

void VeldTableWriter::VeldTableCellRecord(bool is_new) {
  Column& column = columns_[static_cast<size_t>(column_)];
  VeldRecordWrite('n', {table_->id, column_ + 1, column.column_span, column.row_span,
                        is_new ? 1 : 0, cell_->alignment, 2, cell_->vertical_alignment});
  // Counts down after writing, so the column tells how many rows are left for the next one. A cell
  // over two rows is written with 2, then with 1, and then the column is free.
  column.row_span = std::max(column.row_span - 1, 0);
  ++column_;
}

void VeldTableWriter::FillRow(int end_column) {
  while (column_ < end_column) {
    Column& column = columns_[static_cast<size_t>(column_)];
    // A free column gets an empty cell with both spans 0. Otherwise the cell from above goes on,
    // which the record tells by a 0 instead of a 1.
    const bool is_free = column.row_span == 0;
    if (is_free) column.column_span = 0;
    VeldTableCellRecord(is_free);
  }
}

void VeldTableWriter::VeldTableOpen(const DocZone& cell) {
  // Cells of the same table go on in the open grid. A cell of another table closes it, and coming
  // back later writes the grid anew.
  if (table_ == cell.table) return;
  Close();
  VeldTableLayout(cell);
}

void VeldTableWriter::VeldTableCellStart(const DocZone& cell) {
  VeldTableOpen(cell);
  // Set before the filling, so that the cells filled in take the alignment of this one.
  cell_ = &cell;
  if (borders_.empty()) return;
  const DocCellRange range = TableCellRange(cell);
  // Completes the current row and any rows in between. A cell whose row has already passed doesn't
  // move the position back; it goes to the next place in the current row.
  while (range.first_row > row_) {
    if (row_ >= 0) FillRow(column_count_);
    VeldTableRowStart();
  }
  FillRow(range.first_column);
  if (column_ == column_count_) return;  // cells that overlap
  columns_[static_cast<size_t>(column_)] = {
      .row_span = range.last_row - range.first_row + 1,
      .column_span = range.last_column - range.first_column + 1,
  };
  VeldTableCellRecord(true);
}

void VeldTableWriter::VeldTableCellEnd(const DocZone& cell, bool is_last) {
  if (!borders_.empty()) {
    const DocCellRange range = TableCellRange(cell);
    // The further columns of a wide cell follow its text, marked as continued: over two columns,
    // the spans are 2 and then 1.
    while (column_ <= range.last_column) {
      columns_[static_cast<size_t>(column_)] = {
          .row_span = std::max(range.last_row - row_ + 1, 0),
          .column_span = range.last_column - column_ + 1,
      };
      VeldTableCellRecord(false);
    }
  }
  if (is_last) Close();
}

void VeldTableWriter::Close() {
  if (table_ == nullptr) return;
  if (!borders_.empty()) {
    // Completes the row begun and then the rows below it, which may have no cells at all.
    FillRow(column_count_);
    while (row_ + 1 < row_count_) {
      VeldTableRowStart();
      FillRow(column_count_);
    }
  }
  VeldRecordWrite('A');
  table_ = nullptr;
}

}  // namespace dorvane
