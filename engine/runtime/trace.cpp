/*
 * Passes steps on to the host's hook, turns a fatal one into the kFatalError bit, and takes that
 * bit back only when the fatal steps behind it were all about damaged data.
 */
#include "engine/runtime/trace.h"

#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

struct Trace {
  InteractionHook hook = nullptr;
  bool only_data_is_damaged = false;  // as far as fatal steps tell
};
Trace g_trace;

bool IsOfData(FatalStepCode code) {
  return code == FatalStepCode::kBadPageTextToken || code == FatalStepCode::kPageTextVersion ||
         code == FatalStepCode::kBadFormatAnalysis || code == FatalStepCode::kFormatAnalysisVersion;
}

}  // namespace

void SetInteractionHook(InteractionHook hook) {
  g_trace.hook = hook;
}

void TraceStep(TraceStepCode code) {
  if (g_trace.hook == nullptr) return;
  if (code == TraceStepCode::kFatalStep || SettingGet(Setting::kReportProgress) != 0) {
    g_trace.hook(code);
  }
}

void ReportFatalStep(FatalStepCode code) {
  // Asked before the bit is set below: the first fatal step starts the judgement afresh, and later
  // ones can only turn it to false.
  const bool was_sound = !StateHasAny(EngineState::kFatalError);
  g_trace.only_data_is_damaged = IsOfData(code) && (was_sound || g_trace.only_data_is_damaged);
  StateSet(EngineState::kFatalError);
  StatusSet(StatusWord::kFatalStep, static_cast<int32_t>(code));
  // Comes last, so that the hook already finds the state and the code.
  TraceStep(TraceStepCode::kFatalStep);
}

void ForgiveDamagedData() {
  if (g_trace.only_data_is_damaged) StateClear(EngineState::kFatalError);
}

}  // namespace dorvane
