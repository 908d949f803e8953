#include "engine/prep/page_split.h"

namespace dorvane {

// --- zoning-c: pages are taken as they come ---

void PageSplitDetect(const PrepBitmaps&) {}
void BandPrepStateReset() {}

}  // namespace dorvane
