#include "engine/plan/plan_zones.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <span>
#include <utility>

#include "engine/document/zone_layout.h"
#include "engine/lines/zone_lines.h"
#include "engine/plan/page_plan.h"
#include "engine/prep/box_zones.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using ZoneSet = EngineVector<int>;

bool Holds(const ZoneSet& zones, int zone) {
  return std::ranges::find(zones, zone) != zones.end();
}

ZoneSet ZonesIn(const TextCells& part) {
  ZoneSet zones;
  for (const TextCell& cell : part) {
    if (!Holds(zones, cell.zone)) zones.push_back(cell.zone);
  }
  return zones;
}

// With what is to be filled in behind it, as behind "Signed:".
Rect WithBlank(const TextCell& cell) {
  constexpr int32_t kFarthest = 2;  // letters
  Rect box = cell.box;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    const Rect blank = {std::min(rule.x0, rule.x1), std::min(rule.y0, rule.y1),
                        std::max(rule.x0, rule.x1), std::max(rule.y0, rule.y1)};
    const int32_t gap = blank.left - cell.box.right;
    if (gap > 0 && gap <= kFarthest * cell.size && blank.top > cell.box.MiddleY() &&
        3 * (blank.bottom - cell.box.bottom) < cell.size) {
      BoxUnion(box, blank);
    }
  }
  return box;
}

// The zone's lines in a part, and what little belongs to them.
Rect LinesOf(int zone, const TextCells& part) {
  Rect lines;
  for (const TextCell& cell : part) {
    if (cell.zone == zone) BoxUnion(lines, WithBlank(cell));
  }
  const int32_t margin = LetterSize(part) / 4;
  return lines.IsEmpty() ? lines : RectGrown(lines, margin, margin);
}

// The zone keeps what it has in `part`. A new one takes the rest, which belongs to later parts.
void CutZone(int zone, const TextCells& part, std::span<PlanPart> later_parts) {
  RectList others;
  for (const PlanPart& later : later_parts) {
    for (const TextCell& cell : later.cells) {
      if (cell.zone == zone) others.push_back(cell.box);
    }
  }
  if (others.empty()) return;
  RectList own = ZoneRectListCopy(zone), rest = own;
  RectListClipToRect(own, LinesOf(zone, part));
  RectListSubtractList(own, others);
  RectListSubtractList(rest, own);
  if (own.empty() || rest.empty()) return;
  ZoneUpdate(zone, {}, std::move(own));
  const int added =
      ZoneUpdate(kNewZone,
                 {{ZoneProperty::kClass, ZoneClass::kText},
                  {ZoneProperty::kInversion, ZoneGetInt(zone, ZoneProperty::kInversion)}},
                 std::move(rest));
  ZoneLayoutOf(added) = ZoneLayoutOf(zone);  // both stand in the same columns
  for (PlanPart& later : later_parts) {
    for (TextCell& cell : later.cells) {
      if (cell.zone == zone) cell.zone = added;
    }
  }
}

// What belongs together in a part: zones that share rows, plain ones that follow each other as
// closely as lines do, and the rows of a table, between some of which there may be rules.
struct ZoneGroup {
  ZoneSet zones;
  Rect text;
  int32_t size = 0;  // of its letters
};

bool IsGone(int zone) {
  return ZoneGetBox(zone).IsEmpty();
}

bool IsPlain(int zone) {
  return ZoneGetType(zone) == ZoneType::kPlain;
}

bool GoesOn(const ZoneGroup& above, const ZoneGroup& below) {
  const auto [smaller, larger] = std::minmax(above.size, below.size);
  return below.text.top - above.text.bottom < smaller && 5 * larger <= 6 * smaller &&
         std::ranges::all_of(above.zones, IsPlain) && std::ranges::all_of(below.zones, IsPlain);
}

bool AreOfOneTable(const ZoneGroup& above, const ZoneGroup& below) {
  if (2 * (below.text.top - above.text.bottom) > 3 * above.size) return false;
  return std::ranges::any_of(LastPagePlan().gutters, [&](const PlanGutter& gutter) {
    return !gutter.parts_columns && gutter.box.top < above.text.bottom &&
           gutter.box.bottom > below.text.top;
  });
}

ZoneGroup GroupOf(const TextCells& row) {
  return {ZonesIn(row), BoundsOf(row), LetterSize(row)};
}

bool ShareZone(const ZoneGroup& a, const ZoneGroup& b) {
  return std::ranges::find_first_of(a.zones, b.zones) != a.zones.end();
}

// Whether a row stands between the lines of a zone that goes on around it, as the caption of a
// picture does.
bool IsCaption(std::span<const ZoneGroup> rows, size_t row) {
  constexpr int32_t kLeastRoom = 2;  // in letter sizes
  if (row == 0) return false;
  const ZoneGroup &above = rows[row - 1], &own = rows[row];
  if (ShareZone(above, own) || GoesOn(above, own) || AreOfOneTable(above, own)) return false;
  const auto later = rows.subspan(row + 1);
  const auto below = std::ranges::find_if(
      later, [&above](const ZoneGroup& other) { return ShareZone(above, other); });
  return below != later.end() && above.text.bottom < own.text.top &&
         own.text.bottom < below->text.top &&
         below->text.top - above.text.bottom > kLeastRoom * above.size;
}

// So that captions are read where they stand.
EngineVector<TextCells> PartBeforeCaptions(const TextCells& part) {
  const EngineVector<TextCells> rows = PlanRows(part);
  EngineVector<ZoneGroup> groups;
  for (const TextCells& row : rows) groups.push_back(GroupOf(row));
  EngineVector<TextCells> parts(1);
  for (size_t i = 0; i < rows.size(); ++i) {
    if (IsCaption(groups, i)) parts.emplace_back();
    parts.back().insert(parts.back().end(), rows[i].begin(), rows[i].end());
  }
  return parts;
}

EngineVector<ZoneGroup> GroupsIn(const TextCells& part) {
  EngineVector<ZoneGroup> groups;
  for (const TextCells& row : PlanRows(part)) {
    ZoneGroup own = GroupOf(row);
    const auto take = [&](EngineVector<ZoneGroup>::iterator group) {
      for (const int zone : own.zones) {
        if (!Holds(group->zones, zone)) group->zones.push_back(zone);
      }
      own.zones = std::move(group->zones);
      BoxUnion(own.text, group->text);
      groups.erase(group);
    };
    const auto shares_zone = [&own](const ZoneGroup& group) { return ShareZone(group, own); };
    for (auto known = std::ranges::find_if(groups, shares_zone); known != groups.end();
         known = std::ranges::find_if(groups, shares_zone)) {
      // With the lines between them, as one of a heading that was found apart from the others.
      const auto first = known - groups.begin();
      const int32_t bottom = known->text.bottom;
      for (ptrdiff_t i = std::ssize(groups) - 1; i > first; --i) {
        if (groups[i].text.top > bottom) take(groups.begin() + i);
      }
      take(groups.begin() + first);
    }
    if (!groups.empty() && (GoesOn(groups.back(), own) || AreOfOneTable(groups.back(), own))) {
      take(std::prev(groups.end()));
    }
    groups.push_back(std::move(own));
  }
  return groups;
}

// With what is among them or beside them and no text by itself, as the rules of a table are.
void Join(const ZoneGroup& group, const ZoneSet& with_text) {
  ZoneSet zones = group.zones;
  if (std::ranges::any_of(zones, ZoneIsOfHost)) return;
  if (zones.size() == 1 && !IsPlain(zones[0])) return;
  Rect bounds;
  for (const int zone : zones) BoxUnion(bounds, ZoneGetBox(zone));
  bounds = RectGrown(bounds, 2 * group.size, 0);
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const bool may_join = IsPlain(zone) || ZoneGetType(zone) == ZoneType::kFramed;
    if (may_join && !ZoneIsOfHost(zone) && !Holds(zones, zone) && !Holds(with_text, zone) &&
        RectsOverlap(ZoneGetBox(zone), bounds)) {
      zones.push_back(zone);
    }
  }
  for (const int zone : zones) {
    if (ZoneGetType(zone) != ZoneType::kPlain) {
      ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
    }
  }
  // White letters on a dark ground stay in zones of their own, as the last cell of a table's head.
  const auto inverted = std::ranges::stable_partition(zones, std::not_fn(ZoneIsInvertedFlag));
  ZonesMerge({zones.begin(), inverted.begin()}, {});
  ZonesMerge(inverted, {});
}

bool IsBefore(int zone, int other) {
  const Rect a = ZoneGetBox(zone), b = ZoneGetBox(other);
  const int32_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
  const int32_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  if (2 * height > std::min(a.Height(), b.Height())) return a.left < b.left;
  return 2 * width > std::min(a.Width(), b.Width()) && a.top < b.top;
}

// Zones that can't be joined, as polygons and those of the host, follow what stands at their left
// and above them.
ZoneSet Ordered(ZoneSet zones) {
  for (auto next = zones.begin(); next != zones.end(); ++next) {
    const auto first = std::find_if(next, zones.end(), [&](int zone) {
      return std::none_of(next, zones.end(), [zone](int other) { return IsBefore(other, zone); });
    });
    if (first != zones.end()) std::rotate(next, first, std::next(first));
  }
  return zones;
}

struct PlannedZone {
  int zone;
  int32_t group, column;
};

// What the plan doesn't know comes last, in the order that it had: pictures, and zones without
// text.
void OrderZones(const EngineVector<PlannedZone>& planned) {
  EngineVector<std::pair<int32_t, int>> others;
  for (const ZoneClass zone_class : {ZoneClass::kText, ZoneClass::kPicture}) {
    for (const int zone : ZoneWalk(zone_class)) {
      if (std::ranges::find(planned, zone, &PlannedZone::zone) == planned.end()) {
        others.emplace_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder), zone);
      }
    }
  }
  std::ranges::sort(others);
  int32_t place = 0;
  for (const PlannedZone& zone : planned) {
    ZoneSetInt(zone.zone, ZoneProperty::kOutputOrder, ++place);
  }
  for (const auto& [order, zone] : others) ZoneSetInt(zone, ZoneProperty::kOutputOrder, ++place);
}

// For the page text: which zones stand in common columns. The first one of a group tells them.
void WriteGroups(const EngineVector<PlannedZone>& zones) {
  for (auto first = zones.begin(); first != zones.end();) {
    const auto end = std::find_if(first, zones.end(), [first](const PlannedZone& zone) {
      return zone.group != first->group;
    });
    EngineVector<DocSpan> columns;
    for (auto zone = first; zone != end; ++zone) {
      const Rect box = ZoneGetBox(zone->zone);
      const auto column = static_cast<size_t>(zone->column);
      if (column >= columns.size()) columns.resize(column + 1, {INT32_MAX, 0});
      columns[column] = {std::min(columns[column].start, box.left),
                         std::max(columns[column].end, box.right)};
    }
    for (auto zone = first; zone != end; ++zone) {
      ZoneLayout& layout = ZoneLayoutOf(zone->zone);
      layout.column_index = zone->column;
      layout.column_count = static_cast<int32_t>(columns.size());
      layout.columns.clear();
      layout.layout_flags &= ~kGroupStart;
      if (zone != first) continue;
      layout.layout_flags |= kGroupStart;
      layout.columns = columns;
    }
    first = end;
  }
}

}  // namespace

void ZonesFollowPlan() {
  ZoneLayoutsOfPage();  // for zones that have none yet
  const PagePlan& plan = PlanPage();
  EngineVector<PlanPart> parts;
  for (const PlanPart& part : plan.parts) {
    for (TextCells& cells : PartBeforeCaptions(part.cells)) {
      parts.push_back({std::move(cells), part.group, part.column});
    }
  }
  for (size_t i = 0; i + 1 < parts.size(); ++i) {
    for (const int zone : ZonesIn(parts[i].cells)) {
      if (!ZoneIsOfHost(zone)) CutZone(zone, parts[i].cells, std::span(parts).subspan(i + 1));
    }
  }
  for (const int zone : ZonesIn(plan.shadow)) {
    const auto has_text = [zone](const PlanPart& part) { return Holds(ZonesIn(part.cells), zone); };
    if (!ZoneIsOfHost(zone) && std::ranges::none_of(parts, has_text)) ZoneRemove(zone);
  }
  ZoneSet with_text;
  for (const PlanPart& part : parts) {
    std::ranges::copy(ZonesIn(part.cells), std::back_inserter(with_text));
  }
  EngineVector<PlannedZone> zones;
  for (const PlanPart& part : parts) {
    for (ZoneGroup& group : GroupsIn(part.cells)) {
      Join(group, with_text);
      std::erase_if(group.zones, IsGone);
      for (const int zone : Ordered(std::move(group.zones))) {
        const bool is_known = std::ranges::find(zones, zone, &PlannedZone::zone) != zones.end();
        if (!is_known) zones.push_back({zone, part.group, part.column});
      }
    }
  }
  // One that couldn't be cut may have been joined to those of a later part.
  std::erase_if(zones, [](const PlannedZone& zone) { return IsGone(zone.zone); });
  OrderZones(zones);
  WriteGroups(zones);
}

}  // namespace dorvane
