// Passes over zones of boxes, at the end of automatic zoning and for layout analysis: joining,
// splitting, and settling who owns what where zones overlap. Zones of polygons are left alone.
#ifndef DORVANE_ENGINE_PREP_BOX_ZONES_H_
#define DORVANE_ENGINE_PREP_BOX_ZONES_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// What the passes have to know of all zones, for as long as they run.
void BoxZoneMasksCreate();
void BoxZoneMasksFree();

void PictureZonesAbsorbBlankZones();

// Fills white gaps between the boxes of a zone. With `check_touch` only where no other zone
// touches.
void ZonesMergeBlankGaps(bool check_touch);

// True when there was something to do.
bool ZonesResolveOverlaps();
bool ZonesSplitDisconnected();

void ZoneBoxListsNormalize();

// Draws zones of type kSolidPicture into a mask of the label map's size; true when there are any.
bool PictureZonesType14ToMask(Bitmap& mask);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_BOX_ZONES_H_
