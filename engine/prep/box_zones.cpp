/*
 * Joins zones made of boxes and closes the blank gaps within them. ZonesMerge vets the zone
 * numbers, then MergeInto builds the joined area, cuts other zones out of it and stores it under
 * the first number; PictureZonesAbsorbBlankZones goes to MergeInto directly. Two reduced masks in
 * g_state show where zones lie. BoxZoneMasksCreate has to run before ZonesMergeBlankGaps, which
 * otherwise returns at once, while merging works without masks and adds to them when they exist.
 */
#include "engine/prep/box_zones.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/rect_list_analysis.h"
#include "engine/bitmap/rect_list_ink.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

struct State {
  Bitmap cover, content;
};
State g_state;

bool ListTouchesZone(std::span<Rect> boxes, int zone) {
  // Comparing the bounds first spares the copy of the zone's list when the two lie far apart.
  if (!RectsTouch(RectListBounds(boxes), ZoneGetBox(zone))) return false;
  RectList others = ZoneRectListCopy(zone);
  return RectListsTouch(boxes, others);
}

bool TouchesAnother(std::span<Rect> boxes, int zone) {
  for (const ZoneClass zone_class : {ZoneClass::kText, ZoneClass::kPicture}) {
    for (const int other : ZoneWalk(zone_class)) {
      // Table cells and blank zones don't count as neighbours, so a zone may come to touch them.
      if (other != zone && ZoneGetType(other) != ZoneType::kTableCell &&
          ListTouchesZone(boxes, other)) {
        return true;
      }
    }
  }
  return false;
}

// True when the rule lies mostly over or under what is `box` so far.
bool BelongsToText(const Rect& rule, const Rect& box) {
  if (!RectsOverlap(rule, box)) return false;
  const int32_t width = box.Across();
  const int32_t both = std::max(rule.right, box.right) - std::min(rule.left, box.left);
  // This is twice the distance between the centres, so the second test below allows a quarter of
  // the width. With text 300 wide, a rule is taken when both together span less than 360, or when
  // the centres are less than 75 apart.
  const int32_t off_centre = std::abs((rule.left + rule.right) - (box.left + box.right));
  return 100 * both < 120 * width || 2 * off_centre < width;
}

// Takes the zones of a class out of the list, `gap` pixels around them included.
void CutOutZones(RectList& list, ZoneClass zone_class, std::span<const int> merged, int32_t gap) {
  for (const int other : ZoneWalk(zone_class)) {
    // Without this the zones being merged would be cut out of their own result.
    if (std::ranges::find(merged, other) != merged.end()) continue;
    if (!ListTouchesZone(list, other)) continue;
    RectListSubtractList(list, RectListGrow(ZoneRectList(other), gap, gap));
  }
}

enum class OtherZones { kIgnored, kCutOut };

// All of the zones are there and have boxes.
int MergeInto(std::span<const int> zones, const MergeOptions& options, OtherZones others) {
  EngineVector<int> merged(zones.begin(), zones.end());
  Rect bounds;
  for (const int zone : zones) BoxUnion(bounds, ZoneGetBox(zone));
  if (options.takes_rules) {
    // The bounds hold all named zones by now: a rule between two lines of text overlaps neither of
    // them, but it does overlap their union.
    for (const int rule : ZoneWalk(ZoneClass::kText)) {
      if (ZoneGetType(rule) != ZoneType::kHorizontalRule) continue;
      if (std::ranges::find(zones, rule) != zones.end()) continue;
      const Rect box = ZoneGetBox(rule);
      if (!BelongsToText(box, bounds)) continue;
      merged.push_back(rule);
      // Later rules are measured against the widened bounds, so the order of the walk can decide
      // what is taken.
      BoxUnion(bounds, box);
    }
  }

  RectList boxes;
  for (const int zone : merged) boxes = RectListConcat(boxes, ZoneRectList(zone));
  const PageRecord& page = CurrentPage();
  RectList hull = RectListClose(boxes, page.width, page.height);
  if (others == OtherZones::kCutOut) {
    const ZoneClass zone_class = ZoneGetClass(zones[0]);
    // Zones of the same class stay a pixel away, while text and pictures may border on each other.
    // Next to other text that starts at column 100 merged text ends at 98, next to a picture that
    // starts at 250 it ends at 249.
    CutOutZones(hull, zone_class, merged, 1);
    if (zone_class == ZoneClass::kText) CutOutZones(hull, ZoneClass::kPicture, merged, 0);
    if (zone_class == ZoneClass::kPicture) CutOutZones(hull, ZoneClass::kText, merged, 0);
  }
  // Both refusals come before the first change to masks or zones, so the caller finds everything
  // as it was.
  if (hull.empty() || (options.must_be_connected && RectListSplitConnected(hull))) {
    return static_cast<int>(MergeRefusal::kFallsApart);
  }

  // Has to precede ZoneUpdate, to which the hull is moved.
  BoxZoneMasksAdd(hull);
  RectListSort(hull);
  ZoneUpdate(zones[0], {}, std::move(hull));
  // The first entry is zones[0], which lives on with the new area; rules taken in are removed
  // along with the rest.
  for (size_t i = 1; i < merged.size(); ++i) ZoneRemove(merged[i]);
  return zones[0];
}

bool IsMergeable(int zone) {
  return !ZoneTypeIsCompound(zone) && !ZoneIsHostPicture(zone);
}

}  // namespace

void BoxZoneMasksCreate() {
  // Freeing first leaves both masks empty when there is no label table, rather than keeping those
  // of an earlier call.
  BoxZoneMasksFree();
  if (ZoningLabelTable() == nullptr) return;
  const PolygonPlace place = {.x_shift = ZoningShiftX(1), .y_shift = ZoningShiftY(1)};
  g_state.cover = Bitmap(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
  g_state.content = Bitmap(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
  ZonesPaintFiltered(g_state.cover, place, ZoneIsCover);
  ZonesPaintFiltered(g_state.content, place, ZoneIsContent);
}

void BoxZoneMasksFree() {
  g_state = {};
}

void BoxZoneMasksAdd(std::span<const Rect> boxes) {
  // DrawPlace gets the shifts negated, unlike the PolygonPlace in BoxZoneMasksCreate.
  const DrawPlace place = {.x_shift = -ZoningShiftX(1), .y_shift = -ZoningShiftY(1)};
  for (Bitmap* mask : {&g_state.cover, &g_state.content}) {
    if (*mask) RectListDraw(boxes, *mask, place);
  }
}

void ZonesMergeBlankGaps(bool check_touch) {
  if (!g_state.cover) return;
  const PageRecord& page = CurrentPage();
  for (const ZoneClass zone_class : {ZoneClass::kText, ZoneClass::kPicture, ZoneClass::kBlank}) {
    // Blank zones are no obstacle for a picture.
    Bitmap mask = BitmapClone(zone_class == ZoneClass::kPicture ? g_state.content : g_state.cover);
    // Boxes are in page pixels and the mask in cells of the label map, hence the shifts. What
    // zones gain below is drawn into g_state and so reaches the clone made for the next class.
    const ReducedMask others = {mask, ZoningShiftX(1), ZoningShiftY(1)};
    for (const int zone : ZoneWalk(zone_class)) {
      if (ZoneRectList(zone).empty()) continue;
      if (ZoneIsHostPicture(zone)) continue;
      RectList boxes = ZoneRectListCopy(zone);
      RectListClipToRect(boxes, page.Box());
      RectListMergeBlankGaps(boxes, page.x_resolution / 2, page.y_resolution / 2, others);
      RectListClipToRect(boxes, page.Box());
      // Leaves before anything is drawn or stored, so neither the zone nor the masks change.
      if (check_touch && TouchesAnother(boxes, zone)) continue;

      const DrawPlace place = {.x_shift = -others.x_shift, .y_shift = -others.y_shift};
      RectListDraw(boxes, g_state.cover, place);
      // Blank zones stay out of the content mask, or they would stand in the way of pictures,
      // whose turn comes after text.
      if (zone_class != ZoneClass::kBlank) RectListDraw(boxes, g_state.content, place);
      ZoneUpdate(zone, {}, std::move(boxes));
    }
  }
}

void PictureZonesAbsorbBlankZones() {
  const PageRecord& page = CurrentPage();
  for (const int picture : ZoneWalk(ZoneClass::kPicture)) {
    if (ZoneIsOfHost(picture)) continue;
    // Measured once, before any gap is taken in: a gap that is near only to another absorbed gap
    // stays out.
    RectList reach =
        RectListGrow(ZoneRectList(picture), page.x_resolution / 2, page.y_resolution / 2);
    for (const int blank : ZoneWalk(ZoneClass::kBlank)) {
      if (ZoneGetType(blank) != ZoneType::kPictureGap || !ListTouchesZone(reach, blank)) continue;
      // The picture comes first, so its number survives.
      MergeInto(std::array{picture, blank}, {}, OtherZones::kIgnored);
    }
  }
}

int ZonesMerge(std::span<const int> zones, const MergeOptions& options) {
  if (!ZonesHaveBoxes()) return static_cast<int>(MergeRefusal::kPolygons);
  EngineVector<int> known;
  for (const int zone : zones) {
    // Unknown numbers and repeats drop out here. The first one left is the zone that survives,
    // even if the caller named another before it.
    if (zone > 0 && ZoneCheck(zone) > 0 && std::ranges::find(known, zone) == known.end()) {
      known.push_back(zone);
    }
  }
  if (known.size() < 2) return 0;

  if (!std::ranges::all_of(known, IsMergeable))
    return static_cast<int>(MergeRefusal::kNotMergeable);
  const auto agree_in = [&known](ZoneProperty property) {
    return std::ranges::all_of(known, [&](int zone) {
      return ZoneGetInt(zone, property) == ZoneGetInt(known[0], property);
    });
  };
  // Checked before the class, so zones that differ in both report kOtherInversion.
  if (!agree_in(ZoneProperty::kInversion)) return static_cast<int>(MergeRefusal::kOtherInversion);
  if (!agree_in(ZoneProperty::kClass)) return static_cast<int>(MergeRefusal::kOtherClass);

  // Read before merging, while all the zones still exist. Zones of different types become plain,
  // and rules that MergeInto takes in have no say.
  const ZoneType type = agree_in(ZoneProperty::kType) ? ZoneGetType(known[0]) : ZoneType::kPlain;
  MergeOptions allowed = options;
  allowed.takes_rules &= ZoneGetClass(known[0]) == ZoneClass::kText;
  const int merged = MergeInto(known, allowed, OtherZones::kCutOut);
  // Refusals are negative and must not be used as zone numbers.
  if (merged > 0) ZoneSetInt(merged, ZoneProperty::kType, type);
  return merged;
}

int ZonesMergePair(int zone, int other) {
  return ZonesMerge(std::array{zone, other}, {.takes_rules = true, .must_be_connected = true});
}

}  // namespace dorvane
