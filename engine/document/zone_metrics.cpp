/*
 * Measures the zones of a page from their lines, marks the lines that stand beside or around
 * obstacles, and gathers the extents of the page and of its groups. DocZoneMetricsFromLines sets
 * the text boxes that the other steps read. Lines must stand in page coordinates while they are
 * compared with obstacles, so DocZonesRelativeLines comes after the marks, and
 * page.are_lines_relative keeps it from moving them twice. Extents that start from nothing begin
 * as kDocUnset and grow through Lower, Raise and Widen.
 */
#include "engine/document/zone_metrics.h"

#include <algorithm>
#include <cstdlib>

#include "engine/document/document_queries.h"
#include "engine/document/zone_join.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

// kDocUnset means no value on either side: an unset `other` is ignored, and an unset `value` takes
// the first real one. Plain min and max would take the marker for a place.
void Lower(int32_t& value, int32_t other) {
  if (other != kDocUnset && (value == kDocUnset || other < value)) value = other;
}
void Raise(int32_t& value, int32_t other) {
  if (other != kDocUnset && (value == kDocUnset || other > value)) value = other;
}
void Widen(Rect& extent, const Rect& box) {
  Lower(extent.left, box.left);
  Lower(extent.top, box.top);
  Raise(extent.right, box.right);
  Raise(extent.bottom, box.bottom);
}

bool IsInColumnFlow(const DocZone& zone) {
  return IsBodyKind(zone.kind) && !zone.HasLayoutFlags(kTableCell | kTableZone);
}

// Null for an index outside the group's columns, so callers must test the result.
const DocSpan* ColumnOf(const DocZone& group, int32_t index) {
  const bool exists = index >= 0 && index < static_cast<int32_t>(group.columns.size());
  return exists ? &group.columns[static_cast<size_t>(index)] : nullptr;
}

// ---- Text boxes ----

struct Sides {
  void Add(int32_t from, int32_t to) {
    Lower(left, from);
    Raise(right, to);
  }

  int32_t left = kDocUnset;
  int32_t right = kDocUnset;
};

// Sets text_box, line_left and line_right from the lines. Lines kept apart widen text_box in any
// case, but count for line_left and line_right only when there are no others.
void MeasureZone(DocZone& zone) {
  const DocLine* line = DocLineFirst(zone);
  Rect& text = zone.text_box;
  if (line == nullptr) {
    // A zone with neither lines nor characters takes its given box. One with characters but no
    // lines keeps the text box it had.
    if (zone.characters.empty()) text = zone.box;
    return;
  }
  text.top = std::max(line->baseline - DocFontCoreHeight(line->main_font), 0);
  Sides sides, sides_apart;
  for (; line != nullptr; line = DocLineNext(*line)) {
    // Overwritten by each line, so the last one decides. With baselines 140 and 190 and a font
    // reaching 24 above and 5 below, the box goes from 116 to 195.
    text.bottom = line->baseline + DocFontEdgeHeight(line->main_font);
    if ((line->flags & (kApartLeft | kApartRight)) != 0) {
      sides_apart.Add(line->left, line->right);
      continue;
    }
    sides.Add(line->left, line->right);
    for (const WhiteMarkup& white : line->whites) {
      if (white.HasLeader()) {
        sides.left = std::min(sides.left, white.leader_start);
        sides.right = std::max(sides.right, white.leader_end);
      } else {
        // Text ends where a plain gap starts and begins again where it ends, so only these inner
        // edges count. A gap from 170 to 190 in a line from 130 to 210 changes nothing, whereas a
        // leader counts with its full length.
        sides.left = std::min(sides.left, white.end);
        sides.right = std::max(sides.right, white.start);
      }
    }
  }
  zone.line_left = sides.left != kDocUnset ? sides.left : sides_apart.left;
  zone.line_right = sides.right != kDocUnset ? sides.right : sides_apart.right;
  text.left = zone.line_left;
  text.right = zone.line_right;
  // An ordinary line from 130 and one kept apart from 110 give line_left 130 but text.left 110.
  Lower(text.left, sides_apart.left);
  Raise(text.right, sides_apart.right);
}

// Zones that follow each other in a column become one, unless together they are wider than it.
void JoinColumnZones(DocPage& page) {
  constexpr int kWidestPercent = 130;
  int32_t column_width = 0;  // 0 until a group tells it
  for (DocZone* zone = page.zones.first; zone != nullptr && zone->next != nullptr;) {
    // The width holds for the zones that follow, until another group start has a column for its
    // own index.
    if (zone->HasLayoutFlags(kGroupStart)) {
      const DocSpan* column = ColumnOf(*zone, zone->column_index);
      if (column != nullptr) column_width = column->end - column->start;
    }
    const DocZone& next = *zone->next;
    const int32_t width = std::max(zone->text_box.right, next.text_box.right) -
                          std::min(zone->text_box.left, next.text_box.left);
    // The next zone must lie strictly below in the same column and not start a group. The limit is
    // cut to whole pixels: a column of 154 allows 200, one of 153 only 198. While the width is
    // still 0 nothing is joined.
    const bool may_join =
        IsInColumnFlow(*zone) && IsInColumnFlow(next) && !next.HasLayoutFlags(kGroupStart) &&
        next.column_index == zone->column_index && zone->text_box.bottom < next.text_box.top &&
        column_width != 0 && width <= column_width * kWidestPercent / 100;
    // After a join `zone` stays where it is, so that the joined zone is tried with the one that
    // follows it now. `next` must not be used after this call.
    if (!may_join || !JoinZones(zone->id, next.id)) zone = zone->next;
  }
}

// Fits the columns of each group to the zones that stand in them, unless one reaches out.
void DocColumnSpans(DocPage& page) {
  for (DocZone& group : page.zones) {
    if (!group.HasLayoutFlags(kGroupStart) || !IsBodyKind(group.kind)) continue;
    for (int32_t index = 0; index < static_cast<int32_t>(group.columns.size()); ++index) {
      DocZone* first = &group;
      while (first != nullptr && first->column_index != index) first = first->next;
      if (first == nullptr) continue;
      DocSpan& column = group.columns[static_cast<size_t>(index)];
      Sides fitted;
      fitted.Add(first->text_box.left, first->text_box.right);
      bool fits = true;
      for (const DocZone* zone = first; zone != nullptr; zone = zone->next) {
        // The group's own zone has kGroupStart and so isn't a member. When it is `first` it is
        // passed over; any later zone that isn't a member ends the run.
        const bool is_member = zone->column_index == index && !zone->HasLayoutFlags(kGroupStart);
        if (!is_member && zone != first) break;
        if (!is_member) continue;
        const Rect& text = zone->text_box;
        fits = fits && text.left >= column.start && text.right <= column.end;
        fitted.Add(text.left, text.right);
      }
      // A column from 100 to 500 with members at 120 to 480 and 130 to 450 becomes 120 to 480. A
      // member that ends at 510 leaves it as it was.
      if (fits && fitted.left != kDocUnset) column = {fitted.left, fitted.right};
    }
  }
}

// ---- Lines beside obstacles ----

// Marks the lines that end, or begin, beside an obstacle, and those around them that are aligned
// with them.
void MarkLinesBeside(const Rect& obstacle, DocZone& zone, int32_t DocLine::*edge, uint32_t flag) {
  constexpr int32_t kAligned = 80;
  // `edge` picks the side that is compared, left or right. Each line is held against its neighbour
  // and not against the first one, so a run may drift by more than kAligned in all.
  const auto is_aligned = [&](const DocLine& line, const DocLine& other) {
    return std::abs(line.*edge - other.*edge) < kAligned;
  };
  bool is_beside = false;
  for (DocLine& line : zone.lines) {
    // The baseline must lie strictly within the height of the obstacle. On the right side the line
    // must also end before the obstacle begins.
    if (line.baseline > obstacle.top && line.baseline < obstacle.bottom &&
        (flag == kObstacleLeft || line.right < obstacle.left)) {
      // Only the first line of a run goes back over the lines above it, as is_beside is still
      // false then. The walk stops at the first line that isn't aligned with the one below it.
      for (DocLine* below = &line;
           !is_beside && below->previous != nullptr && is_aligned(*below->previous, *below);
           below = below->previous) {
        below->previous->flags |= flag;
      }
      line.flags |= flag;
      is_beside = true;
    } else if (is_beside) {
      // Below the obstacle the run goes on while lines stay aligned. The first that doesn't ends
      // it and remains unmarked.
      is_beside = line.previous != nullptr && is_aligned(line, *line.previous);
      if (is_beside) line.flags |= flag;
    }
  }
}

void DocLineObstacleMarks(const Rect& obstacle, DocZone& zone) {
  const Rect& text = zone.text_box;
  const auto covers = [&](int32_t x) { return obstacle.left < x && x < obstacle.right; };
  // The obstacle has to cover one of the zone's side edges, and touching it is not enough. When it
  // covers both, the left one is taken.
  const bool is_left = covers(text.left);
  if (!is_left && !covers(text.right)) return;
  const bool starts_inside = text.top < obstacle.top && obstacle.top < text.bottom;
  const bool ends_inside =
      obstacle.top < text.top && text.top < obstacle.bottom && obstacle.bottom < text.bottom;
  // An obstacle wholly below the zone passes too, so zone.state is set even when no baseline lies
  // within its height.
  const bool is_below = obstacle.top > text.bottom && obstacle.bottom > text.bottom;
  // An obstacle that spans the whole zone has a column of its own.
  if (!starts_inside && !ends_inside && !is_below) return;
  zone.state |= is_left ? kZoneObstacleLeft : kZoneObstacleRight;
  MarkLinesBeside(obstacle, zone, is_left ? &DocLine::left : &DocLine::right,
                  is_left ? kObstacleLeft : kObstacleRight);
}

// An obstacle in the middle of the zone parts the lines above from those below.
void MarkLinesAround(const Rect& obstacle, DocZone& zone) {
  constexpr int32_t kMargin = 400;
  const Rect& text = zone.text_box;
  // The obstacle must lie within the height of the zone and come within kMargin of both its sides,
  // or reach past them. In a zone from 100 to 2100 it has to begin before 500 and end after 1700.
  const bool is_inside = obstacle.top > text.top && obstacle.bottom < text.bottom &&
                         obstacle.right > text.right - kMargin &&
                         obstacle.left < text.left + kMargin;
  if (!is_inside || zone.lines.IsEmpty() || zone.lines.first->IsDeleted()) return;
  for (DocLine* line = zone.lines.first; line->next != nullptr; line = line->next) {
    DocLine& next = *line->next;
    const auto parts = [&](int32_t y) { return line->baseline < y && y < next.baseline; };
    // Pairs of lines that both lie within the height of the obstacle are marked as well, not just
    // those that its top or bottom edge parts.
    const bool surrounds = line->baseline > obstacle.top && next.baseline < obstacle.bottom;
    if (!parts(obstacle.top) && !parts(obstacle.bottom) && !surrounds) continue;
    line->flags |= kObstacleBelow;
    next.flags |= kObstacleAbove;
    zone.state |= kZoneObstacleInside;
    line->obstacle_height = next.obstacle_height = obstacle.Down();
  }
}

// The lines beside a large initial, which it counts.
void MarkLinesBesideInitials(DocZone& zone) {
  constexpr int32_t kAligned = 10;
  for (DocLine* line = zone.lines.first; line != nullptr;) {
    DocLine* next = line->next;
    if (!line->has_lead_box) {
      line = next;
      continue;
    }
    LineLeadBox& initial = line->lead_box;
    // The count includes the line that has the initial, so it stays 1 when that is the last line
    // of the zone.
    initial.line_count = 1;
    if (next == nullptr) return;
    // The line after the initial is marked and counted wherever it stands. Further lines count
    // only if this one lies to the right of the initial and within its height, and only while
    // their left ends are less than kAligned from its own. With two such lines the count is 4.
    next->flags |= kObstacleLeft;
    initial.line_count = 2;
    line = next->next;
    const bool is_beside = next->left > initial.box.right && next->baseline > initial.box.top &&
                           next->baseline < initial.box.bottom;
    if (!is_beside) continue;
    for (; line != nullptr && std::abs(line->left - next->left) < kAligned; line = line->next) {
      line->flags |= kObstacleLeft;
      ++initial.line_count;
    }
    if (line != nullptr) line = line->next;
  }
}

// ---- Relative lines ----

// Headers and text in a single column reach over the whole width of the page's text.
void TakePageSides(const DocPage& page, DocZone& zone) {
  // Has to run before MoveLinesIntoZone, which takes lines against line_left. With the page's text
  // beginning at 100, a line at 130 then gets an indent of 30, even if it is the leftmost of its
  // zone.
  if (zone.column_count != 1 || zone.HasLayoutFlags(kTableCell | kTableZone)) return;
  if (!IsBodyKind(zone.kind) && !IsHeaderKind(zone.kind)) return;
  zone.line_left = zone.text_box.left = page.extents.text.left;
  zone.line_right = zone.text_box.right = page.extents.text.right;
}

void MoveTableIntoColumn(DocTable& table, const DocSpan* column) {
  // Boundaries that don't begin to the right of the column's start are left alone. With the column
  // at 1000, boundaries 1100 and 1500 become 100 and 500. The table must have at least one
  // boundary, as the first is read.
  if (column == nullptr || table.columns.front() <= column->start) return;
  for (int32_t& boundary : table.columns) boundary -= column->start;
}

// A line beside an obstacle keeps only what it is indented against the one above.
void IndentBesideObstacle(DocLine& line) {
  // Compares with true_left, which keeps the real place of the line above after its `left` has
  // become an indent. With the line above at 20 and this one at 60, this one gets 40. With 60
  // above and 20 here, the one above gets 40 and this one 0. Differences up to kAligned count as
  // none.
  constexpr int32_t kAligned = 10;
  DocLine* above = DocLinePrev(line);
  const bool has_neighbour =
      above != nullptr && !above->has_lead_box && (above->flags & kObstacleLeft) != 0;
  if (!has_neighbour) {
    line.left = 0;
  } else if (above->true_left > line.left + kAligned) {
    above->left = above->true_left - line.left;
    line.left = 0;
  } else {
    line.left = above->true_left < line.left - kAligned ? line.left - above->true_left : 0;
  }
}

void MoveLinesIntoZone(DocZone& zone) {
  // The leftmost line must be known before any is moved, or lines moved earlier would be taken
  // against another edge. Lines with a negative left end don't pull the edge out; they are set to
  // 0 below.
  for (const DocLine& line : zone.lines) {
    if (!line.IsDeleted() && line.left >= 0) zone.line_left = std::min(zone.line_left, line.left);
  }
  const int32_t left = zone.line_left;
  for (DocLine& line : zone.lines) {
    if (line.IsDeleted()) continue;
    line.left -= left;
    line.right -= left;
    // Stored before IndentBesideObstacle changes `left`, as the next line is compared with this
    // place.
    line.true_left = line.left;
    line.baseline -= zone.text_box.top;
    if ((line.flags & kObstacleLeft) != 0) IndentBesideObstacle(line);
    for (WhiteMarkup& white : line.whites) {
      white.start -= left;
      white.end -= left;
      if (!white.HasLeader()) continue;
      white.leader_start -= left;
      white.leader_end -= left;
    }
    line.true_right = line.right = line.right == 0 ? 1 : line.right;
    if (line.left < 0) line.left = line.true_left = 0;
  }
  // Only after the loop, since the baselines are taken against the top as it was measured.
  zone.text_box.top = std::max(zone.text_box.top, 0);
}

}  // namespace

void DocZoneMetricsFromLines(DocPage& page, bool copy_to_box) {
  for (DocZone& zone : page.zones) {
    const DocTable* table = zone.next != nullptr ? zone.next->table : nullptr;
    // The zone of a table takes its box from the table of the zone after it. This comes before
    // MeasureZone, which copies the box when the zone is empty.
    if (zone.HasLayoutFlags(kTableZone) && table != nullptr) zone.box = table->box;
    const bool has_lines = DocLineFirst(zone) != nullptr;
    MeasureZone(zone);
    if (!has_lines) continue;
    page.box.right = std::max(page.box.right, zone.text_box.right);
    // A marked zone keeps its given box as its text box. The page box has already grown by the
    // measured right end.
    if (zone.is_marked) {
      zone.text_box = zone.box;
      zone.line_left = zone.box.left;
      zone.line_right = zone.box.right;
    } else if (copy_to_box && !zone.HasLayoutFlags(kTableCell)) {
      zone.box = zone.text_box;
    }
  }
  if (SettingGet(Setting::kDocumentLayout) != 1) return;
  // Joining goes first, so that the columns are fitted to the zones that remain.
  if ((page.flags & kLayoutMatters) != 0) JoinColumnZones(page);
  DocColumnSpans(page);
}

void DocZoneObstacleMarks(DocPage& page) {
  for (DocZone& zone : page.zones) {
    const auto mark = [&](const Rect& obstacle) {
      DocLineObstacleMarks(obstacle, zone);
      MarkLinesAround(obstacle, zone);
    };
    for (const DocExtraZone& picture : page.extra_zones) mark(picture.box);
    // The zone meets its own text box here too, but that marks nothing, because the comparisons
    // with its edges are strict.
    for (const DocZone& other : page.zones) mark(other.text_box);
    MarkLinesBesideInitials(zone);
  }
}

void DocPageBandStats(PageDocument& document) {
  DocPage& page = document.page;
  // A page without zones adds no entry to page_extents, and its extents stay as they are.
  if (page.zones.IsEmpty()) return;
  constexpr int32_t kNone = -1;
  // Widens over the zones of one kind. If there are none, all four sides are -1 and not kDocUnset.
  const auto extent = [&](bool (*is_kind)(DocZoneKind)) {
    Rect found = kUnsetDocBox;
    for (const DocZone& zone : page.zones) {
      if (is_kind(zone.kind)) Widen(found, zone.text_box);
    }
    return found == kUnsetDocBox ? Rect{kNone, kNone, kNone, kNone} : found;
  };
  const Rect all = extent([](DocZoneKind) { return true; });
  const Rect body = extent(IsBodyKind);
  DocPageExtents& extents = page.extents;
  extents.zones_top = all.top;
  extents.zones_bottom = all.bottom;
  extents.body_top = body.top;
  extents.body_bottom = body.bottom;
  extents.header_top = extent(IsHeaderKind).top;
  extents.footer_bottom = extent(IsFooterKind).bottom;
  document.page_extents.push_back({.pictures = extents.pictures,
                                   .content_left = extents.content_left,
                                   .content_right = extents.content_right,
                                   .zones_top = extents.zones_top,
                                   .zones_bottom = extents.zones_bottom,
                                   .is_landscape = page.orientation == 'L',
                                   .layout_matters = (page.flags & kLayoutMatters) != 0});
}

void DocZonesRelativeLines(DocPage& page) {
  // A second pass would take the zone's corner off the lines again.
  if (page.are_lines_relative) return;
  page.are_lines_relative = true;
  const DocZone* group = nullptr;
  const DocTable* last_table = nullptr;
  for (DocZone& zone : page.zones) {
    if (zone.HasLayoutFlags(kGroupStart)) group = &zone;
    TakePageSides(page, zone);
    // The cells of a table share its boundaries, so last_table keeps them from being moved once
    // for each cell. With a single column the boundaries stay in page coordinates.
    if (zone.HasLayoutFlags(kTableCell) && zone.table != nullptr && zone.table != last_table &&
        group != nullptr && group->columns.size() > 1) {
      MoveTableIntoColumn(*zone.table, ColumnOf(*group, zone.column_index));
      last_table = zone.table;
    }
    MoveLinesIntoZone(zone);
  }
}

void DocZoneGroupSpans(DocPage& page) {
  for (DocZone& zone : page.zones) {
    // Each zone starts with its own extent. Only a zone with kGroupStart then takes in those after
    // it, up to the next such zone.
    zone.group_top = zone.text_box.top;
    zone.group_bottom = zone.text_box.bottom;
    if (!zone.HasLayoutFlags(kGroupStart)) continue;
    for (const DocZone* member = zone.next;
         member != nullptr && !member->HasLayoutFlags(kGroupStart); member = member->next) {
      Lower(zone.group_top, member->text_box.top);
      Raise(zone.group_bottom, member->text_box.bottom);
    }
  }
}

void DocZonesFinalizeMetrics(PageDocument& document) {
  DocPage& page = document.page;
  DocPageExtents& extents = page.extents;
  DocZoneMetricsFromLines(page, false);
  DocZoneObstacleMarks(page);

  const DocZone* first = page.zones.first;
  while (first != nullptr && first->characters.empty()) first = first->next;
  // Starts from the first zone that has characters, or from the page box if none has, and is then
  // widened by all the zones.
  extents.text = first != nullptr ? first->text_box : page.box;
  const DocExtraZone* picture = page.extra_zones.first;
  extents.pictures = picture != nullptr ? picture->box : Rect{-1, -1, -1, -1};
  for (const DocZone& zone : page.zones) Widen(extents.text, zone.text_box);
  extents.content_left = extents.text.left;
  extents.content_right = extents.text.right;
  for (const DocZone& zone : page.zones) {
    if (!zone.HasLayoutFlags(kTableCell)) continue;
    // The first cell without a table ends the search, so tables after it don't widen the content.
    if (zone.table == nullptr) break;
    Lower(extents.content_left, zone.table->box.left);
    Raise(extents.content_right, zone.table->box.right);
  }
  // Records the extents as they are now. The loop below widens extents.pictures only afterwards,
  // so the record holds the box of the first picture alone.
  DocPageBandStats(document);
  for (const DocExtraZone& zone : page.extra_zones) {
    Widen(extents.pictures, zone.box);
    Widen(extents.text, zone.box);
  }
  DocZonesRelativeLines(page);
  // After DocZonesRelativeLines, because TakePageSides may have widened text boxes to the sides of
  // the page's text.
  for (const DocZone& zone : page.zones) Widen(page.box, zone.text_box);
  for (const DocExtraZone& zone : page.extra_zones) Widen(page.box, zone.box);
  DocZoneGroupSpans(page);
}

}  // namespace dorvane
