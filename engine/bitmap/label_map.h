// The zones' label map: a reduced image of the page in which every cell names the zone that it
// belongs to. Automatic zoning paints zones into it, traces masks in it and reads the zones' final
// outlines from it.
//
// Labels take the low 13 bits of a cell. The bits above are for whoever traces outlines, who finds
// a border of one cell around the map.
#ifndef DORVANE_ENGINE_BITMAP_LABEL_MAP_H_
#define DORVANE_ENGINE_BITMAP_LABEL_MAP_H_

#include <cstdint>

#include "engine/bitmap/polygon.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/runtime/zone_property.h"

namespace dorvane {

class LabelMap {
 public:
  LabelMap() = default;
  LabelMap(int32_t width, int32_t height)
      : width_(width),
        height_(height),
        cells_(static_cast<size_t>(stride()) * static_cast<size_t>(height + 2)) {}

  explicit operator bool() const { return !cells_.empty(); }
  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  int32_t stride() const { return width_ + 2; }  // from a cell to the one below it

  // The first cell of a row; cells of the border have coordinates of -1 and behind the size.
  uint16_t* Row(int32_t y) { return &cells_[static_cast<size_t>((y + 1) * stride() + 1)]; }
  const uint16_t* Row(int32_t y) const {
    return &cells_[static_cast<size_t>((y + 1) * stride() + 1)];
  }

  // Everywhere, border included.
  void Fill(uint16_t label);
  void Replace(uint16_t from, uint16_t to);

  void FillBorder(uint16_t label);

 private:
  int32_t width_ = 0, height_ = 0;
  EngineVector<uint16_t> cells_;
};

struct LabelEquivTable {
  LabelMap map;                   // may be missing until the next reset
  int32_t width = 0, height = 0;  // of the map
  int x_shift = 0, y_shift = 0;   // from the page to the map
  Rect labelled = {};             // around all zones painted so far, in cells,
  Rect text = {};                 // and around those of text
  int32_t zone_count = 0;         // these two are kept by whoever paints the zones
  int32_t highest_label = 0;
};

LabelEquivTable LabelEquivCreate(int32_t width, int32_t height, int x_shift, int y_shift);

// A map full of one label, no zones.
void LabelEquivReset(LabelEquivTable& table, uint16_t label);

// Paints a zone's outline, in page coordinates. Blank zones leave the table's boxes as they are.
void PolygonPaintLabel(const OrthoPolygon& polygon, LabelEquivTable& table, uint16_t label,
                       ZoneClass zone_class);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_LABEL_MAP_H_
