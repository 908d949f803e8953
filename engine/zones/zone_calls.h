// The engine calls for zones. Each is refused unless the engine's state allows it, and works with
// the zones that a host may see. Zones that are made before D_StartupIcr are lost.
#ifndef DORVANE_ENGINE_ZONES_ZONE_CALLS_H_
#define DORVANE_ENGINE_ZONES_ZONE_CALLS_H_

#include <cstdint>
#include <span>

#include "engine/runtime/property.h"
#include "engine/runtime/rect.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

// Makes a zone (kNewZone) or changes one. Returns its number or an error. kNoSuchZone also when a
// reduced picture is asked for that the page's resolution does not allow: that zone stays. An
// engine that was started for zones of boxes keeps a polygon as the boxes that it covers.
int CreateZone(int zone, PropertyRequests requests, ZoneOutline outline = {});

// Deletes a zone, or all of them (kAllZones). Returns its number, 0 for all, or an error.
int DeleteZone(int zone);

// Reads a zone. `points` is the room for its outline, and then what was put there: the corners of
// its polygon, or two opposite ones of each box, as many as fit.
int ZoneGetProperties(int zone, std::span<PropertyRequest> requests, Rect* box = nullptr,
                      std::span<Point>* points = nullptr);

// Makes a zone over the whole image; AddImageZone does it within the engine.
int CreateImageZone(ZoneClass zone_class);
int AddImageZone(ZoneClass zone_class);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONE_CALLS_H_
