// The pixels that belong to a zone.
//
// A zone of boxes owns them but for the parts that later zones cover. A zone with a polygon owns
// what automatic zoning has found for it and left as its OutlineShape (zone_table.h).
#ifndef DORVANE_ENGINE_ZONES_ZONE_SHAPE_H_
#define DORVANE_ENGINE_ZONES_ZONE_SHAPE_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/shape_drawing.h"

namespace dorvane {

struct ZoneShape;  // zone_shape_rows.h

// Gives the target the pixels of both shapes. False, and no change, unless both zones have one.
bool ZoneOutlinesUnion(int a, int b, int target);

// The boxes of the zone's outline; none when it is a polygon.
std::span<const Rect> ZoneRectList(int zone);
RectList ZoneRectListCopy(int zone);

// The boxes that hold what the polygon covers of any page. None when it covers nothing.
RectList BoxesOfPolygon(std::span<const Point> corners);

// Whether the engine was started for zones of boxes, or for ones with polygons.
bool ZonesHaveBoxes();

// The zone's shape within the page: its OutlineShape, or one that is put into `built` from what its
// boxes have left under zones that come later in drawing order. Without a shape for table cells and
// for polygons that zoning has not seen yet.
ZoneShape ZoneGetRunShape(int zone, RunShape& built);

// How many pixels of the page its outline holds.
int64_t ZoneArea(int zone);

// Draws the zone into a bitmap at a reduced scale: its OutlineShape while that is valid,
// else its outline.
void ZonePaint(int zone, Bitmap& bitmap, const PolygonPlace& place);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONE_SHAPE_H_
