#include "engine/lines/zone_lines.h"

namespace dorvane {

// Zones have no text lines yet.
void ZoneLinesResetAll() {}
void PageLinesFree() {}

}  // namespace dorvane
