/*
 * Lets layout analysis read and change the zones, pictures, rule lines and tables of a DocPage.
 * Zones are looked up again by id at each call, and most setters write straight into the page, so
 * later reads see the change. Two jobs work in stages instead. The output order is collected first
 * and moves the zones only when it ends, and copied words are gathered in a text output until they
 * are committed. Calls that may miss their picture or table return something empty or do nothing.
 */
#include "engine/layout/document_backend.h"

#include <algorithm>
#include <cassert>

#include "engine/document/document_queries.h"
#include "engine/document/zone_join.h"

namespace dorvane {

// The id must name a zone of this page, which only the assertion checks. The method is const yet
// returns a zone that can be changed, because page_ is a reference.
DocZone& LaDocumentPage::Zone(uint32_t zone) const {
  DocZone* found = DocZoneById(page_, static_cast<int32_t>(zone));
  assert(found != nullptr);  // regions name zones of the page alone
  return *found;
}

EngineVector<LaZone> LaDocumentPage::Zones() {
  EngineVector<LaZone> zones;
  for (const DocZone& zone : page_.zones) {
    zones.push_back({.id = static_cast<uint32_t>(zone.id),
                     .kind = zone.kind,
                     .table_id = zone.table == nullptr ? -1 : zone.table->id});
  }
  return zones;
}

EngineVector<LaPicture> LaDocumentPage::Pictures() {
  EngineVector<LaPicture> pictures;
  for (const DocExtraZone& picture : page_.extra_zones) {
    // This is the picture's own box. PictureBox and SetPictureBox use working_box instead, so what
    // analysis sets there doesn't show up here.
    pictures.push_back({static_cast<uint32_t>(picture.id), picture.box});
  }
  return pictures;
}

EngineVector<LaRuleLine> LaDocumentPage::RuleLines() {
  EngineVector<LaRuleLine> lines;
  for (const DocRuleLine& line : page_.rule_lines) {
    if (!line.is_image_rule || line.is_in_text_zone) continue;
    lines.push_back({.id = static_cast<uint32_t>(line.number),
                     .horizontal = line.is_horizontal,
                     .centre_x = line.centre_x,
                     .centre_y = line.centre_y,
                     .thickness = line.thickness,
                     .length = line.length});
  }
  return lines;
}

LaZoneText LaDocumentPage::ZoneText(uint32_t zone) {
  const DocFont& font = DocFontOrDefault(ZoneDominantFont(Zone(zone)));
  const bool is_bold = font.style == DocFontStyle::kBold || font.style == DocFontStyle::kBoldItalic;
  // Bold italic sets both style_a and style_b. Every pitch except proportional gives true, and the
  // stroke keeps its default of -1, unknown.
  return {.point_size = font.point_size,
          .text_height = -1,
          .style_a = is_bold ? 1 : 0,
          .style_b = font.style == DocFontStyle::kItalic || font.style == DocFontStyle::kBoldItalic,
          .pitch = font.pitch != DocFont::kProportional};
}

int32_t LaDocumentPage::ZoneLineCount(uint32_t zone) {
  const DocLine* last = DocLineLast(Zone(zone));
  // Line numbers start at 0, so a last line numbered 4 means 5 lines.
  return last == nullptr ? 0 : last->number + 1;
}

EngineVector<LaExtent> LaDocumentPage::ZoneLines(uint32_t zone) {
  EngineVector<LaExtent> lines;
  for (const DocLine& line : Zone(zone).lines) {
    if (!line.IsDeleted()) lines.push_back({line.left, line.right});
  }
  return lines;
}

LaCellBorders LaDocumentPage::ZoneBorders(uint32_t zone) {
  const Rect& borders = Zone(zone).borders;
  // Only whether a border exists is passed on, not its value.
  return {borders.top != 0, borders.left != 0, borders.right != 0, borders.bottom != 0};
}

LaTableInfo LaDocumentPage::Table(uint32_t table) {
  const DocTable* found = DocTableById(page_, static_cast<int32_t>(table));
  if (found == nullptr) return {};
  return {.box = found->box, .rows = found->RowCount(), .column_bounds = found->columns};
}

bool LaDocumentPage::ZoneJoin(uint32_t zone, uint32_t other) {
  return JoinZones(static_cast<int32_t>(zone), static_cast<int32_t>(other));
}

int32_t LaDocumentPage::ZoneTextPass(uint32_t zone, ZoneSplitMode mode, int32_t position) {
  return DocZoneSplitById(static_cast<int32_t>(zone), mode, position);
}

bool LaDocumentPage::TextOutAddLines(uint32_t zone, uint32_t new_zone, int32_t first_word,
                                     int32_t last_word) {
  // Looks the zone up directly rather than through Zone, so an id that names nothing gives false
  // instead of failing the assertion.
  const DocZone* source = DocZoneById(page_, static_cast<int32_t>(zone));
  return source != nullptr &&
         text_output_.AddLine(*source, static_cast<int32_t>(new_zone), first_word, last_word);
}

void LaDocumentPage::SetZoneBorders(uint32_t zone, const LaCellBorders& borders) {
  // Writes 1 for a border and 0 for none. A border value of 3 that is read through ZoneBorders and
  // written back therefore becomes 1.
  Zone(zone).borders = {borders.left, borders.top, borders.right, borders.bottom};
}

Rect LaDocumentPage::PictureBox(uint32_t picture) {
  const DocExtraZone* found = DocExtraZoneById(page_, static_cast<int32_t>(picture));
  return found == nullptr ? Rect{} : found->working_box;
}

void LaDocumentPage::SetPictureBox(uint32_t picture, const Rect& box) {
  DocExtraZone* found = DocExtraZoneById(page_, static_cast<int32_t>(picture));
  if (found != nullptr) found->working_box = box;
}

void LaDocumentPage::OutputOrderAppend(uint32_t zone) {
  DocZone* named = &Zone(zone);
  // A zone named twice keeps its first place. The search runs through the whole list so far, so
  // the cost grows with the square of the number of zones.
  if (std::find(order_.begin(), order_.end(), named) == order_.end()) order_.push_back(named);
}

void LaDocumentPage::OutputOrderEnd() {
  // All named zones leave the list before any goes back in, which keeps the others in their old
  // sequence behind them. With zones A, B, C, D and the order C, A, the result is C, A, B, D.
  for (DocZone* zone : order_) page_.zones.Remove(zone);
  DocZone* last = nullptr;
  for (DocZone* zone : order_) {
    page_.zones.InsertAfter(last, zone);
    last = zone;
  }
  order_.clear();
}

void LaDocumentPage::SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) {
  uint32_t& flags = Zone(zone).layout_flags;
  flags = value ? flags | flag : flags & ~uint32_t{flag};
  // Setting kFlowsOn also sets kContinuedBelow, but clearing kFlowsOn leaves kContinuedBelow as it
  // is.
  if (value && flag == kFlowsOn) flags |= kContinuedBelow;
}

void LaDocumentPage::SetZoneColumns(uint32_t zone, std::span<const LaExtent> columns) {
  EngineVector<DocSpan>& spans = Zone(zone).columns;
  spans.clear();
  for (const LaExtent& column : columns) spans.push_back({column.start, column.end});
}

void LaDocumentPage::SetZoneCell(const LACellRgn& cell) {
  // A cell carries the id of the zone it was made from, so the id serves for the lookup.
  DocZone& zone = Zone(cell.id);
  zone.first_column = cell.first_column;
  zone.last_column = cell.last_column;
  zone.first_row = cell.first_row;
  zone.last_row = cell.last_row;
}

void LaDocumentPage::SetTable(uint32_t table, std::span<const int32_t> column_bounds,
                              int32_t rows) {
  DocTable* found = DocTableById(page_, static_cast<int32_t>(table));
  if (found == nullptr) return;
  // Empty bounds mean that the table keeps the columns it has.
  if (!column_bounds.empty()) found->columns.assign(column_bounds.begin(), column_bounds.end());
  // There is one entry more than there are rows, so 3 rows give 4 entries. Entries that were there
  // before and still fit keep their values.
  found->rows.resize(rows + 1);
}

}  // namespace dorvane
