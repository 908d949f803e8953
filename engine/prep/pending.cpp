#include "engine/prep/preprocessing.h"

namespace dorvane {

// There is no page preparation yet: pages are recognised as they come.
int ImageProcessingStartup() {
  return 0;
}
void ImageProcessingShutdown() {}
int PrepAcquisitionReset() {
  return 0;
}
void PrepPageDataFree() {}
int PreprocessPage(uint32_t) {
  return 0;
}
int PrepareRecognitionPage() {
  return 0;
}
bool DotMatrixFlag() {
  return false;
}

}  // namespace dorvane
