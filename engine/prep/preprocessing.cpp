#include "engine/prep/preprocessing.h"

#include "engine/lines/zone_lines.h"
#include "engine/prep/page_pass.h"
#include "engine/prep/page_skew.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {
namespace {

struct State {
  bool is_page_prepared = false;
};
State g_state;

// What the work leaves in its partitions goes with it, however it ends.
class PreparationScope {
 public:
  ~PreparationScope() { PartitionsClear(Partition::kCall); }

 private:
  StateScope state_{EngineState::kPreprocessing};
};

}  // namespace

int ImageProcessingStartup() {
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  return 0;
}

void ImageProcessingShutdown() {
  PrepPageDataFree();
  SetZoneHooks({});
}

int PrepAcquisitionReset() {
  PartitionsClear(Partition::kAcquisition);
  g_state = {};
  SkewStateReset();
  StatusSet(StatusWord::kPageRotation, 0);
  RowBandReset();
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

int PrepareRecognitionPage() {
  if (g_state.is_page_prepared) return 0;
  return CallResult([] {
    const PreparationScope scope;
    const PartitionScope memory(Partition::kCall);
    PrepPageDataFree();
    if (const int error = ZoningLabelTableReset()) return error;
    AutoDeskew(Deskew::kMeasureOnly);
    const int result = PreprocessPage(CurrentPage(), kRecognitionPass);
    g_state.is_page_prepared = result == 0;
    return result;
  });
}

}  // namespace dorvane
