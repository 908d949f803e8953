#include "engine/lines/zone_lines.h"

namespace dorvane {

// Zones have no text lines yet.
void PageLinesInit() {}
void ZoneLinesReset(int) {}
void ZoneLinesResetAll() {}
void KeepZoneLines(bool) {}
void PageLinesFree() {}

}  // namespace dorvane
