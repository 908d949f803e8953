// The records of a table in tagged page text: its grid, then row by row every cell. Grid cells that
// no zone covers are filled, so that a reader finds each row complete.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_TABLE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_VELD_TABLE_WRITER_H_

#include "engine/document/document_records.h"
#include "engine/output/veld_records.h"

namespace dorvane {

// The rows and columns of a table that a cell covers. A place outside the table moves to its
// nearest one: loaded page text may say anything. The table has at least one row and column.
struct DocCellRange {
  int first_row, last_row;
  int first_column, last_column;
};
DocCellRange TableCellRange(const DocZone& cell);

class VeldTableWriter {
 public:
  // `shifts_origin`: the grid's places count from the table's corner, not from the page's.
  explicit VeldTableWriter(bool shifts_origin) : shifts_origin_(shifts_origin) {}

  // The text of a cell stands between the two. A table opens with the first of its cells that is
  // written, and closes with the last one.
  void VeldTableOpen(const DocZone& cell);  // its grid; VeldTableCellStart does it by itself
  void VeldTableCellStart(const DocZone& cell);
  void VeldTableCellEnd(const DocZone& cell, bool is_last);

  void Close();  // if one is open

 private:
  // The cell that begins in a column or covers it.
  struct Column {
    int row_span = 0;  // from the current row on; 0 when it has ended
    int column_span = 0;
  };

  void VeldTableLayout(const DocZone& first_cell);
  void VeldTableGridRecord(const DocZone& first_cell) const;
  void CollectBorders(const DocZone& first_cell);
  void VeldTableRowStart();
  void VeldTableCellRecord(bool is_new);  // and on to the next column
  void FillRow(int end_column);
  VeldBorders& BordersAt(int row, int column) {
    return borders_[static_cast<size_t>(row * column_count_ + column)];
  }

  const bool shifts_origin_;
  const DocTable* table_ = nullptr;  // null while none is open
  const DocZone* cell_ = nullptr;    // the last one
  int row_count_ = 0, column_count_ = 0;
  int row_ = -1, column_ = 0;  // where the next cell is written
  EngineVector<Column> columns_;
  EngineVector<VeldBorders> borders_;  // row by row
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_TABLE_WRITER_H_
