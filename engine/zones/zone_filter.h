// Zones of a kind: the questions by which page preparation and zoning choose zones, and what is
// done with all that pass.
//
//   ZonesPaintFiltered(mask, {.x_shift = 3, .y_shift = 3}, ZoneIsInvertedFlag);
#ifndef DORVANE_ENGINE_ZONES_ZONE_FILTER_H_
#define DORVANE_ENGINE_ZONES_ZONE_FILTER_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

using ZoneFilter = bool (*)(int zone);

bool ZoneIsInvertedFlag(int zone);        // white on black
bool ZoneIsInversionCandidate(int zone);  // text that may turn out to be
bool ZoneIsOfHost(int zone);              // the host has made it
bool ZoneIsHostPicture(int zone);         // stays as the host has made it, whatever is found

// Whether other zones have to keep out of its area, and whether there is anything in it to see.
bool ZoneIsCover(int zone);
bool ZoneIsContent(int zone);

int ZonesCountFiltered(ZoneFilter filter);
void ZonesPaintFiltered(Bitmap& bitmap, const PolygonPlace& place, ZoneFilter filter);

// For taking back an attempt: what there is before it, and the removal of what it has made since.
// The engine's own zones stay.
using ZoneIds = EngineVector<uint16_t>;  // sorted
ZoneIds ZoneIdsSnapshot(int selector);
void ZonesRemoveNew(int selector, const ZoneIds& known);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONE_FILTER_H_
