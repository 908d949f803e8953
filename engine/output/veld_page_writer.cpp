#include "engine/output/veld_page_writer.h"

#include <algorithm>
#include <string>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/output/veld_page_records.h"
#include "engine/output/veld_table_writer.h"
#include "engine/output/veld_zone_writer.h"

namespace dorvane {
namespace {

class Writer {
 public:
  Writer(PageDocument& document, const PageTextRequest& request)
      : document_(document),
        page_(document.page),
        request_(request),
        options_(request.format),
        zones_(document, options_),
        table_(true),
        has_layout_((page_.flags & kLayoutMatters) != 0),
        last_group_bottom_(page_.extents.text.top) {}

  void Run() {
    document_.StartWriting();

    const bool for_reading = options_.in_reading_order;
    if (document_.TakeDue(for_reading ? kReadingHeaderDue : kTaggedHeaderDue)) {
      VeldHeaderRecords(document_, for_reading ? 'P' : 'E');
    }
    if (document_.TakeDue(for_reading ? kReadingPageDue : kTaggedPageDue)) VeldPageRecords();
    VeldZoneRecords();
    VeldExtraZoneRecord(page_, request_.zones);
    if (!for_reading) VeldRuleRecords(page_);
    VeldFontRecords(document_);
    if (request_.zones.empty()) {
      VeldZonesInKindOrder();
    } else {
      VeldZonesInListOrder();
    }
    table_.Close();
    zones_.CloseList();
    const Rect& box = page_.box;
    VeldRecordOnNewLine('g', {page_.skew, box.left, box.top, box.right, box.bottom,
                              page_.ends_with_paragraph ? 'R' : 'O'});
    VeldSeparatorWrite();
  }

 private:
  void VeldPageRecords() const;
  void VeldZoneRecords() const;

  void VeldZonesInKindOrder();
  void VeldZonesInListOrder();
  void VeldZoneHeadRecord(const DocZone& zone);
  void VeldCell(DocZone& cell);

  PageDocument& document_;
  DocPage& page_;
  const PageTextRequest& request_;
  const VeldOptions options_;
  VeldZoneWriter zones_;
  VeldTableWriter table_;
  const bool has_layout_;
  int32_t last_group_bottom_;
};

// ---- The records of the page ----

void Writer::VeldPageRecords() const {
  VeldPageRecord(page_, request_.page, has_layout_);
  if (!options_.in_reading_order) return;
  const DocPageExtents& extents = page_.extents;
  VeldRecordOnNewLine(
      'm', {extents.text.left, extents.text.right, extents.text.top, extents.text.bottom,
            extents.content_left, extents.content_right, extents.zones_top, extents.zones_bottom,
            extents.pictures.top, extents.pictures.bottom});
}

void Writer::VeldZoneRecords() const {
  if (request_.zones.empty()) {
    for (DocZone& zone : page_.zones) VeldZoneRecord(page_, zone, kOwnOrder);
    return;
  }
  for (size_t i = 0; i < request_.zones.size(); ++i) {
    if (request_.zones[i].selected != kTextSelected) continue;
    DocZone* const zone = DocZoneById(page_, request_.zones[i].zone);
    if (zone == nullptr) continue;
    VeldZoneRecord(page_, *zone, static_cast<int32_t>(i));
    ForEachTableCell(*zone, [&](DocZone& cell) { VeldZoneRecord(page_, cell, kOwnOrder); });
  }
}

// ---- The text ----

// Headers come before the text, captions and footers behind it. Where the layout of the document
// matters, the reader wants to know about everything else before the text flows.
void Writer::VeldZonesInKindOrder() {
  using IsKind = bool (*)(DocZoneKind);
  constexpr IsKind kIsCaption = [](DocZoneKind kind) { return kind == DocZoneKind::kCaption; };
  constexpr IsKind kIsSeparate = [](DocZoneKind kind) { return kind == DocZoneKind::kSeparate; };
  constexpr IsKind kWithLayout[] = {kIsCaption, IsHeaderKind, IsFooterKind, kIsSeparate,
                                    IsBodyKind};
  constexpr IsKind kPlain[] = {IsHeaderKind, kIsSeparate, IsBodyKind, kIsCaption, IsFooterKind};
  for (const IsKind is_kind : has_layout_ ? kWithLayout : kPlain) {
    for (DocZone& zone : page_.zones) {
      if (!is_kind(zone.kind)) continue;
      if (zone.HasLayoutFlags(kGroupStart)) VeldZoneHeadRecord(zone);
      const bool may_be_cell = is_kind == kIsCaption || is_kind == IsBodyKind;
      if (may_be_cell && zone.table != nullptr && zone.HasLayoutFlags(kTableCell)) {
        VeldCell(zone);
      } else {
        zones_.VeldZoneBody(zone, kOwnOrder);
      }
    }
  }
}

void Writer::VeldZonesInListOrder() {
  WriteListedZones(page_, request_.zones, [this](DocZone& zone, int32_t place) {
    zones_.VeldZoneBody(zone, place);
    ForEachTableCell(zone, [this](DocZone& cell) {
      if (cell.table != nullptr) {
        VeldCell(cell);
      } else {
        zones_.VeldZoneBody(cell, kOwnOrder);
      }
    });
  });
}

void Writer::VeldCell(DocZone& cell) {
  table_.VeldTableCellStart(cell);
  zones_.VeldZoneBody(cell, kOwnOrder);
  table_.VeldTableCellEnd(cell, cell.next == nullptr || cell.next->table != cell.table);
}

// Before the first zone of a group: its columns, and how much room is above it.
void Writer::VeldZoneHeadRecord(const DocZone& zone) {
  const auto has = [&](uint32_t flag) { return zone.HasLayoutFlags(flag) ? 1 : 0; };
  EngineVector<VeldField> fields;
  if (IsHeaderKind(zone.kind) || IsFooterKind(zone.kind)) {
    const bool is_header = IsHeaderKind(zone.kind);
    const DocZoneKind left = is_header ? DocZoneKind::kHeaderLeft : DocZoneKind::kFooterLeft;
    const int32_t place = static_cast<int32_t>(zone.kind) - static_cast<int32_t>(left) + 1;
    fields = {is_header ? 'H' : 'F', zone.column_count, place, 0, 0, 0, 0};
  } else if (zone.kind == DocZoneKind::kSeparate) {
    fields = {'S', zone.column_count, zone.column_number, 0, 0, 0, 0};
  } else if (zone.kind == DocZoneKind::kCaption) {
    fields = {'C', 0, zone.column_number, has(kCaptionAbove), 0, 0, 0};
  } else {
    int32_t half_lines = 0;
    if (zone.group_top > last_group_bottom_) {
      int32_t room = zone.group_top - last_group_bottom_;
      const DocExtraZone* const picture = DocExtraZoneById(page_, zone.cell_zone);
      if (picture != nullptr) room -= picture->box.Down();
      half_lines = ToHalfUnits(std::max(room, 0), document_.fonts[0].line_height);
    }
    last_group_bottom_ = zone.group_bottom;
    fields = {'T',        zone.column_count, zone.column_number,  has(kRuledColumns),
              half_lines, has(kEvenColumns), has(kOrderlyColumns)};
  }
  if (zone.kind != DocZoneKind::kCaption && zone.kind != DocZoneKind::kSeparate) {
    for (const DocSpan& column : zone.columns) {
      fields.push_back(column.start);
      fields.push_back(column.end);
    }
  }
  VeldRecordOnNewLine('k', fields);
  VeldSeparatorWrite();
}

}  // namespace

void VeldPageWriter(const PageTextRequest& request) {
  Writer(CurrentDocument(), request).Run();
}

}  // namespace dorvane
