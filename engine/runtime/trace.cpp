#include "engine/runtime/trace.h"

#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

struct Trace {
  InteractionHook hook = nullptr;
};
Trace g_trace;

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
  StateSet(EngineState::kFatalError);
  StatusSet(StatusWord::kFatalStep, static_cast<int32_t>(code));
  TraceStep(TraceStepCode::kFatalStep);
}

}  // namespace dorvane
