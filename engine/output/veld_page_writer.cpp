#include "engine/output/veld_page_writer.h"

#include <algorithm>
#include <string>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/output/veld_table_writer.h"
#include "engine/output/veld_zone_writer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr int32_t kOwnOrder = -1;
constexpr int32_t kTextSelected = 1, kExtraSelected = 2;  // OutputZone::selected

char ZoneLetter(const DocZone& zone) {
  if (zone.HasLayoutFlags(kTableZone)) return 'T';
  return zone.HasLayoutFlags(kTableCell) ? 'c' : 'C';
}

char StyleLetter(DocFontStyle style) {
  switch (style) {
    case DocFontStyle::kBold:
      return 'B';
    case DocFontStyle::kItalic:
      return 'I';
    case DocFontStyle::kBoldItalic:
      return 'T';
    default:
      return 'R';
  }
}

char FaceLetter(DocFontFaceClass face) {
  switch (face) {
    case DocFontFaceClass::kT:
      return 't';
    case DocFontFaceClass::kSerif:
      return 'q';
    case DocFontFaceClass::kR:
      return 'r';
    default:
      return 's';
  }
}

char RuleLetter(DocRuleStyle style) {
  if (style == DocRuleStyle::kDouble) return 'd';
  return style == DocRuleStyle::kTriple ? 't' : 's';
}

// A record that begins a line of the stream.
void WriteOnNewLine(char tag, std::span<const VeldField> fields) {
  VeldSeparatorWrite();
  VeldRecordWrite(tag, fields);
}
void WriteOnNewLine(char tag, std::initializer_list<VeldField> fields) {
  WriteOnNewLine(tag, std::span(fields.begin(), fields.size()));
}

class Writer {
 public:
  Writer(PageDocument& document, const PageTextRequest& request)
      : document_(document),
        page_(document.page),
        request_(request),
        options_(request.format == OutputFormat::kVeldLayout),
        zones_(document, options_),
        table_(true),
        has_layout_(request.zones.empty() && (page_.flags & kLayoutMatters) != 0),
        last_group_bottom_(page_.extents.text.top) {}

  void Run() {
    document_.paragraph_distance = nullptr;
    document_.current_font = kDocUnset;
    document_.fonts[0].is_used_on_page = true;

    const bool for_reading = options_.in_reading_order;
    if (TakeDue(for_reading ? kReadingHeaderDue : kTaggedHeaderDue)) VeldHeaderRecords();
    if (TakeDue(for_reading ? kReadingPageDue : kTaggedPageDue)) VeldPageRecords();
    VeldZoneRecords();
    VeldExtraZoneRecord();
    if (!for_reading) VeldRuleRecords();
    VeldFontRecords();
    if (request_.zones.empty()) {
      VeldZonesInKindOrder();
    } else {
      VeldZonesInListOrder();
    }
    table_.Close();
    zones_.CloseList();
    const Rect& box = page_.box;
    WriteOnNewLine('g', {page_.skew, box.left, box.top, box.right, box.bottom,
                         page_.ends_with_paragraph ? 'R' : 'O'});
    VeldSeparatorWrite();
  }

 private:
  bool TakeDue(PageTextDue records) {
    const bool is_due = (document_.due & records) != 0;
    document_.due &= ~records;
    return is_due;
  }

  void VeldHeaderRecords() const;
  void VeldPageRecords() const;
  void VeldZoneRecords() const;
  void VeldZoneRecord(DocZone& zone, int32_t order) const;
  void VeldExtraZoneRecord() const;
  void VeldRuleRecords() const;
  void VeldFontRecords() const;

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

void Writer::VeldHeaderRecords() const {
  WriteOnNewLine('a', {"VELD.12.0", options_.in_reading_order ? 'P' : 'E', kEngineVersion});
  WriteOnNewLine('d', {document_.has_name ? document_.name.c_str() : ""});
}

void Writer::VeldPageRecords() const {
  const Rect& box = page_.box;
  WriteOnNewLine('p', {request_.page, page_.orientation, has_layout_ ? 1 : 0,
                       page_.sheet_code == 2 ? 'F' : 'S', page_.rotation, page_.applied_skew,
                       page_.x_resolution, page_.y_resolution, box.left, box.top, box.right,
                       box.bottom, SettingGet(Setting::kPlainLayout) == 1 ? 1 : 0,
                       SettingGet(Setting::kKeepZoneLayout) == 1 ? 1 : 0,
                       SettingGet(Setting::kBoxesInPixels) == 1 ? 2 : 1});
  if (!options_.in_reading_order) return;
  const DocPageExtents& extents = page_.extents;
  WriteOnNewLine('m', {extents.text.left, extents.text.right, extents.text.top, extents.text.bottom,
                       extents.content_left, extents.content_right, extents.zones_top,
                       extents.zones_bottom, extents.pictures.top, extents.pictures.bottom});
}

void Writer::VeldZoneRecords() const {
  if (request_.zones.empty()) {
    for (DocZone& zone : page_.zones) VeldZoneRecord(zone, kOwnOrder);
    return;
  }
  for (size_t i = 0; i < request_.zones.size(); ++i) {
    if (request_.zones[i].selected != kTextSelected) continue;
    DocZone* const zone = DocZoneById(page_, request_.zones[i].zone);
    if (zone == nullptr) continue;
    VeldZoneRecord(*zone, static_cast<int32_t>(i));
    if (!zone->HasLayoutFlags(kTableZone)) continue;
    for (DocZone* cell = zone->next; cell != nullptr && cell->table_id == zone->id;
         cell = cell->next) {
      VeldZoneRecord(*cell, kOwnOrder);
    }
  }
}

void Writer::VeldZoneRecord(DocZone& zone, int32_t order) const {
  Rect& text = zone.text_box;
  if (text.left == kDocUnset) text.left = page_.extents.text.left;
  if (text.right == kDocUnset) text.right = page_.extents.text.right;
  const Rect& box = zone.box;
  const Rect& borders = zone.borders;
  WriteOnNewLine(
      't', {zone.id, order == kOwnOrder ? zone.order : order, VeldPlace(text.top),
            text.bottom - text.top, ZoneLetter(zone), zone.begin_mark.c_str(),
            zone.end_mark.c_str(), zone.name.c_str(), box.top, box.left, box.right, box.bottom,
            borders.top, borders.left, borders.bottom, borders.right, zone.is_marked ? 1 : 0});
}

void Writer::VeldExtraZoneRecord() const {
  const auto write = [](const DocExtraZone& zone, int32_t order) {
    const Rect& box = zone.box;
    const Rect& working_box = zone.working_box;
    WriteOnNewLine('x', {zone.id, order, zone.picture_compression, box.left, box.top, box.right,
                         box.bottom, zone.name.c_str(), working_box.left, working_box.top,
                         working_box.right, working_box.bottom});
  };
  if (request_.zones.empty()) {
    for (const DocExtraZone& zone : page_.extra_zones) write(zone, zone.order);
    return;
  }
  for (size_t i = 0; i < request_.zones.size(); ++i) {
    if (request_.zones[i].selected != kExtraSelected) continue;
    const DocExtraZone* const zone = DocExtraZoneById(page_, request_.zones[i].zone);
    if (zone == nullptr) return;
    write(*zone, static_cast<int32_t>(i));
  }
}

void Writer::VeldRuleRecords() const {
  for (const DocRuleLine& rule : page_.rule_lines) {
    WriteOnNewLine('r', {rule.centre_x, rule.centre_y, rule.is_horizontal ? 'H' : 'V', rule.length,
                         RuleLetter(rule.style), rule.thickness, rule.second_width, rule.number,
                         rule.is_image_rule ? 'I' : 'R', rule.is_in_text_zone ? 1 : 0});
  }
}

void Writer::VeldFontRecords() const {
  constexpr int32_t kDefaultWidth = 2540;
  for (int32_t i = 0; i <= kLastDocFont; ++i) {
    const DocFont& font = document_.fonts[static_cast<size_t>(i)];
    if (i != 0 && !font.is_defined) continue;
    const int32_t width = i == 0 && !font.IsSet() ? kDefaultWidth : font.char_width;
    WriteOnNewLine(
        'f', {i, font.name.data(), StyleLetter(font.style), FaceLetter(font.face_class), width,
              font.pitch == DocFont::kProportional ? 'V' : 'F', font.heights[0] / 100,
              font.heights[1] / 100, font.heights[2] / 100, font.point_size, font.width_percent});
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
  for (size_t i = 0; i < request_.zones.size(); ++i) {
    if (request_.zones[i].selected != kTextSelected) continue;
    DocZone* const zone = DocZoneById(page_, request_.zones[i].zone);
    if (zone == nullptr) continue;
    const bool is_table = zone->HasLayoutFlags(kTableZone);
    if (!is_table && StateHasAny(EngineState::kOutputCloseRequested)) continue;
    zones_.VeldZoneBody(*zone, static_cast<int32_t>(i));
    if (!is_table) continue;
    for (DocZone* cell = zone->next; cell != nullptr && cell->table_id == zone->id;
         cell = cell->next) {
      if (cell->table != nullptr) {
        VeldCell(*cell);
      } else {
        zones_.VeldZoneBody(*cell, kOwnOrder);
      }
    }
  }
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
      if (picture != nullptr) room -= picture->box.bottom - picture->box.top;
      half_lines = ToHalfUnits(std::max(room, 0), document_.fonts[0].line_height);
    }
    last_group_bottom_ = zone.group_bottom;
    fields = {'T',        zone.column_count,   zone.column_number,  has(kRuledColumns),
              half_lines, has(kEvenColumns), has(kOrderlyColumns)};
  }
  if (zone.kind != DocZoneKind::kCaption && zone.kind != DocZoneKind::kSeparate) {
    for (const DocSpan& column : zone.columns) {
      fields.push_back(column.start);
      fields.push_back(column.end);
    }
  }
  WriteOnNewLine('k', fields);
  VeldSeparatorWrite();
}

}  // namespace

void VeldPageWriter(const PageTextRequest& request) {
  Writer(CurrentDocument(), request).Run();
}

}  // namespace dorvane
