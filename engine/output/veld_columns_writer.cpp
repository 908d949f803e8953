/*
 * Writes the current page as tagged records in a fixed order: header and page when they are due,
 * the records of all wanted zones, rules and fonts, then the contents zone by zone, and last the
 * page's skew and box. Zones are thus described before their text refers to them by number. One
 * line writer and one table writer serve the whole page, and the table writer carries an open
 * table from cell to cell, so the order of zones matters.
 */
#include "engine/output/veld_columns_writer.h"

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/output/veld_line_writer.h"
#include "engine/output/veld_page_records.h"
#include "engine/output/veld_table_writer.h"

namespace dorvane {
namespace {

// Keeps references to the document and the request, and is meant for a single Run.
class ColumnsWriter {
 public:
  ColumnsWriter(PageDocument& document, const PageTextRequest& request)
      : document_(document),
        page_(document.page),
        request_(request),
        options_(OutputFormat::kVeldColumns),
        lines_(document, options_),
        table_(false) {}

  void Run() {
    document_.StartWriting();
    if (document_.TakeDue(kColumnsHeaderDue)) {
      VeldHeaderRecords(document_, 'L');
      document_.has_name = false;
    }
    if (document_.TakeDue(kLayoutPageDue)) VeldPageRecord(page_, request_.page, false);
    ZoneRecords();
    VeldExtraZoneRecord(page_, request_.zones);
    VeldRuleRecords(page_);
    VeldFontRecords(document_);
    if (request_.zones.empty()) {
      for (DocZone& zone : page_.zones) VeldZone(zone);
    } else {
      WriteListedZones(page_, request_.zones, [this](DocZone& zone, int32_t) {
        VeldZone(zone);
        // The list names the table's zone only, so its cells have to be fetched here.
        ForEachTableCell(zone, [this](DocZone& cell) { VeldZone(cell); });
      });
    }
    // Has to wait for the last zone, as table_ is in use across zones.
    table_.Close();
    document_.is_list_open = false;
    const Rect& box = page_.box;
    VeldRecordOnNewLine('g', {page_.skew, box.left, box.top, box.right, box.bottom});
    VeldSeparatorWrite();
  }

 private:
  void ZoneRecords() const;
  void VeldZone(DocZone& zone);
  void VeldZoneBody(const DocZone& zone);
  static void VeldZoneLayoutRecord(const DocZone& zone);

  PageDocument& document_;
  DocPage& page_;
  const PageTextRequest& request_;
  const VeldOptions options_;
  VeldLineWriter lines_;
  VeldTableWriter table_;
};

void ColumnsWriter::ZoneRecords() const {
  if (request_.zones.empty()) {
    for (DocZone& zone : page_.zones) VeldZoneRecord(page_, zone, kOwnOrder);
    return;
  }
  for (size_t i = 0; i < request_.zones.size(); ++i) {
    if (request_.zones[i].selected != kTextSelected) continue;
    DocZone* const zone = DocZoneById(page_, request_.zones[i].zone);
    if (zone == nullptr) return;
    // The zone's place in the list becomes its order, counting entries that are passed over: in
    // {4, 1}, {1, 1} zone 4 gets 0 and zone 1 gets 1.
    VeldZoneRecord(page_, *zone, static_cast<int32_t>(i));
    // Only a zone whose table_id is its own id brings cells along, and these keep the order they
    // have.
    if (zone->table_id != zone->id) continue;
    ForEachTableCell(*zone, [&](DocZone& cell) { VeldZoneRecord(page_, cell, kOwnOrder); });
  }
}

void ColumnsWriter::VeldZone(DocZone& zone) {
  const bool is_cell = zone.HasLayoutFlags(kTableCell) && zone.table != nullptr;
  // The table opens ahead of the cell's 'e' record, while the cell's start and end come behind it.
  if (is_cell) table_.VeldTableOpen(zone);
  // What follows belongs to this zone, also what comes before its first line.
  VeldRecordWrite('e', {zone.id});
  if (is_cell) table_.VeldTableCellStart(zone);
  VeldZoneBody(zone);
  if (is_cell) {
    // The last cell is known by its successor on the page being absent or of another table. This
    // relies on the cells of a table following each other in the page's chain.
    table_.VeldTableCellEnd(zone, zone.next == nullptr || zone.next->table != zone.table);
  }
}

void ColumnsWriter::VeldZoneBody(const DocZone& zone) {
  lines_.StartZone(zone);
  VeldSeparatorWrite();
  VeldLanguageRecord(zone);
  VeldZoneLayoutRecord(zone);
  const int32_t right = zone.text_box.right;
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    // No setting overrides this, unlike in the plain text writer: a second run writes the zones
    // without their lines.
    if ((line->flags & kLineWritten) != 0) continue;
    line->flags |= kLineWritten;
    VeldSeparatorWrite();
    lines_.VeldLineToLoad(*line);
    // The text's right edge, how far the line stays short of it, and the baseline. With an edge of
    // 320, a line that ends at 180 gives 320;140.
    VeldRecordWrite('y', {right, right - line->right, line->baseline});
  }
}

void ColumnsWriter::VeldZoneLayoutRecord(const DocZone& zone) {
  // The fields carry no names, so their order is the format. Eleven fixed ones come first, then a
  // start and an end for each column, which is why the columns must stay last.
  EngineVector<VeldField> fields = {zone.table_id,
                                    static_cast<int32_t>(zone.kind),
                                    zone.column_count,
                                    zone.column_number,
                                    zone.cell_zone,
                                    zone.first_column,
                                    zone.last_column,
                                    zone.first_row,
                                    zone.last_row,
                                    zone.column_index,
                                    static_cast<int32_t>(zone.layout_flags)};
  for (const DocSpan& column : zone.columns) {
    fields.push_back(column.start);
    fields.push_back(column.end);
  }
  VeldRecordWrite('G', fields);
}

}  // namespace

void VeldPageWriter3(const PageTextRequest& request) {
  ColumnsWriter(CurrentDocument(), request).Run();
}

}  // namespace dorvane
