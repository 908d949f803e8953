/*
 * Fills and relabels the zone map and paints polygons into it at the map's reduced scale.
 * LabelEquivCreate only notes the sizes, and LabelEquivReset allocates the cells if there are
 * none, so a reset must come before PolygonPaintLabel. Painting also widens the boxes around the
 * labelled and text zones, while the zone count and highest label are only cleared here.
 */
#include "engine/bitmap/label_map.h"

#include <algorithm>
#include <cassert>

#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"

namespace dorvane {

void LabelMap::Fill(uint16_t label) {
  std::fill(cells_.begin(), cells_.end(), label);
}

void LabelMap::Replace(uint16_t from, uint16_t to) {
  for (uint16_t& cell : cells_) cell = cell == from ? to : cell;
}

void LabelMap::FillBorder(uint16_t label) {
  // An empty map has no rows to fill, yet its stride is still 2.
  if (cells_.empty()) return;
  std::fill_n(cells_.begin(), stride(), label);
  std::fill_n(cells_.end() - stride(), stride(), label);
  for (int32_t y = 0; y < height_; ++y) Row(y)[-1] = Row(y)[width_] = label;
}

// Most pages have zones of boxes from their host, and never need the map itself.
LabelEquivTable LabelEquivCreate(int32_t width, int32_t height, int x_shift, int y_shift) {
  return {.map = {}, .width = width, .height = height, .x_shift = x_shift, .y_shift = y_shift};
}

void LabelEquivReset(LabelEquivTable& table, uint16_t label) {
  // A map that exists is used again without a look at its size.
  if (!table.map) table.map = LabelMap(table.width, table.height);
  table.map.Fill(label);
  table.labelled = table.text = Rect();
  table.zone_count = table.highest_label = 0;
}

void PolygonPaintLabel(const OrthoPolygon& polygon, LabelEquivTable& table, uint16_t label,
                       ZoneClass zone_class) {
  const Rect& bounds = polygon.bounds;
  // Right and bottom are inclusive, so shifting them gives the last cell touched: with a shift of
  // 2, column 23 lies in cell 5. Parts beyond the map are cut off.
  const Rect cells =
      RectIntersection({bounds.left >> table.x_shift, bounds.top >> table.y_shift,
                        bounds.right >> table.x_shift, bounds.bottom >> table.y_shift},
                       {0, 0, table.width - 1, table.height - 1});
  if (zone_class != ZoneClass::kBlank) BoxUnion(table.labelled, cells);
  if (zone_class == ZoneClass::kText) BoxUnion(table.text, cells);
  PolygonScanConvert(polygon.points, {.x_shift = table.x_shift, .y_shift = table.y_shift},
                     table.width, table.height, [&](ShapeRun columns, int32_t row) {
                       std::fill_n(table.map.Row(row) + columns.first, columns.Length(), label);
                     });
}

}  // namespace dorvane
