/*
 * Settles which pixels each zone owns by painting the zones in drawing order into a reduced map of
 * labels. Rule crossings are then cleared from the map, and the runs of equal labels that are left
 * become the zones' outline shapes. The map's table lives in g_state and has to be set up with
 * ZoningLabelTableReset before ZoningLabelsFromZones can paint. Once the shapes are marked valid,
 * further calls return at once until a zone changes.
 */
#include "engine/zones/zoning_labels.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/run_shape.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/working_resolution.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

struct State {
  LabelEquivTable table;
  bool has_table = false;
};
State g_state;

OrthoPolygon PolygonOfBox(const Rect& box) {
  const auto [left, top, right, bottom] = box;
  return {box, {{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}

void PaintZones(LabelEquivTable& table) {
  for (const int zone : ZoneWalk(kZonesInDrawingOrder)) {
    const ZoneClass zone_class = ZoneGetClass(zone);
    const bool is_cell =
        zone_class == ZoneClass::kText && ZoneGetType(zone) == ZoneType::kTableCell;
    // Table cells and parked zones get no label and don't count in zone_count.
    if (is_cell || zone_class == ZoneClass::kParked) continue;
    const ZoneOutline& outline = *ZoneGetOutline(zone);
    // ShapesOfLabels passes over label 0, so cells that carry it go to no zone.
    const int label = zone_class == ZoneClass::kBlank ? 0 : zone;
    const auto paint = [&](const OrthoPolygon& area) {
      PolygonPaintLabel(area, table, static_cast<uint16_t>(label), zone_class);
    };
    if (!outline.polygon.empty()) paint({outline.box, outline.polygon});
    for (const Rect& box : outline.boxes) paint(PolygonOfBox(box));
    ++table.zone_count;
    table.highest_label = std::max(table.highest_label, label);
  }
}

EngineVector<RunShape> ShapesOfLabels(const LabelEquivTable& table) {
  // Labels serve as indexes and slot 0 stays empty: a highest label of 7 needs eight shapes.
  EngineVector<RunShape> shapes(static_cast<size_t>(table.highest_label) + 1);
  for (int32_t y = 0; y < table.height; ++y) {
    const uint16_t* const row = table.map.Row(y);
    for (int32_t first = 0, end = 0; first < table.width; first = end) {
      while (end < table.width && row[end] == row[first]) ++end;
      if (row[first] == 0) continue;
      // Only columns go back to page size: with a shift of 2, cells 3 and 4 become columns 12 to
      // 19. Rows stay reduced, which is why the shapes are stored with the table's y_shift.
      RunShapeAppend(shapes[row[first]], y, {first << table.x_shift, (end << table.x_shift) - 1});
    }
  }
  return shapes;
}

// Turns the shapes that zones with polygons have got into their boxes.
void OutlinesToBoxLists() {
  for (const ZoneClass zone_class : {ZoneClass::kText, ZoneClass::kPicture}) {
    for (const int zone : ZoneWalk(zone_class)) {
      const auto form = static_cast<ZoneShapeForm>(ZoneGetInt(zone, ZoneProperty::kShapeForm));
      if (form == ZoneShapeForm::kBoxes) continue;
      RectList boxes;
      if (const OutlineShape* const outline = ZoneGetOutlineShape(zone)) {
        boxes = RunShapeToRectList(outline->shape, 0, outline->row_shift);
        // Cells of the reduced map can reach past the edge of the page.
        RectListClipToRect(boxes, CurrentPage().Box());
      }
      // A zone that has no pixels left is deleted. The walk bears this, as it goes by the list
      // made at its start.
      if (boxes.empty()) {
        ZoneRemove(zone);
      } else {
        ZoneUpdate(zone, {}, std::move(boxes));
      }
    }
  }
  // The boxes now say what the shapes said, so the shapes can go.
  ZoneOutlinesClear();
}

}  // namespace

LabelEquivTable* ZoningLabelTable() {
  return g_state.has_table ? &g_state.table : nullptr;
}

int ZoningLabelTableReset() {
  return CallResult([] {
    // Drops the old table first, and the parked zones along with it.
    ZoningLabelTableFree();
    const PageRecord& page = CurrentPage();
    const ReductionShifts shifts = ZoningReductionShifts(page.x_resolution, page.y_resolution);
    constexpr int32_t kWord = 32;
    // Rounds up to whole words of 32 rows: 1000 becomes 1024.
    const int32_t height = (page.height + kWord - 1) / kWord * kWord;
    const PartitionScope memory(Partition::kPermanent);
    g_state.table =
        LabelEquivCreate(page.stride * 8 >> shifts.x, height >> shifts.y, shifts.x, shifts.y);
    g_state.has_table = true;
    return 0;
  });
}

void ZoningLabelTableFree() {
  g_state.table = {};
  g_state.has_table = false;
  ZoneDeleteClass(ZoneClass::kParked);
}

// Level 1 is the map itself. Each level above it halves the cell, so the shift falls by one, and
// ZoningMapWidthAt doubles: a width of 100 is 200 at level 2 and 50 at level 0.
int ZoningShiftX(int level) {
  return g_state.table.x_shift - level + 1;
}
int ZoningShiftY(int level) {
  return g_state.table.y_shift - level + 1;
}

int32_t ZoningMapWidthAt(int level) {
  const int32_t width = g_state.table.width;
  return level > 1 ? width << (level - 1) : width >> (1 - level);
}
int32_t ZoningMapHeightAt(int level) {
  const int32_t height = g_state.table.height;
  return level > 1 ? height << (level - 1) : height >> (1 - level);
}

void LabelMapClearRuleCrossings(LabelEquivTable& table) {
  const OutlineShape* const crossings = ZoneGetOutlineShape(kRuleCrossingsZone);
  if (crossings == nullptr) return;
  for (int32_t y = 0; y < table.height; ++y) {
    // Row y of the shape is taken as row y of the map, so both need the same row shift; only
    // columns are converted.
    for (const ShapeRun& run : crossings->shape.Row(y)) {
      const int32_t first = std::max(run.first >> table.x_shift, 0);
      const int32_t last = std::min(run.last >> table.x_shift, table.width - 1);
      // The max keeps the range from running backwards when a run lies wholly to the right of the
      // map.
      std::fill(table.map.Row(y) + first, table.map.Row(y) + std::max(first, last + 1),
                uint16_t{0});
    }
  }
}

void ZoneShapesFromLabels(LabelEquivTable& table) {
  const PartitionScope memory(Partition::kPermanent);
  // Zones without a label in the map must not keep a shape from an earlier pass.
  ZoneOutlinesClear();
  EngineVector<RunShape> shapes = ShapesOfLabels(table);
  for (size_t label = 1; label < shapes.size(); ++label) {
    if (shapes[label].IsEmpty()) continue;
    ZoneSetOutlineShape(static_cast<int>(label), {std::move(shapes[label]), table.y_shift});
  }
  // The shapes hold all that is needed from here on, so the map's memory is given back; has_table
  // stays set.
  table.map = LabelMap();
  if (ZonesHaveBoxes()) OutlinesToBoxLists();
}

int ZoningLabelsFromZones() {
  if (ZoningLabelsValidGet()) return 0;
  if (ZonesHaveBoxes()) {
    ZoneOutlinesClear();
    return 0;
  }
  if (!g_state.has_table) return Result(EngineError::kPreprocessingFailed);
  return CallResult([] {
    LabelEquivReset(g_state.table, 0);
    PaintZones(g_state.table);
    LabelMapClearRuleCrossings(g_state.table);
    ZoneShapesFromLabels(g_state.table);
    // Has to come last, since changes to zones end the validity.
    ZoningLabelsMarkValid();
    return 0;
  });
}

// Without a loaded image this does nothing and reports success. The recheck state lasts only for
// this call.
int ZonesRefreshAfterLoad() {
  if (!StateHasAny(EngineState::kImageLoaded)) return 0;
  const StateScope recheck(EngineState::kZoneRecheck);
  return ZoningLabelsFromZones();
}

}  // namespace dorvane
