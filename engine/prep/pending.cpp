#include "engine/prep/preprocessing.h"
#include "engine/prep/zone_image_stats.h"

namespace dorvane {

// Nobody looks for zones yet, nor turns a page or tells how it was printed.
int PreprocessWorker(uint32_t) {
  return 0;
}
bool PageZonedFlag() {
  return false;
}
bool DotMatrixFlag() {
  return false;
}
int ZoneImageStatTotal() {
  return -1;
}

}  // namespace dorvane
