/*
 * Turns the zones of a page into HTML in the page's text buffer, one zone per call. HtmlZoneWrite
 * first opens or closes the tables around a zone, for text columns and for recognised tables, and
 * then goes through its lines. RowOf decides for each line whether it is running text, a row of a
 * small table or a label with its paragraph, and the steps after it open and close tags to match.
 * Paragraphs, columns and recognised tables can stay open from one zone to the next, so zones must
 * come in order and Finish must follow the last.
 */
#include "engine/output/html_zone_writer.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <optional>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/word_patterns.h"
#include "engine/output/html_parts.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/plain_text_characters.h"
#include "engine/output/veld_table_writer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// ---- Tags ----

struct TableForm {
  bool has_border = false;
  int32_t cell_spacing = 0;
  std::optional<HtmlPlace> place = {};
  std::optional<int32_t> width = {};
};

// The style attribute exists only when there is a place or a width, and its closing quote hangs on
// the same condition. A place of 10, 20 with a width of 300 gives left 10pt, top 20pt and width
// 300pt in one attribute.
void HtmlTableOpen(const TableForm& form) {
  PageTextPrint(
      "<TABLE border=\"%d\" frame=\"border\" rules=\"all\" cellpadding=\"1\" cellspacing=\"%d\"",
      form.has_border, form.cell_spacing);
  if (form.place || form.width) PageTextPut(" style=\"");
  if (form.place) {
    PageTextPrint("position:absolute; left: %dpt; top: %dpt", form.place->left, form.place->top);
  }
  if (form.place && form.width) PageTextPut("; ");
  if (form.width) PageTextPrint("width:%dpt", *form.width);
  PageTextPut(form.place || form.width ? "\">\n" : ">\n");
}

void HtmlColGroup(std::span<const int32_t> widths) {
  PageTextPut("<COLGROUP>\n");
  // A single column gets a COL without a width, and so does an empty list.
  if (widths.size() < 2) {
    PageTextPut("<COL>\n");
  } else {
    for (const int32_t width : widths) PageTextPrint("<COL style=\"width: %dpt\">\n", width);
  }
  PageTextPut("</COLGROUP>\n");
}

struct CellForm {
  int column_span = 1, row_span = 1;
  const char* horizontal = "left";
  const char* vertical = "top";
  int32_t width = 0;   // 0: not told
  int32_t indent = 0;  // of the text in it
};

// Also ends the tag that the caller left open, so it must be called even when there is no width.
// An indent without a width is dropped.
void PutWidth(int32_t width, int32_t indent = 0) {
  if (width > 0) {
    PageTextPrint(" style=\"width:%dpt", width);
    if (indent > 0) PageTextPrint("; padding-left:%dpt", indent);
    PageTextPut("\"");
  }
  PageTextPut(">\n");
}

void HtmlCellOpen(const CellForm& form) {
  PageTextPrint("\n<TD COLSPAN=%d ROWSPAN=%d align=\"%s\" valign=\"%s\"", form.column_span,
                form.row_span, form.horizontal, form.vertical);
  PutWidth(form.width, form.indent);
}

void HtmlPlainCellOpen(int32_t width) {
  PageTextPut("\n<TD align=\"left\" valign=\"top\"");
  PutWidth(width);
}

// ---- Measures ----

const char* HorizontalAlignment(const DocZone& cell) {
  return cell.alignment == 2 ? "center" : cell.alignment == 3 ? "right" : "left";
}
const char* VerticalAlignment(const DocZone& cell) {
  return cell.vertical_alignment == 1 ? "bottom" : cell.vertical_alignment == 2 ? "middle" : "top";
}
// Of text in some lines of a row.
const char* VerticalAlignment(int first_line, int last_line, int line_count) {
  if (line_count == 1 || (first_line > 0 && last_line + 1 < line_count)) return "middle";
  return first_line == 0 ? "top" : "bottom";
}
const char* ColumnAlignment(TabKind kind) {
  return kind == TabKind::kRight ? "right" : kind == TabKind::kCentre ? "center" : "left";
}

// Between boundaries.
EngineVector<int32_t> HtmlColumnWidths(std::span<const int32_t> places) {
  EngineVector<int32_t> widths;
  // There is one width fewer than boundaries, so an empty list or a single place gives none.
  for (size_t i = 1; i < places.size(); ++i) {
    widths.push_back(HtmlPoints(places[i] - places[i - 1]));
  }
  return widths;
}

// Where the cells of two neighbours meet, so that their texts touch the edges that they have on the
// page.
int32_t ColumnBoundary(const HtmlRowTable::Column& before, const HtmlRowTable::Column& column) {
  // A left-aligned column fixes the boundary by itself, and otherwise a right-aligned neighbour
  // before it does. With neither, the gap is halved: texts that end at 200 and begin at 260 meet
  // at 230.
  if (column.kind == TabKind::kLeft) return column.left;
  return before.kind == TabKind::kRight ? before.right : std::midpoint(before.right, column.left);
}

// The first column begins at the zone's edge, `left`.
EngineVector<int32_t> RowTablePlaces(const HtmlRowTable& table, int32_t left) {
  const EngineVector<HtmlRowTable::Column>& columns = table.columns();
  EngineVector<int32_t> places = {left};
  for (size_t i = 1; i < columns.size(); ++i) {
    places.push_back(ColumnBoundary(columns[i - 1], columns[i]));
  }
  // This makes one place more than there are columns, which WriteRow needs to find the right edge
  // of the last one.
  places.push_back(columns.back().right);
  return places;
}

int32_t LineHeight(int32_t font) {
  const DocFont* const record = DocFontGet(font);
  return record != nullptr ? std::max(record->line_height, 0) : 0;
}

// Of text that stands far from the zone's edge, as a total below prices.
int32_t HtmlIndent(int32_t distance, const DocLine& line) {
  // Compared in page units, before rounding to points. A distance of exactly one line height is
  // still no indent.
  return distance > LineHeight(line.main_font) ? HtmlPoints(distance) : 0;
}

// Its paragraph goes on at the edge, and not below the text behind the label.
bool GoesOnBelowLabel(const DocLine& line, const WhiteMarkup& label) {
  // With the line at 100 and the text behind the label at 200, a next line at 140 returns to the
  // edge, while one at 150 or beyond stands below the text.
  const DocLine* const next = (line.flags & kParagraphEnds) == 0 ? DocLineNext(line) : nullptr;
  return next != nullptr && next->left < std::midpoint(line.left, label.end);
}

// In flowing text, where a label gets a cell of its own. The first word of a verse may be taken for
// one where the next line begins below the second word.
bool HasLabel(const DocLine& line) {
  constexpr int32_t kWideGap = 8;  // quarter characters
  const WhiteMarkup* const white = line.label_white;
  // The white must have at least one character before it and lie within the line, or else the
  // label's range of characters would be empty or run past the line.
  if (white == nullptr || white->position <= line.first_position ||
      white->position > line.last_position || GoesOnBelowLabel(line, *white)) {
    return false;
  }
  const auto label = ZoneCharacters(*line.zone, line.first_position, white->position - 1);
  // A gap of more than two characters is enough by itself. After a narrower one, the word before
  // it must match a known pattern.
  return ToQuarterChars(white->end - white->start, line.main_font) > kWideGap ||
         ClassifyWordPattern(label) != WordPattern::kNone;
}

// Browsers make one of several spaces.
void PutBlanks(int count) {
  for (; count > 0; --count) PageTextPut("&nbsp;");
}

int32_t EmptyLinesBelow(const DocLine& line) {
  constexpr int32_t kMost = 2;
  const DocLine* const next = DocLineNext(line);
  const int32_t height = LineHeight(line.main_font);
  if (next == nullptr || height == 0) return 0;
  // Rounded to whole lines: with a height of 40, baselines 100 apart give (100 + 20) / 40 - 1 = 1
  // + 1 empty lines, and 40 apart give none. Lines that nearly share a baseline give -1, which
  // EndLine treats as none.
  return std::min((next->baseline - line.baseline + height / 2) / height - 1, kMost);
}

// A caption may begin the group.
int32_t WidestOfGroup(const DocZone& first) {
  int32_t width = first.text_box.Across();
  for (const DocZone* zone = first.next; zone != nullptr && !zone->HasLayoutFlags(kGroupStart);
       zone = zone->next) {
    width = std::max(width, zone->text_box.Across());
  }
  return width;
}

}  // namespace

// A format has fixed places or text columns or neither, but not both.
HtmlZoneWriter::HtmlZoneWriter(OutputFormat format, int32_t top)
    : is_fixed_(format == OutputFormat::kHtml108),
      has_columns_(format == OutputFormat::kHtml || format == OutputFormat::kHtml109),
      repeats_lines_(SettingGet(Setting::kRepeatLines) != 0),
      top_(top),
      forms_(CurrentDocument().page) {}

void HtmlZoneWriter::HtmlZoneWrite(const DocZone& zone, HtmlPageEntry* entry) {
  TraceStep(TraceStepCode::kWorkUnit);
  // Checked before any member changes, so a zone is left out as a whole and the state still fits
  // the zones already written.
  if (StateHasAny(EngineState::kOutputCloseRequested)) return;
  zone_ = &zone;
  text_.StartZone(zone);
  PageDocument& document = CurrentDocument();
  document.html.code_page = zone.code_page;
  // Where lines are counted from their zone, adding the origin gives places on the page. ZoneLeft
  // subtracts it again and is then 0.
  origin_x_ = document.page.are_lines_relative ? zone.line_left : 0;
  origin_y_ = document.page.are_lines_relative ? zone.text_box.top : 0;
  // A zone that yields no title leaves it empty, and a later zone can still supply it.
  if (entry != nullptr && entry->title.empty()) TakeTitle(*entry);

  const bool is_in_columns = zone.column_index != kDocUnset;
  // The order matters: an old column table ends before a new one starts, and its cell opens last.
  // While a recognised table is open none of this happens, because the table has to stay whole
  // within its column.
  if (table_ == nullptr && is_column_table_open_ && !is_in_columns) EndColumns();
  if (table_ == nullptr && has_columns_ && zone.HasLayoutFlags(kGroupStart)) StartColumns(zone);
  if (table_ == nullptr && is_column_due_) StartColumn(zone.column_index);
  const bool is_cell = zone.HasLayoutFlags(kTableCell) && zone.table != nullptr;
  if (is_cell) StartTableCell(zone);
  HtmlLinesWrite();
  if (is_cell) EndTableCell(zone);

  // EndTableCell may just have closed the recognised table. Until it has, the decision about
  // columns waits.
  if (!is_column_table_open_ || table_ != nullptr) return;
  if (zone.next == nullptr || zone.next->HasLayoutFlags(kGroupStart)) {
    EndColumns();
  } else {
    // The cell is not opened here but by the next zone's call, when that zone is the current one.
    is_column_due_ = zone.next->column_index != zone.column_index;
  }
}

void HtmlZoneWriter::Finish() {
  // From the inside outwards, since a recognised table can lie in a cell of the column table.
  if (table_ != nullptr) EndTable();
  text_.HtmlDivClose();
  if (is_column_table_open_) EndColumns();
}

void HtmlZoneWriter::TakeTitle(HtmlPageEntry& entry) const {
  constexpr size_t kLongestTitle = 60, kLongestText = 59;
  // A title from the settings comes first and leaves is_title_from_page as it was.
  if (const char* const title = SettingGetString(Setting::kHtmlIndexTitle)) {
    entry.title = EngineString(std::string_view(title).substr(0, kLongestTitle));
    return;
  }
  const DocLine* const line = DocLineFirst(*zone_);
  if (zone_->kind != DocZoneKind::kText || line == nullptr) return;
  const WhiteMarkup* white = line->whites.first;
  for (int32_t position = line->first_position; position <= line->last_position; ++position) {
    // Whites are taken in step with the characters, each giving one space before the character at
    // its position.
    for (; white != nullptr && white->position <= position; white = white->next) entry.title += ' ';
    const uint8_t code = zone_->characters[static_cast<size_t>(position)].code;
    const uint8_t shown = code == kUnrecognisedCode ? MarkSetting(Setting::kRejectMark) : code;
    entry.title += static_cast<char>(shown);
  }
  if (entry.title.size() > kLongestText) entry.title.resize(kLongestText);
  entry.is_title_from_page = true;
}

// ---- Text columns ----

void HtmlZoneWriter::StartColumns(const DocZone& zone) {
  constexpr int32_t kColumnSpacing = 10;
  if (is_column_table_open_) EndColumns();
  text_.HtmlDivClose();
  column_widths_.clear();
  int32_t end = 0;  // layout analysis may give the last column the width of the page
  for (const DocSpan& column : zone.columns) {
    // A column begins no further left than the one before it ends. Spans of 0 to 300 and 0 to 600
    // thus give widths of 300 and 300, before the conversion to points.
    column_widths_.push_back(HtmlPoints(column.end - std::max(column.start, end)));
    end = std::min(column.end, zone.columns.back().end);
  }
  // Without known columns the group becomes a single column, as wide as its widest zone.
  if (column_widths_.empty()) {
    column_widths_.push_back(HtmlPoints(WidestOfGroup(zone)));
  }
  HtmlTableOpen({.cell_spacing = kColumnSpacing});
  HtmlColGroup(column_widths_);
  PageTextPut("<TR>\n");
  // No cell is open yet. HtmlZoneWrite sees that one is due and calls StartColumn straight away.
  is_column_table_open_ = is_column_due_ = true;
}

void HtmlZoneWriter::StartColumn(int32_t column) {
  text_.HtmlDivClose();
  if (is_column_open_) PageTextPut("</TD>\n");
  // An index outside the known columns still gets its cell, but without a width.
  const bool is_known = column >= 0 && static_cast<size_t>(column) < column_widths_.size();
  HtmlPlainCellOpen(is_known ? column_widths_[static_cast<size_t>(column)] : 0);
  is_column_open_ = true;
  is_column_due_ = false;
}

void HtmlZoneWriter::EndColumns() {
  text_.HtmlDivClose();
  if (is_column_open_) PageTextPut("</TD>\n");
  PageTextPut("</TR>\n</TABLE>\n");
  is_column_table_open_ = is_column_open_ = is_column_due_ = false;
}

// ---- Recognised tables ----

void HtmlZoneWriter::StartTable(const DocTable& table) {
  // Tables may follow one another directly, and only one is tracked at a time.
  if (table_ != nullptr) EndTable();
  text_.HtmlDivClose();
  TableForm form{.has_border = zone_->kind != DocZoneKind::kCaption,
                 .width = HtmlPoints(table.box.Across())};
  if (is_fixed_) {
    form.place = HtmlPlace{HtmlPoints(table.box.left), HtmlPoints(table.box.top) + top_};
  }
  HtmlTableOpen(form);
  HtmlColGroup(HtmlColumnWidths(table.columns));
  table_ = &table;
  next_row_ = 0;
  // Undone in EndTable, so that the setting lasts exactly as long as table_ is set.
  text_.SetInTable(true);
}

void HtmlZoneWriter::StartTableCell(const DocZone& cell) {
  if (cell.table != table_) StartTable(*cell.table);
  const DocCellRange range = TableCellRange(cell);
  if (table_row_ < 0) {
    const EngineVector<int32_t> heights = HtmlColumnWidths(table_->rows);
    if (heights.empty()) {
      PageTextPut("<TR>\n");
    } else {
      // Heights are taken by counting the rows opened, not by the cell's own row number. If more
      // rows open than there are heights, the last one is used again: with three heights, a fourth
      // row gets the third.
      const size_t row = std::min(static_cast<size_t>(next_row_), heights.size() - 1);
      PageTextPrint("<TR style=\"height: %dpt\">\n", heights[row]);
    }
    // EndTableCell compares the next cell's first row with this to see where the row ends.
    table_row_ = range.first_row;
    ++next_row_;
    cells_in_row_ = 0;
  }
  // More cells than columns: their text joins the last one.
  if (is_table_cell_open_ && cells_in_row_ >= table_->ColumnCount()) return;
  text_.HtmlDivClose();
  if (is_table_cell_open_) PageTextPut("</TD>\n");
  const EngineVector<int32_t> widths = HtmlColumnWidths(table_->columns);
  int32_t width = 0;
  // A spanning cell is as wide as its columns together. The second condition guards against a
  // range that reaches beyond the known columns.
  for (int i = range.first_column; i <= range.last_column && i < std::ssize(widths); ++i) {
    width += widths[static_cast<size_t>(i)];
  }
  HtmlCellOpen({.column_span = range.last_column - range.first_column + 1,
                .row_span = range.last_row - range.first_row + 1,
                .horizontal = HorizontalAlignment(cell),
                .vertical = VerticalAlignment(cell),
                .width = width});
  is_table_cell_open_ = true;
  ++cells_in_row_;
}

void HtmlZoneWriter::EndTableCell(const DocZone& cell) {
  const DocZone* const next = cell.next;
  // Looks ahead to the next zone. If that one belongs to the same row, the cell stays open here
  // and StartTableCell closes it.
  if (next == nullptr || !next->HasLayoutFlags(kTableCell) || next->table != table_) {
    EndTable();
  } else if (TableCellRange(*next).first_row != table_row_) {
    EndTableRow();
  }
}

void HtmlZoneWriter::EndTableRow() {
  text_.HtmlDivClose();
  if (is_table_cell_open_) PageTextPut("</TD>\n");
  if (table_row_ >= 0) PageTextPut("</TR>\n");
  is_table_cell_open_ = false;
  // Makes the next StartTableCell open a new row.
  table_row_ = -1;
}

void HtmlZoneWriter::EndTable() {
  EndTableRow();
  PageTextPut("</TABLE>\n");
  table_ = nullptr;
  text_.SetInTable(false);
}

// ---- Lines ----

void HtmlZoneWriter::HtmlLinesWrite() {
  DocLine* line = DocLineFirst(*zone_);
  if (line == nullptr) {
    // An empty cell gets a blank as its content, while an empty zone outside a table writes
    // nothing.
    if (table_ != nullptr) PageTextPut("&nbsp;");
    return;
  }
  for (; line != nullptr; line = DocLineNext(*line)) {
    // A collected row must be written before this line opens cells, or the line would be added to
    // the row above.
    if (row_table_ && !row_table_->ContinuesRow(*line)) WriteRow();
    if (!is_fixed_) WritePicturesAbove(*line);
    Row row = RowOf(*line);
    // The line has no cell in the open table, so the table ends before StartRow may begin another.
    if (row_table_ && row_table_->CellBehind(nullptr, *line) == nullptr) EndRowTable();
    if (is_label_table_open_ && row.IsTable()) EndLabelTable();
    StartRow(*line, row);
    StartLineText(*line, row);
    const bool is_joined = !HtmlLineWrite(*line, row);
    EndLine(*line, row, is_joined);
  }
  // These tables end with the zone, unlike an open paragraph, which may run on into the next one.
  if (row_table_) EndRowTable();
  if (is_label_table_open_) EndLabelTable();
  if (lines_beside_initial_ > 0) HtmlPageTableClose();
  lines_beside_initial_ = 0;
  PageTextPut("\n");
}

void HtmlZoneWriter::WritePicturesAbove(const DocLine& line) const {
  for (const DocExtraZone& picture : CurrentDocument().page.extra_zones) {
    if (picture.next_line != &line) continue;
    HtmlPictureImg(SettingGetText(Setting::kHtmlPageFolder), picture.name);
  }
}

HtmlZoneWriter::LabelText HtmlZoneWriter::TextBesideLabel(const DocLine& first) const {
  LabelText text{.right = first.right};
  for (const DocLine* line = &first; const DocLine* const next = DocLineNext(*line); line = next) {
    const bool ends = (line->flags & kParagraphEnds) != 0;
    // The text goes on past the end of a paragraph if the next one also stands beside the label.
    if (ends && !GoesOnBesideLabel(*line)) break;
    // One line that ends neither its paragraph nor on purpose is enough to make the whole text
    // flow.
    text.flows = text.flows || (!ends && !forms_.EndsOnPurpose(*line));
    text.right = std::max(text.right, next->right);
  }
  return text;
}

// Whether another paragraph stands below the text behind the label.
bool HtmlZoneWriter::GoesOnBesideLabel(const DocLine& line) const {
  const DocLine* const next = DocLineNext(line);
  // With a line height of 12, a paragraph whose baseline is 23 lower still belongs beside the
  // label, and one 24 lower does not.
  return next != nullptr && next->left >= label_middle_ && (next->flags & kLineCentred) == 0 &&
         next->baseline - line.baseline < 2 * LineHeight(line.main_font);
}

HtmlZoneWriter::Row HtmlZoneWriter::RowOf(const DocLine& line) const {
  if (const LineBlock* const block = forms_.BlockOf(line)) return {.block = block};
  // Beside a cell of several lines, the row's others may stand between them.
  for (const DocLine* const other : {DocLinePrev(line), DocLineNext(line)}) {
    if (other == nullptr) continue;
    const int32_t distance = std::abs(other->baseline - line.baseline);
    // Neighbours count as the same row when less than three quarters of a line height apart: with
    // a height of 40, a distance of 29 counts and 30 does not.
    if (4 * distance >= 3 * LineHeight(line.main_font)) continue;
    if (const LineBlock* const block = forms_.BlockOf(*other)) return {.block = block};
  }
  // On fixed places any label is split off, since the text behind it is simply placed on its own.
  // In flowing text a split costs a table, so the label has to pass HasLabel and must not be part
  // of a list.
  const bool has_label = HasFixedPlaces() || (HasLabel(line) && !forms_.IsListed(line));
  return {.split = has_label ? line.label_white : nullptr};
}

// Lines in blocks that follow one another are one table, as far as they can share its columns.
void HtmlZoneWriter::StartRowTable(const DocLine& first) {
  row_table_.emplace();
  // Looks ahead, because the column widths come before the first row and depend on every line that
  // will share them.
  for (const DocLine* line = &first; line != nullptr; line = DocLineNext(*line)) {
    const LineBlock* const block = RowOf(*line).block;
    if (block == nullptr || !row_table_->AddRow(*line, *block)) break;
  }
  row_table_->JoinLinesOfRows();
  row_table_places_ = RowTablePlaces(*row_table_, ZoneLeft());
  HtmlTableOpen({});
  HtmlColGroup(HtmlColumnWidths(row_table_places_));
}

void HtmlZoneWriter::EndRowTable() {
  // The last row goes out first, because its cells and columns are read from the table that is
  // reset below.
  WriteRow();
  PageTextPut("</TABLE>\n");
  row_table_.reset();
}

void HtmlZoneWriter::StartRow(const DocLine& line, Row& row) {
  if (!row.IsTable()) return;
  if (row.block != nullptr) {
    // A line that begins in no column of the block counts as being in the first.
    row.column = std::max(BlockColumnAtWhite(nullptr, line, *row.block), 0);
  }
  // Here text is set at its place by OpenTextAt, without a table.
  if (HasFixedPlaces()) return;
  text_.HtmlDivClose();
  if (row.split != nullptr) {
    is_label_table_open_ = true;
    // Must be set before TextBesideLabel, which reads it through GoesOnBesideLabel.
    label_middle_ = std::midpoint(line.left, row.split->end);
    const LabelText text = TextBesideLabel(line);
    // The first cell reaches to where the text behind the label begins. With the zone at 100, that
    // text at 180 and its right edge at 500, the widths are 80 and 320 before the conversion to
    // points.
    const int32_t widths[] = {HtmlPoints(row.split->end - ZoneLeft()),
                              HtmlPoints(text.right - row.split->end)};
    // Only flowing text needs a width, at which its lines break.
    HtmlTableOpen({.width = text.flows ? std::optional(widths[0] + widths[1]) : std::nullopt});
    HtmlColGroup(widths);
    PageTextPut("<TR>\n");
    HtmlCellOpen({.width = widths[0], .indent = HtmlIndent(line.left - ZoneLeft(), line)});
    is_row_cell_open_ = true;
    return;
  }
  // A row table that is still open has a cell for this line, since HtmlLinesWrite would have ended
  // it otherwise.
  if (!row_table_) StartRowTable(line);
  OpenRowTableCell(*row_table_->CellBehind(nullptr, line));
}

void HtmlZoneWriter::StartLineText(const DocLine& line, const Row& row) {
  const int32_t font =
      line.has_lead_box ? line.main_font : FontAtPosition(*zone_, line.first_position);
  if (!HasFixedPlaces()) {
    const bool keeps_lines = !row.IsTable() && forms_.KeepsLines(line);
    // A row of a table stands in a new cell and needs its own DIV. Other lines join the paragraph
    // that is open.
    if (row.IsTable() || text_.NeedsDiv()) {
      text_.HtmlDivOpen(font, nullptr, keeps_lines ? LineBreaks::kOwn : LineBreaks::kBrowsers);
    }
    return;
  }
  // A large initial and the lines beside it share a table of two cells.
  if (line.has_lead_box && lines_beside_initial_ == 0) {
    const Rect& box = line.lead_box.box;
    const int32_t height = HtmlPoints(box.Down());
    // Raises the table by 30 percent of the initial's height: a height of 50 at 200 begins at 185,
    // plus top_.
    const int32_t top = top_ + HtmlPoints(box.top) - height * 30 / 100;
    HtmlTableOpen({.place = HtmlPlace{HtmlPoints(box.left), top}});
    PageTextPut("<TR>\n");
    HtmlCellOpen({});
    // At least 1, so that the count in EndLine reaches 0 and closes the table.
    lines_beside_initial_ = std::max(line.lead_box.line_count, 1);
  }
  if (lines_beside_initial_ > 0) {
    text_.HtmlDivOpen(font);
  } else {
    OpenTextAt(font, line.true_left, line, line.main_font);
  }
}

void HtmlZoneWriter::EndLine(const DocLine& line, const Row& row, bool is_joined) {
  if (HasFixedPlaces()) {
    text_.HtmlDivClose();
    if (lines_beside_initial_ > 0 && --lines_beside_initial_ == 0) HtmlPageTableClose();
  } else if ((line.flags & kParagraphEnds) != 0) {
    text_.HtmlDivClose();
  } else if (!is_joined) {
    // Stands for the line break between two words, so it is left out when the word itself goes on.
    text_.PutSpace();
    if (row.block == nullptr && forms_.EndsOnPurpose(line)) PageTextPut("<BR>\n");
  }
  // Once a paragraph beside the label is closed, the table stays open only if another one follows
  // beside it.
  if (is_label_table_open_ && text_.NeedsDiv() && !GoesOnBesideLabel(line)) EndLabelTable();
  if (row.block == nullptr) {
    // What the line forms know comes before the estimate from the baselines.
    int32_t empty_lines = forms_.EmptyLinesBelow(line).value_or(EmptyLinesBelow(line));
    for (; empty_lines > 0; --empty_lines) PageTextPut("<BR>\n");
  } else if (!HasFixedPlaces()) {
    // The text goes into the collected row, and the line count later tells WriteRow where each
    // cell stood in it.
    EndRowTableCell();
    ++row_line_;
  }
}

// False when the line's last word goes on in the next one.
bool HtmlZoneWriter::HtmlLineWrite(DocLine& line, Row& row) {
  // The mark is kept in the line itself, so a line met again is skipped unless repeats are asked
  // for. It then counts as not joined.
  if (!repeats_lines_ && (line.flags & kLineWritten) != 0) return true;
  line.flags |= kLineWritten;
  const bool is_flowing = !is_fixed_ && !row.IsTable();
  const bool is_centred = is_flowing && (line.flags & kLineCentred) != 0 && !forms_.IsListed(line);
  if (is_centred) PageTextPut("<CENTER>\n");

  text_.StartLine(line);
  if (is_flowing && !is_centred && !is_label_table_open_) PutBlanks(forms_.BlanksBefore(line));
  int32_t position = line.first_position;
  bool joins_initial = line.has_lead_box && line.lead_box.kind == 1;
  for (const WhiteMarkup& white : line.whites) {
    // A white behind the last character is cut to the line's end, and one that lies further back
    // than the text already written does not move the position back.
    const int32_t end = std::min(white.position, line.last_position + 1);
    text_.HtmlCharsWrite(position, end);
    position = std::max(position, end);
    // One less, because PutSpace adds the last blank as a plain space: three blanks become two
    // fixed ones and a space.
    if (is_flowing) PutBlanks(forms_.BlanksAt(white) - 1);
    // Comes before StartTextBehind, so that the space stays in the cell or DIV that is about to
    // end.
    if (!joins_initial) text_.PutSpace();
    joins_initial = false;
    StartTextBehind(white, line, row);
  }
  text_.HtmlCharsWrite(position, line.last_position + 1);

  const bool is_divided = line.events.last != nullptr && line.events.last->tag == 'H';
  const bool keeps_end = is_fixed_ || row.block != nullptr;
  // A line that stands by itself shows the hyphen of its divided word. In running text the hyphen
  // is dropped and the two halves are joined.
  if (is_divided && keeps_end) PageTextPut("-");
  const bool is_joined = is_divided && !keeps_end;
  text_.EndLine(is_joined);
  if (is_centred) {
    // The font was opened inside CENTER and has to close before it.
    text_.HtmlFontClose();
    PageTextPut("</CENTER>\n");
  }
  return !is_joined;
}

void HtmlZoneWriter::StartTextBehind(const WhiteMarkup& white, const DocLine& line, Row& row) {
  if (HasFixedPlaces() && line.has_lead_box) {
    // Only the first white parts the initial from its line. Later ones are plain spaces in the
    // second cell.
    if (&white != line.whites.first) return;
    text_.HtmlDivClose();
    PageTextPut("</TD>\n");
    HtmlCellOpen({});
    text_.HtmlDivOpen(line.main_font);
  } else if (&white == row.split) {
    if (HasFixedPlaces()) {
      OpenTextAt(text_.font(), white.end, line, text_.font());
    } else {
      EndRowCell();
      HtmlCellOpen({.vertical = "middle"});
      is_row_cell_open_ = true;
      text_.HtmlDivOpen(text_.font());
    }
  } else if (row_table_) {
    const HtmlRowTable::Cell* const cell = row_table_->CellBehind(&white, line);
    // This white opens no cell, so the text goes on in the current one.
    if (cell == nullptr) return;
    OpenRowTableCell(*cell);
    text_.HtmlDivOpen(text_.font());
  } else if (row.block != nullptr) {
    const int column = BlockColumnAtWhite(&white, line, *row.block);
    // Reached on fixed places, where a block has no row table. Only a move to a column further
    // right starts a new DIV.
    if (column <= row.column) return;
    OpenTextAt(text_.font(), white.end, line, line.main_font);
    row.column = column;
  }
}

void HtmlZoneWriter::OpenRowTableCell(const HtmlRowTable::Cell& cell) {
  // Must come first: it takes the previous cell's text out of the page before a new start is
  // noted.
  EndRowTableCell();
  // A cell with several lines is found again by its first column, and its text grows line by line.
  auto open = std::ranges::find_if(row_cells_, [&cell](const RowCell& other) {
    return other.first->first_column == cell.first_column;
  });
  if (open == row_cells_.end()) {
    row_cells_.push_back({.first = &cell, .first_line = row_line_, .text = {}});
    open = row_cells_.end() - 1;
  }
  open->last_line = row_line_;
  // Taken after the insertion, which may move the elements. EndRowTableCell clears it before
  // another cell can be added.
  open_cell_ = &*open;
  cell_start_ = PageTextPending();
}

void HtmlZoneWriter::EndRowTableCell() {
  // Closed first, so that the end tag is taken back along with the cell's text.
  text_.HtmlDivClose();
  if (open_cell_ != nullptr) open_cell_->text += PageTextTakeBack(cell_start_);
  open_cell_ = nullptr;
}

// Where nothing is printed, cells stay empty.
void HtmlZoneWriter::WriteRow() {
  EndRowTableCell();
  if (row_cells_.empty()) return;
  const auto width = [this](int first, int last) {
    // With places 0, 100 and 250, the columns 0 to 1 are 250 wide.
    return HtmlPoints(row_table_places_[static_cast<size_t>(last + 1)] -
                      row_table_places_[static_cast<size_t>(first)]);
  };
  // Cells were added as their lines came, so a lower line may have opened a column further left.
  std::ranges::sort(row_cells_, {}, [](const RowCell& cell) { return cell.first->first_column; });
  PageTextPut("<TR>\n");
  int column = 0;
  for (const RowCell& row_cell : row_cells_) {
    const HtmlRowTable::Cell& cell = *row_cell.first;
    // Fills the gap before a cell: after column 0, a cell in column 3 gets two empty ones before
    // it. None are added behind the last cell.
    for (; column < cell.first_column; ++column) {
      HtmlCellOpen({.vertical = "middle", .width = width(column, column)});
      PageTextPut("</TD>\n");
    }
    const bool is_spanning = cell.first_column < cell.last_column;
    const size_t first = static_cast<size_t>(cell.first_column);
    const TabKind kind = is_spanning ? TabKind::kLeft : row_table_->columns()[first].kind;
    // Only text aligned left gets an indent, since the others are held by their right edge or
    // middle.
    const int32_t distance = kind == TabKind::kLeft ? cell.left - row_table_places_[first] : 0;
    HtmlCellOpen({.column_span = cell.last_column - cell.first_column + 1,
                  .horizontal = ColumnAlignment(kind),
                  .vertical = VerticalAlignment(row_cell.first_line, row_cell.last_line, row_line_),
                  .width = width(cell.first_column, cell.last_column),
                  .indent = HtmlIndent(distance, *cell.line)});
    PageTextPut(row_cell.text);
    PageTextPut("</TD>\n");
    column = cell.last_column + 1;
  }
  PageTextPut("</TR>\n");
  row_cells_.clear();
  row_line_ = 0;
}

void HtmlZoneWriter::EndRowCell() {
  text_.HtmlDivClose();
  if (is_row_cell_open_) PageTextPut("</TD>\n");
  is_row_cell_open_ = false;
}

void HtmlZoneWriter::EndLabelTable() {
  EndRowCell();
  PageTextPut("</TR>\n</TABLE>\n");
  is_label_table_open_ = false;
}

// `x` as the line counts it. Text stands on its baseline, DIVs hang from their upper edge.
void HtmlZoneWriter::OpenTextAt(int32_t font, int32_t x, const DocLine& line, int32_t height_font) {
  const HtmlPlace place{
      HtmlPoints(origin_x_ + x),
      top_ + HtmlPoints(origin_y_ + line.baseline - LineHeight(height_font)),
  };
  text_.HtmlDivOpen(font, &place);
}

}  // namespace dorvane
