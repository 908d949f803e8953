// The text lines of the page's zones.
#ifndef DORVANE_ENGINE_LINES_ZONE_LINES_H_
#define DORVANE_ENGINE_LINES_ZONE_LINES_H_

namespace dorvane {

void ZoneLinesResetAll();

// Also frees what all lines of the page share.
void PageLinesFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_LINES_H_
