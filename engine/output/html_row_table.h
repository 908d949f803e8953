// The columns of a printed table whose rows are lines of text, for HTML.
//
// Format analysis may take such a table apart into several blocks, each with columns of its own.
// Here they come from the text of all rows, so that every cell stands in the column that it is
// printed in, whatever is missing beside it. A row has several lines where one of its cells does.
#ifndef DORVANE_ENGINE_OUTPUT_HTML_ROW_TABLE_H_
#define DORVANE_ENGINE_OUTPUT_HTML_ROW_TABLE_H_

#include <cstdint>
#include <span>

#include "engine/document/format_records.h"

namespace dorvane {

class HtmlRowTable {
 public:
  struct Cell {
    const DocLine* line = nullptr;
    const WhiteMarkup* white = nullptr;  // before its text; null where the line begins
    int32_t left = 0, right = 0;
    TabKind kind = TabKind::kLeft;  // as its block has it
    bool has_figures = false;
    int cells_in_row = 0;
    int first_column = 0, last_column = 0;  // with the lines above and below it in its row
  };
  struct Column {
    int32_t left = 0, right = 0;  // of its text
    TabKind kind = TabKind::kLeft;
  };

  // False when its cells can't share columns with the rows above: it begins another table, or the
  // last of them do, which are rows of this one no more.
  bool AddRow(const DocLine& line, const LineBlock& block);

  // Behind the last row that was added: finds the lines that are no rows of their own.
  void JoinLinesOfRows();
  bool ContinuesRow(const DocLine& line) const;

  // Null where no cell begins.
  const Cell* CellBehind(const WhiteMarkup* white, const DocLine& line) const;
  const EngineVector<Column>& columns() const { return columns_; }

 private:
  struct Range {
    int first = 0, last = -1;
  };
  struct Line {
    const DocLine* line = nullptr;
    std::span<Cell> cells;
    bool continues_row = false;
  };

  static EngineVector<const Cell*> PlacesIn(std::span<const Cell* const> row, const Line& line);
  bool ContinuesRow(size_t index, std::span<const Cell* const> places, int32_t row_distance) const;
  int32_t DistanceOfRows() const;
  int32_t DistanceAbove(size_t line) const;
  size_t StartOfNextTable(size_t row) const;
  bool FindColumns();
  Range ColumnsOf(const Cell& cell) const;
  void AddToColumns(const Cell& cell);
  bool AreOne(const Column& left, const Column& right) const;
  TabKind KindOf(int column) const;

  EngineVector<Cell> cells_;  // line by line
  EngineVector<Line> lines_;  // once they are joined
  EngineVector<Column> columns_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_ROW_TABLE_H_
