// Automatic zoning traces a zone around each region of its masks. These passes join what belongs
// together: pieces of a picture, words of a line, the rules of a table.
//
// The zones have polygons here. A join removes one of two zones and gives the other both outlines;
// the label map follows at the end.
#ifndef DORVANE_ENGINE_PREP_ZONE_JOINS_H_
#define DORVANE_ENGINE_PREP_ZONE_JOINS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/runtime/zone_property.h"

namespace dorvane {

// The masks of the page at the label map's scale. Those that haven't been made are empty bitmaps.
struct ZoneJoinMasks {
  const Bitmap& text;
  const Bitmap& solid;
  const Bitmap& picture;
  const Bitmap& h_rules;
  const Bitmap& v_rules;
  bool is_worn = false;  // see PrepMaskParams
};

// Runs all passes. Afterwards the label map says which zone has taken over which.
void ZoneOverlapResolve(const ZoneJoinMasks& masks);

// Closes inlets in the outlines of a class, up to half an inch.
void ZoneOutlinesSimplify(ZoneClass zone_class);

// Gives small text zones to the neighbour on their line, after the page was turned by half a turn.
void SmallTextZonesJoinNeighbour();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_JOINS_H_
