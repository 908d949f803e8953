#include "engine/prep/box_zones.h"
#include "engine/prep/inverted_zones.h"
#include "engine/prep/margin_zones.h"
#include "engine/prep/page_split.h"
#include "engine/prep/preprocessing.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/prep/zone_joins.h"

namespace dorvane {

// --- zoning-a: nobody looks for zones yet ---

int PreprocessWorker(PrepOption) {
  return 0;
}
bool PageZonedFlag() {
  return false;
}
bool DotMatrixFlag() {
  return false;
}

// --- zoning-b: zones stay as they were traced ---

void ZoneOverlapResolve(const ZoneJoinMasks&) {}
void ZoneOutlinesSimplify(ZoneClass) {}
void ZoneUnionInit() {}
void SmallTextZonesJoinNeighbour() {}

void BoxZoneMasksCreate() {}
void BoxZoneMasksFree() {}
void PictureZonesAbsorbBlankZones() {}
void ZonesMergeBlankGaps(bool) {}
bool ZonesResolveOverlaps() {
  return false;
}
bool ZonesSplitDisconnected() {
  return false;
}
void ZoneBoxListsNormalize() {}
bool PictureZonesType14ToMask(Bitmap&) {
  return false;
}

void MarginZonesReclassify(int32_t, int32_t) {}

void InvertedZonesDetect(const Bitmap&, const Bitmap&) {}
void InvertedZonesRestore() {}

void ZoneImageStatsMeasure(const Bitmap&, const ReductionShifts&) {}
const ZoneImageStats* ZoneImageStatsOf(int) {
  return nullptr;
}
int ZoneImageStatTotal() {
  return -1;
}
void ZoneImageStatsReset() {}
void RezoneByZoneStats() {}

// --- zoning-c: pages are taken as they come ---

void PageSplitDetect(const PrepBitmaps&) {}
void BandPrepStateReset() {}

}  // namespace dorvane
