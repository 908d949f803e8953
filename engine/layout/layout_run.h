// Layout analysis as page preparation sees it: the last step of automatic zoning. It finds out what
// belongs together and in which order it is read, and writes that into the zones.
#ifndef DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_
#define DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_

namespace dorvane {

void AutoZone();
// Merges the text zones of a simple page first, or has the analysis do so.
void AutoZonePrecheck();
void AutoZoneSettingsReset();

// Removes zones that are dirt at the edges of the page.
void RemoveBorderNoiseZones();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_LAYOUT_RUN_H_
