/*
 * Keeps zones that consist of boxes apart from one another and in one piece. The functions first
 * gather the zone numbers into a list of their own, then work on copies of the box lists and write
 * back the result, so zones can be removed or added on the way. A zone gives up a margin of one
 * pixel around its neighbour, too, so that the two don't touch afterwards. The last function goes
 * the other way and turns solid pictures back into a mask.
 */
#include <algorithm>
#include <functional>
#include <ranges>
#include <utility>

#include "engine/bitmap/rect_list_analysis.h"
#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/box_zones.h"
#include "engine/runtime/error.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

using ZoneNumbers = EngineVector<int>;

// The order of the classes matters to ZonesResolveOverlaps, where a zone further back wins.
ZoneNumbers ZonesOfClasses(ZoneClass first, ZoneClass second) {
  ZoneNumbers zones;
  for (const int zone : ZoneWalk(first)) zones.push_back(zone);
  for (const int zone : ZoneWalk(second)) zones.push_back(zone);
  return zones;
}

// Takes the other zone out of the boxes, together with a pixel around it. True when they touched.
bool CutOut(RectList& boxes, int other) {
  // The grown bounding box is a quick test that spares most pairs the subtraction. Passing it
  // doesn't mean that the boxes themselves meet.
  const Rect near = RectGrown(ZoneGetBox(other), 1, 1);
  if (!RectListOverlapsRect(boxes, near)) return false;
  return RectListSubtractList(boxes, RectListGrow(ZoneRectList(other), 1, 1));
}

}  // namespace

bool ZonesResolveOverlaps() {
  ZoneNumbers zones = ZonesOfClasses(ZoneClass::kPicture, ZoneClass::kText);
  std::erase_if(zones, [](int zone) {
    return ZoneRectList(zone).empty() || ZoneGetType(zone) == ZoneType::kTableCell;
  });
  // Host pictures go to the end, where they win over all others, and the loop stops before them,
  // so they are never cut. With pictures 3 and 4, of which 3 is the host's, and text 7, the order
  // is 4, 7, 3: 4 yields to both, 7 only to 3.
  const auto host_pictures = std::ranges::stable_partition(zones, std::not_fn(ZoneIsHostPicture));
  bool found = false;
  for (auto zone = zones.begin(); zone != host_pictures.begin(); ++zone) {
    RectList boxes = ZoneRectListCopy(*zone);
    bool has_changed = false;
    for (auto winner = zone + 1; winner != zones.end(); ++winner) {
      has_changed |= CutOut(boxes, *winner);
    }
    if (!has_changed) continue;
    found = true;
    if (boxes.empty()) {
      ZoneRemove(*zone);
    } else {
      ZoneUpdate(*zone, {}, std::move(boxes));
    }
  }
  return found;
}

bool ZonesSplitDisconnected() {
  bool found = false;
  for (const int zone : ZonesOfClasses(ZoneClass::kText, ZoneClass::kPicture)) {
    RectList boxes = ZoneRectListCopy(zone);
    EngineVector<RectList> parts;
    if (ZoneIsHostPicture(zone) || !RectListSplitConnected(boxes, &parts)) continue;
    found = true;
    // The first part keeps the zone's number, by which its host knows it.
    ZoneUpdate(zone, {}, std::move(parts[0]));
    // The other parts become new zones with the same class, type and inversion; nothing else is
    // handed on. The list of numbers was made before, so they aren't visited again.
    for (size_t i = 1; i < parts.size(); ++i) {
      ZoneUpdate(kNewZone,
                 {{ZoneProperty::kClass, ZoneGetClass(zone)},
                  {ZoneProperty::kType, ZoneGetType(zone)},
                  {ZoneProperty::kInversion, ZoneGetInt(zone, ZoneProperty::kInversion)}},
                 std::move(parts[i]));
    }
  }
  return found;
}

void ZoneBoxListsNormalize() {
  for (const int zone : ZonesOfClasses(ZoneClass::kText, ZoneClass::kPicture)) {
    const std::span<const Rect> boxes = ZoneRectList(zone);
    // Going through runs counts area that several boxes share only once. A single box has nothing
    // to merge.
    if (boxes.size() >= 2) ZoneUpdate(zone, {}, RunShapeToRectList(RectListToRunShape(boxes)));
  }
}

int ZoneReshapeAvoidingOthers(int zone, const Rect& box) {
  if (ZoneCheck(zone) <= 0) return Result(EngineError::kNoSuchZone);
  if (!ZonesHaveBoxes() || ZoneIsOfHost(zone)) {
    return Result(EngineError::kNotAllowed);
  }
  Rect around = ZoneGetBox(zone);
  // The area spans the old box and the new one, so the zone isn't made smaller by the request
  // itself, only by its neighbours. Here it yields to every other text and picture zone, whatever
  // their order.
  BoxUnion(around, box);
  RectList area = {around};
  for (const int other : ZonesOfClasses(ZoneClass::kPicture, ZoneClass::kText)) {
    if (other != zone) CutOut(area, other);
  }
  EngineVector<RectList> parts;
  if (RectListSplitConnected(area, &parts)) {
    // Only the largest part is kept. Because the parts are searched from the back, the last of
    // equals wins: of areas 50, 80 and 80 it is the third.
    area = *std::ranges::max_element(parts | std::views::reverse, {},
                                     [](const RectList& part) { return RectListArea(part); });
  }
  // Has to come before the update, which moves the boxes away.
  BoxZoneMasksAdd(area);
  ZoneUpdate(zone, {}, std::move(area));
  return 0;
}

bool PictureZonesType14ToMask(Bitmap& mask) {
  const DrawPlace place = {.x_shift = -ZoningShiftX(1), .y_shift = -ZoningShiftY(1)};
  bool found = false;
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    if (ZoneGetType(zone) != ZoneType::kSolidPicture) continue;
    RectList boxes = ZoneRectListCopy(zone);
    found |= !boxes.empty();
    // Only cells that lie wholly in it. In the others its caption may begin, and would be taken for
    // a part of the picture.
    for (Rect& box : boxes) {
      // Shrinks the box by a cell less one pixel on each side. With cells of 2 pixels, 3 to 10
      // becomes 4 to 9, which leaves cells 2 to 4 and drops the half-covered 1 and 5. A box from 4
      // to 9 becomes 5 to 8 and still keeps all its cells.
      box = RectGrown(box, 1 - (1 << ZoningShiftX(1)), 1 - (1 << ZoningShiftY(1)));
    }
    // Boxes too small to hold a whole cell may have turned inside out by now.
    std::erase_if(boxes, [](const Rect& box) { return box.IsEmpty(); });
    RectListDraw(boxes, mask, place);
    ZoneRemove(zone);
  }
  return found;
}

}  // namespace dorvane
