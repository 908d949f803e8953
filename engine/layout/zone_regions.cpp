/*
 * Turns the zones, pictures and rule lines behind an LaCallbackTable into the regions of an
 * LaPage, and later carries the results back. Zones outside tables become text regions; those with
 * a table id become cells under a table region shared by that id. Text and cell regions keep their
 * zone's number as id, by which the way back addresses the zone. LaWriteBack walks the texts in
 * order, follows the chain of links from each and lets Writer store order, layout and kind.
 * Whether text is bold depends on a stroke norm of the whole page, measured before the first
 * region is made.
 */
#include "engine/layout/zone_regions.h"

#include <algorithm>

namespace dorvane {
namespace {

// Shorter horizontal lines are dropped in AddRuling; vertical ones have no such limit.
constexpr int32_t kLeastHorizontalRule = 80;

int32_t PointSize(const LaZoneText& text) {
  // Without a point size (-1) half the text height stands in for it, so a height of 24 gives 12.
  // Results of 1 or less become 10, which also keeps the divisions by this size away from zero.
  const int32_t size = text.point_size == -1 ? text.text_height * 50 / 100 : text.point_size;
  return size <= 1 ? 10 : size;
}

// How thick strokes are on the page, as a share of the text size.
int32_t ZoneStrokeNorm(LaCallbackTable& table, const EngineVector<LaZone>& zones) {
  // A mean weighted by line count, with a fifth added. Three lines of stroke 2 and one of stroke
  // 4, all at size 10, sum to 60 + 40 = 100; 100 * 120 / 100 / 4 gives 30. The second zone, at 40,
  // then counts as bold and the first, at 20, does not.
  int64_t lines = 0, sum = 0;
  for (const LaZone& zone : zones) {
    const LaZoneText text = table.ZoneText(zone.id);
    // Only zones whose boldness has to be guessed from the stroke take part.
    if (text.style_a != -1 || text.stroke == -1) continue;
    const int32_t count = table.ZoneLineCount(zone.id);
    lines += count;
    sum += int64_t{count} * text.stroke * 100 / PointSize(text);
  }
  return static_cast<int32_t>(lines > 0 ? sum * 120 / 100 / lines : sum);
}

LaStyle Style(bool is_set) {
  return is_set ? LaStyle::kYes : LaStyle::kNo;
}

LaTextAttributes AttributesOf(LaCallbackTable& table, uint32_t zone, int32_t stroke_norm) {
  const LaZoneText text = table.ZoneText(zone);
  const int32_t size = PointSize(text);
  // A known style_a decides by itself; only -1 leaves it to the stroke, which must exceed the
  // page's norm. A zone without a measured stroke is not bold.
  const bool is_bold = text.style_a == -1
                           ? text.stroke != -1 && text.stroke * 100 / size > stroke_norm
                           : text.style_a != 0;
  return {.style_a = Style(is_bold),
          .style_b = Style(text.style_b),
          .style_c = Style(text.pitch),
          .size = size,
          .lines = table.ZoneLineCount(zone)};
}

// The reverse of KindOf, for kinds stored by an earlier run. Kinds other than header, footer and
// caption leave the region as it is.
void ReadKind(LaCallbackTable& table, DocZoneKind kind, LATextRgn& region) {
  if (IsFooterKind(kind) || IsHeaderKind(kind)) {
    const bool is_header = IsHeaderKind(kind);
    const DocZoneKind first = is_header ? DocZoneKind::kHeaderLeft : DocZoneKind::kFooterLeft;
    region.subtype = is_header ? TextRegionSubtype::kHeader : TextRegionSubtype::kFooter;
    // Positions count from 1 in the order of the kinds, so the left one becomes 1 and the next 2.
    // The two enums must keep the same order.
    region.position = static_cast<LaPosition>(static_cast<int>(kind) - static_cast<int>(first) + 1);
  } else if (kind == DocZoneKind::kCaption) {
    // For a caption the column number holds the id of its picture. Without one the text is merely
    // set apart.
    const int32_t picture = table.ZoneColumnNumber(region.id);
    if (picture == kDocUnset) {
      region.SetAndSaveSubtype(TextRegionSubtype::kSetApart);
      region.aux->reason = LaReason::kNone;
    } else {
      region.SetAndSaveSubtype(TextRegionSubtype::kCaption);
      region.aux->picture = static_cast<uint32_t>(picture);
      // The side is the opposite of the flag; WriteKind turns it round again.
      region.aux->side = !table.ZoneFlag(region.id, kCaptionAbove);
    }
  }
}

void AddText(LaPage& page, LaCallbackTable& table, const LaZone& zone, int32_t stroke_norm,
             bool read_kinds) {
  const bool is_marked = table.ZoneMark(zone.id);
  // A marked zone is represented by its whole box, any other by the box of its text alone.
  const Rect box = is_marked ? table.ZoneBox(zone.id) : table.ZoneTextBox(zone.id);
  LATextRgn& region = page.regions.texts.New(
      zone.id, box, AttributesOf(table, zone.id, stroke_norm), zone.kind == DocZoneKind::kSeparate);
  region.zone_mark = is_marked;
  // The order of these checks matters, since a later one overrides an earlier: a zone with both
  // table flags ends as a table cell, and a list kind replaces either. Lists are recognised even
  // when read_kinds is false.
  if (table.ZoneFlag(zone.id, kTableZone)) region.SetAndSaveSubtype(TextRegionSubtype::kTable);
  if (table.ZoneFlag(zone.id, kTableCell)) region.SetAndSaveSubtype(TextRegionSubtype::kTableCell);
  const DocZoneKind kind = table.ZoneKind(zone.id);
  if (kind == DocZoneKind::kList) region.SetAndSaveSubtype(TextRegionSubtype::kList);
  if (read_kinds) ReadKind(table, kind, region);
  ClassifyAlignment(region, table.ZoneLines(zone.id));
}

// Adds a cell and blends its text attributes into those of its table, which is created when its
// first cell turns up.
void AddCell(LaPage& page, LaCallbackTable& table, const LaZone& zone, int32_t stroke_norm) {
  const auto table_id = static_cast<uint32_t>(zone.table_id);
  const auto has_id = [table_id](const LATableRgn* region) { return region->id == table_id; };
  EngineVector<LATableRgn*>& tables = page.regions.tables;
  auto region = std::find_if(tables.begin(), tables.end(), has_id);
  if (region == tables.end()) {
    auto added = std::make_unique<LATableRgn>(table_id, table.Table(table_id).box);
    // The tables list only borrows the region. The pointer has to be taken here, before ownership
    // moves to the texts below.
    tables.push_back(added.get());
    // The push_back may have moved the elements, so the old iterator can't be used any more.
    region = tables.end() - 1;
    page.regions.texts.Add(std::move(added));
  }
  LATableRgn& owner = **region;
  LaTextAttributes text = AttributesOf(table, zone.id, stroke_norm);
  // The size becomes a mean weighted by lines: a table of weight 6 at size 10 and a cell of 2
  // lines at size 14 give (60 + 28) / 8 = 11. The styles are not mixed; the side with more lines
  // decides, and the table wins a tie.
  if (owner.weight > 1) {
    const int32_t lines = owner.weight + text.lines;
    text.size = (owner.weight * owner.size + text.size * text.lines) / lines;
    if (owner.weight >= text.lines) {
      text.style_a = owner.style_a;
      text.style_b = owner.style_b;
      text.style_c = owner.style_c;
    }
    text.lines = lines;
  }
  owner.SetAttributes(text);
  page.regions.cells.New(zone.id, table.ZoneBox(zone.id), table_id, table.ZoneBorders(zone.id));
}

// Rebuilds a box from centre, length and thickness. A horizontal line at (500, 300), 400 long and
// 5 thick, gives left 300, top 298, right 700 and bottom 302.
void AddRuling(LaPage& page, const LaRuleLine& line) {
  // One less than the thickness, but never negative, so a line of thickness 0 or 1 gets a box
  // without extent across.
  const int32_t thickness = std::max(line.thickness - 1, 0);
  if (line.horizontal) {
    if (line.length < kLeastHorizontalRule) return;
    const int32_t left = line.centre_x - line.length / 2, top = line.centre_y - line.thickness / 2;
    page.regions.h_rulings.New(line.id, Rect{left, top, left + line.length, top + thickness});
  } else {
    const int32_t left = line.centre_x - line.thickness / 2, top = line.centre_y - line.length / 2;
    page.regions.v_rulings.New(line.id, Rect{left, top, left + thickness, top + line.length});
  }
}

// The kind that a region's zone gets. Tables keep theirs.
DocZoneKind KindOf(const LATextRgn& region) {
  // Position 0 is treated like 1, so a header or footer without a position gets the left kind.
  const int offset = std::max(static_cast<int>(region.position), 1) - 1;
  switch (region.subtype) {
    case TextRegionSubtype::kFooter:
      return static_cast<DocZoneKind>(static_cast<int>(DocZoneKind::kFooterLeft) + offset);
    case TextRegionSubtype::kHeader:
      return static_cast<DocZoneKind>(static_cast<int>(DocZoneKind::kHeaderLeft) + offset);
    case TextRegionSubtype::kCaption:
    // Both are stored as captions; ReadKind tells them apart by whether the zone has a column
    // number.
    case TextRegionSubtype::kSetApart:
      return DocZoneKind::kCaption;
    case TextRegionSubtype::kSeparate:
      return DocZoneKind::kSeparate;
    case TextRegionSubtype::kList:
      return DocZoneKind::kList;
    default:
      return DocZoneKind::kText;
  }
}

// As the document knows it.
int32_t AlignmentCode(const LATextRgn& region) {
  // Text that is not flush gets 1 or 2, whatever its last line is like. Flush text gets 3 to 5 by
  // how its last line ends.
  if (region.alignment != LaAlignment::kFlush) {
    return region.alignment == LaAlignment::kUneven ? 2 : 1;
  }
  if (region.last_line == LaLastLine::kFull) return 3;
  return region.last_line == LaLastLine::kShort ? 4 : 5;
}

class Writer {
 public:
  Writer(LaPage& page, LaCallbackTable& table, WriteBack what)
      : page_(page), table_(table), what_(what) {}

  // Writes a zone by its region, or by the head of the chain that the region is in.
  void WriteZone(uint32_t zone, const LATextRgn& region) {
    // The subtype alone doesn't prove that there is a grid: AddText also gives it to single zones
    // with the table flag. Those match no table id and go on below like other text.
    if (region.subtype == TextRegionSubtype::kTable) {
      const EngineVector<LATableRgn*>& tables = page_.regions.tables;
      const auto grid = std::find_if(tables.begin(), tables.end(),
                                     [zone](const LATableRgn* other) { return other->id == zone; });
      if (grid != tables.end()) {
        if (what_ != WriteBack::kKinds) WriteTable(**grid);
        return;
      }
    }
    if (what_ == WriteBack::kOrder) {
      table_.OutputOrderAppend(zone);
      return;
    }
    if (what_ == WriteBack::kAll) WriteLayout(zone, region);
    WriteKind(zone, region);
  }

 private:
  // The first cell carries the layout of the whole table, and WriteLayout appends it to the output
  // order itself. The other cells are only appended, so that each cell is entered once.
  void WriteTable(const LATableRgn& grid) {
    table_.SetTable(grid.id, grid.column_bounds, grid.rows);
    bool is_first = true;
    for (const LACellRgn* cell : page_.regions.ordered_cells) {
      if (cell->table_id != grid.id) continue;
      if (is_first) {
        WriteLayout(cell->id, grid);
      } else {
        table_.OutputOrderAppend(cell->id);
      }
      is_first = false;
      table_.SetZoneCell(*cell);
    }
  }

  void WriteKind(uint32_t zone, const LATextRgn& region) {
    // Keeps the kind that a table zone already has.
    if (region.subtype == TextRegionSubtype::kTable) return;
    table_.SetZoneKind(zone, KindOf(region));
    if (!region.aux) return;
    table_.SetZoneFlag(zone, kCaptionAbove, !region.aux->side);
    if (region.aux->picture != 0) {
      table_.SetZoneColumnNumber(zone, static_cast<int32_t>(region.aux->picture));
    }
  }

  void WriteLayout(uint32_t zone, const LATextRgn& region) {
    table_.OutputOrderAppend(zone);
    // The two flags exclude each other here; a flow by wrapping goes before a plain continuation.
    if (region.ended_by_wrap) {
      table_.SetZoneFlag(zone, kFlowsOn, true);
    } else if (region.followed_by_next) {
      table_.SetZoneFlag(zone, kContinuedBelow, true);
    }
    const LaRegionGroup* group = page_.Group(region.group);
    const bool is_apart = region.subtype == TextRegionSubtype::kCaption ||
                          region.subtype == TextRegionSubtype::kSetApart;
    // All links of a chain are written with the region of its head, so the id test keeps the later
    // links from starting the group again. Captions and set-apart text are exempt from it.
    const bool starts_group = region.first_in_group && (zone == region.id || is_apart);
    // Written even when false, which clears a mark left by an earlier run.
    table_.SetZoneFlag(zone, kGroupStart, starts_group);
    if (group != nullptr) {
      // The column extents go only to the zone that starts the group, while WriteGroup gives the
      // column count and flags to its other zones too.
      if (starts_group) WriteColumns(zone, *group);
      WriteGroup(zone, *group);
    } else if (region.first_in_group) {
      WriteMargin(zone, region);
    }
    if (region.at_right_edge) table_.SetZoneFlag(zone, kAtRightEdge, true);
    table_.SetZoneAlignment(zone, AlignmentCode(region));
    table_.SetZoneColumnIndex(zone, region.column);
  }

  void WriteColumns(uint32_t zone, const LaRegionGroup& group) {
    EngineVector<LaExtent> columns;
    for (const LaRegionGroup::Column& column : group.columns) {
      columns.push_back({column.left, column.right});
    }
    table_.SetZoneColumns(zone, columns);
  }

  void WriteGroup(uint32_t zone, const LaRegionGroup& group) {
    if (group.column_flag) table_.SetZoneFlag(zone, kEvenColumns, true);
    if (group.strict_column_flag) table_.SetZoneFlag(zone, kOrderlyColumns, true);
    table_.SetZoneColumnCount(zone, static_cast<int32_t>(group.columns.size()));
    if (group.head_picture != 0) {
      table_.SetZoneCellZone(zone, static_cast<int32_t>(group.head_picture));
    }
    if (group.ruled) table_.SetZoneFlag(zone, kRuledColumns, true);
  }

  // Headers and footers stand in one column as wide as all of them.
  void WriteMargin(uint32_t zone, const LATextRgn& region) {
    const bool is_header = region.subtype == TextRegionSubtype::kHeader;
    if (!is_header && region.subtype != TextRegionSubtype::kFooter) return;
    const LaExtent span = is_header ? LaPageHeaderSpan(page_) : LaPageFooterSpan(page_);
    table_.SetZoneColumnCount(zone, 1);
    // The argument points at a local variable, so the pointer is good only during this call.
    table_.SetZoneColumns(zone, {&span, 1});
  }

  LaPage& page_;
  LaCallbackTable& table_;
  WriteBack what_;
};

}  // namespace

void ZoneToLaRegions(LaPage& page, LaCallbackTable& table, bool read_kinds) {
  const EngineVector<LaZone> zones = table.Zones();
  const int32_t stroke_norm = ZoneStrokeNorm(table, zones);
  for (const LaZone& zone : zones) {
    // A table id of -1 means that the zone is in no table.
    if (zone.table_id == -1) {
      AddText(page, table, zone, stroke_norm, read_kinds);
    } else {
      AddCell(page, table, zone, stroke_norm);
    }
  }
  for (const LaRuleLine& line : table.RuleLines()) AddRuling(page, line);
  for (const LaPicture& picture : table.Pictures()) {
    page.regions.pictures.New(picture.id, picture.box);
  }
}

void LaWriteBack(LaPage& page, LaCallbackTable& table, WriteBack what) {
  Writer writer(page, table, what);
  // Output order is numbered between begin and end. With kKinds nothing is appended, so the
  // existing order stays untouched.
  if (what != WriteBack::kKinds) table.OutputOrderBegin();
  for (const LATextRgn* region : page.regions.TextsInOrder()) {
    // The linked zones follow their head directly in the output order and take their kind and
    // layout from it.
    for (const LATextRgn* link = region; link != nullptr; link = link->Link()) {
      writer.WriteZone(link->id, *region);
    }
  }
  if (what != WriteBack::kKinds) table.OutputOrderEnd();
}

}  // namespace dorvane
