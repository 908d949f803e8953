// Zones traced around the regions of a mask: how automatic zoning makes them.
#ifndef DORVANE_ENGINE_PREP_MASK_ZONES_H_
#define DORVANE_ENGINE_PREP_MASK_ZONES_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/label_map.h"
#include "engine/runtime/zone_property.h"

namespace dorvane {

// Where zones may be traced: where the label map isn't 0, or anywhere.
enum class TraceArea { kLabelled, kEverywhere };

struct MaskZoneKind {
  ZoneClass zone_class;
  ZoneType type = ZoneType::kPlain;
  ZoneInversion inversion = ZoneInversion::kNormal;
};

// Makes a zone with a polygon for each region of the mask, and gives it the region's cells in the
// label map, which has the mask's size. Cells that only meet at corners belong to two regions;
// holes of a region stay out of its cells but not out of its polygon. False when there are more
// regions than zones: those made so far stay.
bool ZoneClassMasks(const Bitmap& mask, TraceArea area, const MaskZoneKind& kind,
                    LabelEquivTable& table);

// The outline of the connected cells with the label around (x, y), their first cell in reading
// order, in pixels of the page. Nothing may carry the label in the map's border.
EngineVector<Point> LabelMapTraceOutline(const LabelEquivTable& table, int32_t x, int32_t y);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MASK_ZONES_H_
