#include "engine/prep/page_split.h"
#include "engine/prep/preprocessing.h"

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

// --- zoning-c: pages are taken as they come ---

void PageSplitDetect(const PrepBitmaps&) {}
void BandPrepStateReset() {}

}  // namespace dorvane
