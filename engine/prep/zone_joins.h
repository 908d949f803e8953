// Automatic zoning traces a zone around each region of its masks. These passes join what belongs
// together: pieces of a picture, words of a line, the rules of a table.
//
// The zones have polygons here. A join removes one of two zones and gives the other both outlines;
// the label map follows at the end.
#ifndef DORVANE_ENGINE_PREP_ZONE_JOINS_H_
#define DORVANE_ENGINE_PREP_ZONE_JOINS_H_

#include "engine/prep/join_passes.h"
#include "engine/runtime/zone_property.h"

namespace dorvane {

// Runs all passes. Afterwards the label map says which zone has taken over which.
void ZoneOverlapResolve(const ZoneJoinMasks& masks);

// Closes inlets in the outlines of a class, up to half an inch.
void ZoneOutlinesSimplify(ZoneClass zone_class);

// Gives small text zones to the neighbour on their line, after the page was turned by half a turn.
void SmallTextZonesJoinNeighbour();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_JOINS_H_
