// What automatic zoning measures on the images of text zones: layout analysis and the test of
// margins tell by it text from other marks.
#ifndef DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
#define DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/zones/working_resolution.h"
#include "ipcore/ip_run_measures.h"

namespace dorvane {

struct ZoneImageStats {
  int32_t line_height = 0;  // the typical one, in rows of the page
  int32_t line_count = 0;
  int32_t run_length = 0;    // the typical one, in pixels of the page
  int32_t stroke_width = 0;  // the same, in hundredths of a pixel

  // The share of slanted edges among the long ones, in percent; how clearly that tells one style of
  // print from another, 0 to 100; and how many edges end, up to 21. All 0 where the page's
  // resolutions don't go together.
  int32_t texture_ratio = 0;
  int32_t texture_score = 0;
  int32_t texture_count = 0;
};

// Measures all text zones. `page` is the page's ink at a reduced scale.
void ZoneImageStatsMeasure(const Bitmap& page, const ReductionShifts& shifts);

// Null when the zone hasn't been measured.
const ZoneImageStats* ZoneImageStatsOf(int zone);

// The lines of text in all zones that were measured last; -1 when nobody has looked at the page.
int ZoneImageStatTotal();

// The median length of the runs along an image's columns, at least 1: how high print is, or how far
// its lines are apart.
int32_t ColumnRunMedian(const Bitmap& image, IpRunMeasure measure);

// For a new page.
void ZoneImageStatsReset();

// After the page was turned by half a turn: looks at the texture again, and lets layout analysis
// look at the zones.
void RezoneByZoneStats();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
