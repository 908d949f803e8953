// Layout analysis as page preparation sees it: the last step of automatic zoning. It joins zones
// that belong together, marks headers, footers and captions, and fits pictures into their columns.
// Then the plan of the page orders the zones.
#ifndef DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_
#define DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_

#include "engine/layout/zone_table_backend.h"

namespace dorvane {

// Hangs layout analysis into automatic zoning. Once, at start-up.
void LayoutInit(LaTrialFunction trial);

// The steps of automatic zoning, in this order.
void AutoZoneSettingsReset();
void ZonesDropBorderNoise();  // removes zones that are dirt at the edges of the page
void AutoZonePrecheck();      // merges the text of a simple page, or has the analysis do so
void AutoZone();              // joins and orders the zones

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_
