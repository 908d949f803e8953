// How the host ends page preparation early. Its long loops, in whatever folder they stand, report
// their work here and learn whether anybody still wants the result.
#ifndef DORVANE_ENGINE_RUNTIME_PREP_ABORT_H_
#define DORVANE_ENGINE_RUNTIME_PREP_ABORT_H_

#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {

// For loops that can stop with what they have found so far.
inline bool PrepAbortRequested() {
  TraceStep(TraceStepCode::kWorkUnit);
  return StateHasAny(EngineState::kCancelRequested);
}

// Leaves for the entry of page preparation when the host has cancelled.
inline void PrepCheckAbort() {
  if (PrepAbortRequested()) throw EngineStop{EngineError::kCancelled};
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_PREP_ABORT_H_
