/*
 * Works out which pixels a zone has from its outline, from the zones drawn over it and from the
 * OutlineShape that the zone table keeps. ZoneGetRunShape serves reading and ZonePaint drawing;
 * both prefer an OutlineShape, but ZonePaint takes it only while ZoningLabelsValidGet allows.
 * Other zones count only where ZoneGetRunShape builds a shape: ZoneArea and painted outlines
 * ignore them.
 */
#include "engine/zones/zone_shape.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/bitmap/zone_shape_rows.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// What other zones take from its boxes: those that come later in drawing order, and cut-outs.
RectList BoxesOver(int zone) {
  RectList boxes;
  const Rect box = ZoneGetBox(zone);
  const int32_t order = ZoneGetInt(zone, ZoneProperty::kDrawingOrder);
  for (const int other : ZoneWalk(kZonesInDrawingOrder)) {
    if (other == zone || !RectsOverlap(box, ZoneGetBox(other))) continue;
    const ZoneType type = ZoneGetType(other);
    if (type == ZoneType::kTableCell) continue;
    // Zones of equal order take nothing from each other. A cut-out takes its part whatever its
    // order and kFromPicture say.
    const bool is_later = ZoneGetInt(other, ZoneProperty::kDrawingOrder) > order &&
                          ZoneGetInt(other, ZoneProperty::kFromPicture) == 0;
    if (!is_later && type != ZoneType::kCutOut) continue;
    // A polygon has no boxes, so it takes nothing here.
    std::ranges::copy_if(ZoneRectList(other), std::back_inserter(boxes),
                         [&box](const Rect& part) { return RectsOverlap(part, box); });
  }
  return boxes;
}

}  // namespace

bool ZoneOutlinesUnion(int a, int b, int target) {
  const OutlineShape* const first = ZoneGetOutlineShape(a);
  const OutlineShape* const second = ZoneGetOutlineShape(b);
  if (first == nullptr || second == nullptr) return false;
  const PartitionScope memory(Partition::kPermanent);
  // A full copy, so the target may be one of the two zones.
  OutlineShape both = *first;
  RunShapeUnion(both.shape, second->shape);
  ZoneSetOutlineShape(target, std::move(both));
  return true;
}

std::span<const Rect> ZoneRectList(int zone) {
  const ZoneOutline* outline = ZoneGetOutline(zone);
  return outline != nullptr ? std::span<const Rect>(outline->boxes) : std::span<const Rect>();
}

RectList ZoneRectListCopy(int zone) {
  const std::span<const Rect> boxes = ZoneRectList(zone);
  return RectList(boxes.begin(), boxes.end());
}

RectList BoxesOfPolygon(std::span<const Point> corners) {
  constexpr int32_t kMargin = 1;  // scan conversion has its own ways at an image's edges
  constexpr int32_t kSide = kMaxPageSide + 2 * kMargin;
  RectList spans;
  // The image starts one pixel before the page, so page column 0 is scanned as column 1; the shift
  // of -kMargin below takes it back to 0.
  PolygonScanConvert(corners, {.x0 = -kMargin, .y0 = -kMargin}, kSide, kSide,
                     [&spans](ShapeRun columns, int32_t row) {
                       spans.push_back({columns.first, row, columns.last, row});
                     });
  return RunShapeToRectList(RectListToRunShape(spans), 0, 0, -kMargin, -kMargin);
}

bool ZonesHaveBoxes() {
  return StatusGet(StatusWord::kZoneShapeForm) == static_cast<int32_t>(ZoneShapeForm::kBoxes);
}

// `built` has to outlive the answer, which may point to it.
ZoneShape ZoneGetRunShape(int zone, RunShape& built) {
  if (ZoneGetType(zone) == ZoneType::kTableCell) return {.zone = zone};
  if (const OutlineShape* outline = ZoneGetOutlineShape(zone)) {
    return {zone, &outline->shape, outline->row_shift};
  }
  if (ZoneRectList(zone).empty()) return {.zone = zone};
  RectList boxes = ZoneRectListCopy(zone);
  RectListClipToRect(boxes, CurrentPage().Box());
  built = RectListToRunShape(boxes, BoxesOver(zone));
  return {zone, &built, 0};
}

int64_t ZoneArea(int zone) {
  const ZoneOutline* outline = ZoneGetOutline(zone);
  if (outline == nullptr) return 0;
  if (!outline->boxes.empty()) return RectListArea(outline->boxes);
  // The sign of a polygon's area depends on which way round its corners run.
  return std::abs(PolygonArea({outline->box, outline->polygon}));
}

void ZonePaint(int zone, Bitmap& bitmap, const PolygonPlace& place) {
  const ZoneOutline* outline = ZoneGetOutline(zone);
  if (outline == nullptr) return;
  DrawPlace draw_place = {
      .x0 = place.x0, .y0 = place.y0, .x_shift = -place.x_shift, .y_shift = -place.y_shift};
  const OutlineShape* shape = ZoningLabelsValidGet() ? ZoneGetOutlineShape(zone) : nullptr;
  if (shape != nullptr) {
    // The shape's rows are already reduced: with a row_shift of 3 and a place reduced by 3, the
    // shift down is -3 + 3 = 0, while columns still shrink by 3.
    draw_place.y_shift += shape->row_shift;
    RunShapeDraw(shape->shape, bitmap, draw_place);
  } else if (!outline->boxes.empty()) {
    RectListDraw(outline->boxes, bitmap, draw_place);
  } else {
    PolygonFill({outline->box, outline->polygon}, bitmap, place);
  }
}

}  // namespace dorvane
