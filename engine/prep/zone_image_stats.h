// What automatic zoning has measured on the images of text zones.
#ifndef DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
#define DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_

namespace dorvane {

// The lines of text in all zones that it has measured; -1 when it hasn't seen the page.
int ZoneImageStatTotal();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_IMAGE_STATS_H_
