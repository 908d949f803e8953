// The text of a page's zones in HTML: paragraphs in the classes of their fonts, underlines, tables,
// text columns side by side, and in pages with fixed places each line where it stands.
//
// A paragraph stays open from line to line, until it ends or something else begins.
#ifndef DORVANE_ENGINE_OUTPUT_HTML_ZONE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_HTML_ZONE_WRITER_H_

#include <cstdint>
#include <optional>

#include "engine/document/page_document.h"
#include "engine/output/html_lines.h"
#include "engine/output/html_row_table.h"
#include "engine/output/html_text.h"
#include "engine/output/page_text_request.h"

namespace dorvane {

class HtmlZoneWriter {
 public:
  // `top` is what lies above the page's text, in points.
  HtmlZoneWriter(OutputFormat format, int32_t top);

  // `entry` gets the page's title from the first text; null for none.
  void HtmlZoneWrite(const DocZone& zone, HtmlPageEntry* entry);

  // Behind the last zone: ends what is still open.
  void Finish();

 private:
  // Some lines are the row of a small table.
  struct Row {
    bool IsTable() const { return block != nullptr || split != nullptr; }

    const LineBlock* block = nullptr;    // whose columns the line has, or
    const WhiteMarkup* split = nullptr;  // behind a label, with its paragraph in the second cell
    int column = 0;                      // of the block, where the text is
  };
  struct LabelText {
    int32_t right = 0;
    bool flows = false;  // or else each line ends where it does in print
  };
  // A cell of the row table, whose row is written once all its lines are.
  struct RowCell {
    const HtmlRowTable::Cell* first = nullptr;  // of its lines
    int first_line = 0, last_line = 0;          // within the row
    EngineString text;
  };

  bool HasFixedPlaces() const { return is_fixed_ && table_ == nullptr; }
  void TakeTitle(HtmlPageEntry& entry) const;

  // Text columns.
  void StartColumns(const DocZone& zone);
  void StartColumn(int32_t column);
  void EndColumns();

  // Recognised tables.
  void StartTable(const DocTable& table);
  void StartTableCell(const DocZone& cell);
  void EndTableCell(const DocZone& cell);
  void EndTableRow();
  void EndTable();

  // Lines.
  void HtmlLinesWrite();
  void WritePicturesAbove(const DocLine& line) const;
  LabelText TextBesideLabel(const DocLine& first) const;
  bool GoesOnBesideLabel(const DocLine& line) const;
  Row RowOf(const DocLine& line) const;
  void StartRowTable(const DocLine& first);
  void EndRowTable();
  void StartRow(const DocLine& line, Row& row);
  void StartLineText(const DocLine& line, const Row& row);
  void EndLine(const DocLine& line, const Row& row, bool is_joined);
  bool HtmlLineWrite(DocLine& line, Row& row);
  void StartTextBehind(const WhiteMarkup& white, const DocLine& line, Row& row);
  void OpenRowTableCell(const HtmlRowTable::Cell& cell);
  void EndRowTableCell();
  void WriteRow();
  void EndRowCell();
  void EndLabelTable();
  int32_t ZoneLeft() const { return zone_->line_left - origin_x_; }  // as lines count it
  void OpenTextAt(int32_t font, int32_t x, const DocLine& line, int32_t height_font);

  const bool is_fixed_;     // everything has its place
  const bool has_columns_;  // side by side
  const bool repeats_lines_;
  const int32_t top_;
  const HtmlLines forms_;
  HtmlText text_;

  // The table of text columns.
  bool is_column_table_open_ = false;
  bool is_column_open_ = false;
  bool is_column_due_ = false;
  EngineVector<int32_t> column_widths_;

  // The recognised table; null while none is open.
  const DocTable* table_ = nullptr;
  bool is_table_cell_open_ = false;
  int table_row_ = -1;  // -1: none is open
  int next_row_ = 0;    // by count
  int cells_in_row_ = 0;

  const DocZone* zone_ = nullptr;
  int32_t origin_x_ = 0, origin_y_ = 0;     // of its lines
  std::optional<HtmlRowTable> row_table_;   // that is open
  EngineVector<int32_t> row_table_places_;  // where its columns begin, and the last one ends
  EngineVector<RowCell> row_cells_;
  RowCell* open_cell_ = nullptr;
  int cell_start_ = 0;             // in the page's text, where what belongs to the open cell begins
  int row_line_ = 0;               // that is being written
  bool is_row_cell_open_ = false;  // beside a label
  bool is_label_table_open_ = false;  // as long as the text beside the label goes on
  int32_t label_middle_ = 0;          // between where the label and that text begin
  int32_t lines_beside_initial_ = 0;  // still to come; 0: no table for them is open
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_ZONE_WRITER_H_
