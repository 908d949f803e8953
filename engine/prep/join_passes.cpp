/*
 * Provides what the join passes share, and the pass by which zones take in smaller text and rules.
 * A pass works on copies of the outlines, sorted by area; ZoneUnion changes copy and zone table
 * together and notes in parents_ where each zone went. Relabel finally carries those links into
 * the label map, whose pixels still have the old numbers until then.
 */
#include "engine/prep/join_passes.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "engine/zones/page_record.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {

TracedZones TracedZonesOf(std::initializer_list<ZoneClass> classes) {
  TracedZones zones;
  for (const ZoneClass zone_class : classes) {
    for (const int zone : ZoneWalk(zone_class)) {
      const ZoneOutline& outline = *ZoneGetOutline(zone);
      // Higher numbers have no entry in ZoneUnion's parents_, and zones made of boxes have no
      // polygon to compare.
      if (zone > kLastHostZone || outline.polygon.empty()) continue;
      zones.push_back({zone, zone_class, ZoneGetType(zone), {outline.box, outline.polygon}});
    }
  }
  return zones;
}

void SortByArea(TracedZones& zones) {
  // Stable, so zones of equal area keep the order of their classes: with text listed first, it
  // comes before a rule of the same size.
  std::ranges::stable_sort(zones, std::greater(), &TracedZone::box_area);
}

ZoneUnion::ZoneUnion() {
  std::iota(parents_.begin(), parents_.end(), uint16_t{0});
}

void ZoneUnion::Join(TracedZone& gone, TracedZone& zone, OrthoPolygon outline) {
  // Only the links and the zone table change here. The copy keeps the merged outline, so the pass
  // compares later parts with the grown zone.
  Append(gone.zone, zone.zone);
  gone.is_gone = true;
  ZoneRemove(gone.zone);
  zone.outline = std::move(outline);
  ZoneUpdate(zone.zone, {}, EngineVector<Point>(zone.outline.points));
}

void ZoneUnion::Drop(TracedZone& zone) {
  // Zones that had joined this one end at 0 as well: with 5 linked to 7 and 7 to 0, RootOf(5) is
  // 0.
  parents_[static_cast<size_t>(zone.zone)] = 0;
  zone.is_gone = true;
  ZoneRemove(zone.zone);
}

void ZoneUnion::Append(int gone, int zone) {
  // Links to the other zone's parent, which is the zone itself unless it's gone. If 7 has already
  // joined 3, appending 5 to 7 links 5 to 3.
  parents_[static_cast<size_t>(gone)] = parents_[static_cast<size_t>(zone)];
}

int ZoneUnion::RootOf(int zone) const {
  while (parents_[static_cast<size_t>(zone)] != zone) zone = parents_[static_cast<size_t>(zone)];
  return zone;
}

void ZoneUnion::Relabel(LabelEquivTable& table) const {
  std::array<uint16_t, kLastHostZone + 1> roots;
  for (size_t zone = 0; zone < roots.size(); ++zone) {
    roots[zone] = static_cast<uint16_t>(RootOf(static_cast<int>(zone)));
  }
  // Equal to a fresh union when nothing was joined or dropped, which saves the walk over the map.
  if (roots == ZoneUnion().parents_) return;
  const Rect& area = table.labelled;
  for (int32_t y = area.top; y <= area.bottom; ++y) {
    for (int32_t x = area.left; x <= area.right; ++x) {
      uint16_t& label = table.map.Row(y)[x];
      if (label < roots.size()) label = roots[label];
    }
  }
}

JoinScale::JoinScale() {
  const PageRecord& page = CurrentPage();
  x_inch = page.x_resolution;
  y_inch = page.y_resolution;
  const LabelEquivTable& table = *ZoningLabelTable();
  // Cells become pixels, less 1 for the distance between outer pixels: 100 cells at a shift of 3
  // give 799. The label table must exist by now.
  text_width = (table.text.Width() << table.x_shift) - 1;
  text_height = (table.text.Height() << table.y_shift) - 1;
}

void TextZonesAbsorbContained(const JoinScale& scale, ZoneUnion& joined) {
  const auto [x_inch, y_inch, text_width, text_height] = scale;
  TracedZones zones =
      TracedZonesOf({ZoneClass::kText, ZoneClass::kHorizontalRule, ZoneClass::kVerticalRule});
  SortByArea(zones);

  // Whether a part that reaches out of a text zone is one of it nevertheless.
  const auto belongs_to_text = [&](const TracedZone& part, const TracedZone& zone) {
    if (zone.zone_class != ZoneClass::kText) return false;
    const int64_t overlap = PolygonBoundsOverlapArea(zone.outline, part.outline);
    // More than 70 percent of the part has to lie in the zone before its form is considered.
    if (10 * overlap <= 7 * part.box_area()) return false;
    const bool is_small = part.width() <= 3 * x_inch / 4 && 3 * part.width() <= zone.width() &&
                          part.height() <= y_inch / 3;
    // Higher than one and a half times its width, measured in inches so that unequal resolutions
    // don't matter: at equal ones, a part 40 wide must be higher than 60.
    const bool is_upright = part.width() < x_inch / 2 && int64_t{part.height()} * x_inch * 2 >
                                                             int64_t{3} * part.width() * y_inch;
    return is_small || is_upright || part.zone_class == ZoneClass::kHorizontalRule ||
           5 * PolygonArea(zone.outline) > 4 * zone.box_area() || zone.height() <= y_inch;
  };
  const auto is_rule_of_table = [&](const TracedZone& part, const Rect& table) {
    const Rect& box = part.box();
    switch (part.zone_class) {
      case ZoneClass::kVerticalRule:
        return box.bottom <= table.bottom + y_inch / 8 && box.top >= table.top - y_inch / 8;
      case ZoneClass::kHorizontalRule:
        return box.left >= table.left - x_inch / 8 && box.right <= table.right + x_inch / 8;
      default:
        return false;
    }
  };

  // At 300 dots per inch this is 150 square pixels. The first zone's round meets all the others,
  // so it drops every speck among them.
  const int64_t speck = int64_t{x_inch} * y_inch / 600;
  for (auto zone = zones.begin(); zone != zones.end(); ++zone) {
    for (auto part = zone + 1; part != zones.end() && !zone->is_gone; ++part) {
      if (part->is_gone) continue;
      if (part->box_area() < speck) {
        joined.Drop(*part);
        continue;
      }
      if (zone->type == ZoneType::kTableCell || IsFrameOrTable(part->type)) continue;
      if (PolygonBoundsOverlapArea(zone->outline, part->outline) == 0) continue;
      // A table takes in only rules that keep within an eighth of an inch of its ends. A zone of a
      // rule takes in only what lies wholly inside it.
      const bool belongs =
          zone->type == ZoneType::kTable
              ? is_rule_of_table(*part, zone->box())
              : PolygonWithin(part->outline, zone->outline) || belongs_to_text(*part, *zone);
      if (belongs) joined.Join(*part, *zone);
    }
  }
}

}  // namespace dorvane
