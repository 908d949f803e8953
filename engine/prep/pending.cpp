#include "engine/prep/preprocessing.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {

// There is no page preparation yet: pages are recognised as they come, and nothing looks for zones.
int ImageProcessingStartup() {
  return 0;
}
void ImageProcessingShutdown() {}
int PrepAcquisitionReset() {
  PartitionsClear(Partition::kAcquisition);
  StatusSet(StatusWord::kPageRotation, 0);
  return 0;
}
void PrepPageDataFree() {
  ZoningLabelTableFree();
  RuleLinesFree();
  ZoningMaskFree();
}
void PrepEndPage() {
  PartitionsClear(Partition::kAcquisition);
}
int PreprocessWorker(uint32_t) {
  return 0;
}
int PrepareRecognitionPage() {
  return 0;
}
bool PageZonedFlag() {
  return false;
}
bool DotMatrixFlag() {
  return false;
}

}  // namespace dorvane
