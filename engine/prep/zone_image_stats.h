// What automatic zoning measures on the images of text zones: layout analysis and the test of
// margins tell by it text from other marks.
#ifndef DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
#define DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

struct ZoneImageStats {
  int32_t line_height = 0;  // the typical one, in rows of the page
  int32_t line_count = 0;
  int32_t run_length = 0;     // the typical one, in pixels of the page
  int32_t texture_ratio = 0;  // in percent
  int32_t texture_score = 0;  // 0 to 100
  int32_t texture_count = 0;
};

// Measures all text zones. `page` is the page's ink at a reduced scale.
void ZoneImageStatsMeasure(const Bitmap& page, const ReductionShifts& shifts);

// Null when the zone hasn't been measured.
const ZoneImageStats* ZoneImageStatsOf(int zone);

// The lines of text in all zones that it has measured; -1 when it hasn't seen the page.
int ZoneImageStatTotal();

// For a new page.
void ZoneImageStatsReset();

// After the page was turned by half a turn.
void RezoneByZoneStats();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
