/*
 * Lets zones be worked on as boxes where they are to end up as polygons. BoxFormScope switches the
 * status word to boxes and turns existing polygons into box lists; its destructor switches the
 * word back, but only Finish makes outlines, so it has to be called while the scope lives. Finish
 * numbers the zones, takes their pixels, sets the polygons and numbers them again, in this order.
 * Where zones have boxes anyway, the scope does nothing.
 */
#include "engine/prep/zone_forms.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <utility>

#include "engine/bitmap/label_map.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/prep/mask_zones.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

void SetForm(ZoneShapeForm form) {
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(form));
}

EngineVector<int32_t> Sides(std::span<const Rect> boxes, int32_t Rect::*first,
                            int32_t Rect::*last) {
  EngineVector<int32_t> sides;
  for (const Rect& box : boxes) {
    sides.push_back(box.*first);
    // The side behind the last pixel is shared by boxes that touch: 10 to 19 and 20 to 29 give 10,
    // 20, 30, with no empty cell between them.
    sides.push_back(box.*last + 1);
  }
  std::ranges::sort(sides);
  const auto repeated = std::ranges::unique(sides);
  sides.erase(repeated.begin(), repeated.end());
  return sides;
}

int32_t PlaceOf(int32_t side, const EngineVector<int32_t>& sides) {
  return static_cast<int32_t>(std::ranges::lower_bound(sides, side) - sides.begin());
}

// The line around boxes; where they fall apart, around all of their bounds.
EngineVector<Point> OutlineAround(std::span<const Rect> boxes) {
  // A cell stands for what lies between two neighbouring sides.
  const EngineVector<int32_t> columns = Sides(boxes, &Rect::left, &Rect::right);
  const EngineVector<int32_t> rows = Sides(boxes, &Rect::top, &Rect::bottom);
  constexpr uint16_t kInside = 1, kOutlined = 2;
  constexpr int kFirstAndLast = 1;  // pixels of a cell
  const auto width = static_cast<int32_t>(columns.size()) - 1;
  const auto height = static_cast<int32_t>(rows.size()) - 1;
  LabelEquivTable cells = LabelEquivCreate(width, height, kFirstAndLast, kFirstAndLast);
  LabelEquivReset(cells, 0);
  for (const Rect& box : boxes) {
    for (int32_t y = PlaceOf(box.top, rows); y < PlaceOf(box.bottom + 1, rows); ++y) {
      std::fill(cells.map.Row(y) + PlaceOf(box.left, columns),
                cells.map.Row(y) + PlaceOf(box.right + 1, columns), kInside);
    }
  }
  const uint16_t* const first_row = cells.map.Row(0);
  // There is one, as the box with the uppermost side fills cells of row 0. That needs at least one
  // box, which Finish sees to.
  const auto first = std::find(first_row, first_row + width, kInside) - first_row;
  OrthoPolygon outline = {{}, LabelMapTraceOutline(cells, static_cast<int32_t>(first), 0)};
  PolygonUpdateBounds(outline);
  PolygonPaintLabel(outline, cells, kOutlined, ZoneClass::kText);
  // A cell that is still kInside wasn't reached by the outline, so the boxes fall apart. The
  // bounds are one box and fill a single cell, which ends the recursion.
  for (int32_t y = 0; y < height; ++y) {
    const uint16_t* const row = cells.map.Row(y);
    if (std::find(row, row + width, kInside) != row + width) {
      return OutlineAround(std::array{RectListBounds(boxes)});
    }
  }
  // Each cell has two pixels in the map, its first and last. With sides 10, 20, 30, the places 0,
  // 1, 2, 3 become 10, 19, 20, 29.
  const auto pixel = [](int32_t at, const EngineVector<int32_t>& sides) {
    const auto cell = static_cast<size_t>(at / 2);
    return at % 2 == 0 ? sides[cell] : sides[cell + 1] - 1;
  };
  for (Point& point : outline.points) point = {pixel(point.x, columns), pixel(point.y, rows)};
  return std::move(outline.points);
}

// Zones that were found have no pixels in the host's pictures, but their polygons may reach over
// these. So they are drawn before them.
int32_t FirstPlaceOf(std::span<const int> found) {
  // Three zones get places 1 to 3 without host pictures, and -1 to 1 if the first of these is at
  // 2. 64 bits keep the subtraction from overflowing.
  int64_t end = std::ssize(found) + 1;
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    if (!ZoneIsHostPicture(zone)) continue;
    end = std::min<int64_t>(end, ZoneGetInt(zone, ZoneProperty::kDrawingOrder));
  }
  return static_cast<int32_t>(std::max<int64_t>(end - std::ssize(found), INT32_MIN));
}

void DrawInTurn(std::span<const int> zones, int32_t place) {
  for (const int zone : zones) ZoneSetInt(zone, ZoneProperty::kDrawingOrder, place++);
}

// The zone's pixels become its shape.
void KeepPixels(int zone) {
  RunShape own;
  ZoneGetRunShape(zone, own);
  if (!own.IsEmpty()) ZoneSetOutlineShape(zone, {std::move(own)});
}

}  // namespace

BoxFormScope::BoxFormScope() : wants_polygons_(!ZonesHaveBoxes()) {
  if (!wants_polygons_) return;
  SetForm(ZoneShapeForm::kBoxes);
  const PartitionScope memory(Partition::kPermanent);
  for (const int zone : ZoneWalk(kEveryZone)) {
    const ZoneOutline& outline = *ZoneGetOutline(zone);
    if (ZoneIsHostPicture(zone)) {
      // Kept before the shape is cleared, as Finish gives the outline back.
      host_pictures_.push_back({zone, outline});
      ZoneClearOutlineShape(zone);
    }
    if (outline.polygon.empty()) continue;
    if (RectList boxes = BoxesOfPolygon(outline.polygon); !boxes.empty()) {
      ZoneUpdate(zone, {}, std::move(boxes));
    }
  }
}

BoxFormScope::~BoxFormScope() {
  if (wants_polygons_) SetForm(ZoneShapeForm::kPolygon);
}

void BoxFormScope::Finish() {
  if (!wants_polygons_) return;
  const PartitionScope memory(Partition::kPermanent);
  std::erase_if(host_pictures_,  // those that the host takes for solid regions are gone
                [](const HostPicture& picture) { return !ZoneIsHostPicture(picture.zone); });
  EngineVector<int> found;
  // Walked in drawing order, so that the new numbers keep the zones' present turn.
  for (const int zone : ZoneWalk(kZonesInDrawingOrder)) {
    if (!ZoneRectList(zone).empty() && ZoneGetClass(zone) != ZoneClass::kParked &&
        !ZoneIsHostPicture(zone)) {
      found.push_back(zone);
    }
  }
  const int32_t first = FirstPlaceOf(found);
  DrawInTurn(found, first);
  // All pixels are taken while the found zones still have boxes, since a polygon may cover more
  // than these.
  for (const int zone : found) KeepPixels(zone);
  for (const auto& [zone, outline] : host_pictures_) KeepPixels(zone);
  for (const int zone : found) ZoneUpdate(zone, {}, OutlineAround(ZoneRectList(zone)));
  for (auto& [zone, outline] : host_pictures_) ZoneUpdate(zone, {}, std::move(outline));
  // A zone may lie in a gap of another one, which its polygon leaves out.
  std::ranges::stable_sort(found, std::greater(), ZoneArea);
  DrawInTurn(found, first);
  ZoningLabelsMarkValid();
}

}  // namespace dorvane
