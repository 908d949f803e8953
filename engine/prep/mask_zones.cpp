#include "engine/prep/mask_zones.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "engine/bitmap/image_region.h"
#include "engine/runtime/partitions.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// A cell of the mask that no region has claimed yet, and those of the region in work. Finished
// regions carry the plain number of their zone.
constexpr uint16_t kMarked = 0x2000;
constexpr uint16_t kInWork = 0x8000;

void MarkMask(const Bitmap& mask, TraceArea area, ZoneClass zone_class, LabelEquivTable& table) {
  const ImageRegion region(mask);
  for (int32_t y = 0; y < table.height; ++y) {
    uint16_t* const row = table.map.Row(y);
    region.VisitRuns(y, InkColour::kBlack, [&](IpRun run) {
      const Rect box = {run.first, y, run.last, y};
      BoxUnion(table.labelled, box);
      if (zone_class == ZoneClass::kText) BoxUnion(table.text, box);
      for (int32_t x = run.first; x <= run.last; ++x) {
        if (area == TraceArea::kEverywhere || row[x] != 0) row[x] = kMarked;
      }
    });
  }
}

// Most rows have none, which is told for many cells at once.
bool HasMarked(const uint16_t* row, int32_t width) {
  uint16_t found = 0;
  for (int32_t x = 0; x < width; ++x) found |= row[x] == kMarked;
  return found != 0;
}

struct CellRun {
  int32_t y, first, last;
};

// Gives connected cells another label.
void Relabel(LabelMap& map, int32_t x, int32_t y, uint16_t label) {
  const uint16_t old = map.Row(y)[x];
  assert(old != label);
  const auto take = [&](int32_t at_x, int32_t at_y) {
    uint16_t* const row = map.Row(at_y);
    CellRun run = {at_y, at_x, at_x};
    while (row[run.first - 1] == old) --run.first;
    while (row[run.last + 1] == old) ++run.last;
    std::fill(row + run.first, row + run.last + 1, label);
    return run;
  };
  EngineVector<CellRun> open = {take(x, y)};
  while (!open.empty()) {
    const CellRun run = open.back();
    open.pop_back();
    for (const int32_t next : {run.y - 1, run.y + 1}) {
      const uint16_t* const row = map.Row(next);
      for (int32_t at = run.first; at <= run.last; ++at) {
        if (row[at] != old) continue;
        open.push_back(take(at, next));
        at = open.back().last;
      }
    }
  }
}

// Polygons have to stay on the page, whose last cells may reach beyond it.
ZoneOutline OutlineOnPage(EngineVector<Point> points) {
  const PageRecord& page = CurrentPage();
  OrthoPolygon polygon = {.bounds = {}, .points = std::move(points)};
  for (Point& point : polygon.points) {
    point.x = std::min(point.x, page.width - 1);
    point.y = std::min(point.y, page.height - 1);
  }
  PolygonRemoveRedundant(polygon);
  return std::move(polygon.points);
}

}  // namespace

EngineVector<Point> LabelMapTraceOutline(const LabelEquivTable& table, int32_t x, int32_t y) {
  enum Direction { kRight, kDown, kLeft, kUp };
  const uint16_t label = table.map.Row(y)[x];
  const auto is_inside = [&](int32_t at_x, int32_t at_y) {
    return table.map.Row(at_y)[at_x] == label;
  };
  // Goes along the sides of the cells, which lie to the right. A side is where the first pixel of
  // the cell behind it is, or, going down or left, the last one.
  const auto corner = [&](int32_t at_x, int32_t at_y, Direction from, Direction to) {
    const bool is_last_column = from == kDown || to == kDown;
    const bool is_last_row = from == kLeft || to == kLeft;
    return Point{(at_x << table.x_shift) - is_last_column, (at_y << table.y_shift) - is_last_row};
  };
  static constexpr Point kSteps[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
  // The cells ahead on either side, seen from the corner that has been reached.
  static constexpr Point kRightAhead[] = {{0, 0}, {-1, 0}, {-1, -1}, {0, -1}};
  static constexpr Point kLeftAhead[] = {{0, -1}, {0, 0}, {-1, 0}, {-1, -1}};

  EngineVector<Point> outline;
  Point at = {x, y};
  Direction direction = kRight;
  outline.push_back(corner(x, y, kUp, kRight));
  for (;;) {
    at = {at.x + kSteps[direction].x, at.y + kSteps[direction].y};
    if (at == Point{x, y}) return outline;
    const Point right = kRightAhead[direction], left = kLeftAhead[direction];
    int turn = 0;
    if (!is_inside(at.x + right.x, at.y + right.y)) {
      turn = 1;
    } else if (is_inside(at.x + left.x, at.y + left.y)) {
      turn = 3;
    }
    if (turn == 0) continue;
    const auto next = static_cast<Direction>((direction + turn) % 4);
    outline.push_back(corner(at.x, at.y, direction, next));
    direction = next;
  }
}

bool ZoneClassMasks(const Bitmap& mask, TraceArea area, const MaskZoneKind& kind,
                    LabelEquivTable& table) {
  assert(mask.width() == table.width && mask.height() == table.height);
  const PartitionScope memory(Partition::kPermanent);
  MarkMask(mask, area, kind.zone_class, table);
  table.map.FillBorder(0);
  for (int32_t y = 0; y < table.height; ++y) {
    const uint16_t* const row = table.map.Row(y);
    if (!HasMarked(row, table.width)) continue;
    for (int32_t x = 0; x < table.width; ++x) {
      if (row[x] != kMarked) continue;
      Relabel(table.map, x, y, kInWork);
      const int zone = ZoneUpdate(kNewZone,
                                  {{ZoneProperty::kClass, kind.zone_class},
                                   {ZoneProperty::kType, kind.type},
                                   {ZoneProperty::kInversion, kind.inversion}},
                                  OutlineOnPage(LabelMapTraceOutline(table, x, y)));
      if (zone < 1) return false;
      if (zone > kLastHostZone) {
        ZoneRemove(zone);
        return false;
      }
      Relabel(table.map, x, y, static_cast<uint16_t>(zone));
      ++table.zone_count;
      table.highest_label = std::max(table.highest_label, zone);
    }
  }
  return true;
}

}  // namespace dorvane
