// The text lines of the page's zones. A zone's lines are found when somebody first asks for them,
// and stay with the zone until it is reset.
#ifndef DORVANE_ENGINE_LINES_ZONE_LINES_H_
#define DORVANE_ENGINE_LINES_ZONE_LINES_H_

#include "engine/bitmap/bitmap.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/line_record.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// For a new image: the measures that lines are built by, and the memory that all lines share.
void PageLinesInit();

// Has zones that zoning finds read from another image of the page, in `memory`: one without frames
// and other ink that is no text. Until PageLinesInit.
void PageLinesSetFoundImage(const PageRecord& image, EngineVector<uint32_t> memory);

// Likewise for the zones of the host. Without an image of their own they are read from the page.
void PageLinesSetHostImage(const PageRecord& image, EngineVector<uint32_t> memory);
void PageLinesDropHostImage();

// Frees all lines, and then what all lines of the page share.
void PageLinesFree();

// The lines of a zone, from top to bottom. They belong to the zone, but whoever turns them into
// something else may take them out.
ZoneLineList& BuildZoneLines(int zone);

// Tells the run that is about to read the lines of the zone which rules were found with them
// (rule_segments.h).
void FileZoneRules(int zone);

// The image of the page that the zone's lines are read from, in engine order.
const Bitmap& ZoneImage(int zone);

// How the zone's ink is found in the page. Fragments of the zone refer to it.
const RegionQuery& ZoneRegionQuery(int zone);

// Frees the lines of one zone or of all. They are found again when they are needed.
void ZoneLinesReset(int zone);
void ZoneLinesResetAll();

// After zones have changed their shapes: their lines are found again, those of the others stay.
void LineBuildParamsInvalidate();

// While this is on, lines that have become words stay with their zone.
void KeepZoneLines(bool keep);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_LINES_H_
