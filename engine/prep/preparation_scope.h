// Around every call that prepares the page, so that the engine knows of it.
#ifndef DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_
#define DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_

#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// What the work leaves in its partitions goes with it, however it ends.
class PreparationScope {
 public:
  ~PreparationScope() { PartitionsClear(Partition::kCall); }

 private:
  StateScope state_{EngineState::kPreprocessing};
};

// Does the work, which answers 0 or an error. A host that has stopped it doesn't stop the next call
// as well. It can't begin another one from its interaction hook.
template <typename Work>
int RunPreparation(Work work) {
  if (StateHasAny(EngineState::kPreprocessing)) return Result(EngineError::kNotAllowed);
  if (!PageHasPixels()) return Result(EngineError::kEmptyImage);
  const int result = CallResult([&work] {
    const PreparationScope scope;
    const PartitionScope memory(Partition::kCall);
    return work();
  });
  if (result != 0) StateClear(EngineState::kCancelRequested);
  return result;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREPARATION_SCOPE_H_
