// Held by every call that prepares the page, so that the engine knows of it.
#ifndef DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_
#define DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_

#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"

namespace dorvane {

// What the work leaves in its partitions goes with it, however it ends.
class PreparationScope {
 public:
  ~PreparationScope() { PartitionsClear(Partition::kCall); }

 private:
  StateScope state_{EngineState::kPreprocessing};
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_
