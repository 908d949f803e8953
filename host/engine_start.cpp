#include "host/engine_start.h"

#include "engine/api/session.h"
#include "engine/classify/languages.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/runtime/zone_property.h"
#include "host/fault_guard.h"
#include "host/host_log.h"
#include "host/language_setup.h"
#include "host/progress.h"
#include "host/streams.h"
#include "host/zones.h"

namespace dorvane {
namespace {

constexpr int32_t kMemoryBudget = 157286400;
constexpr int32_t kEmbeddedMemoryBudget = 6963200;  // where memory is short

// An engine whose end came to grief leaves memory behind that a new one would stumble over.
enum class EngineLife { kStopped, kStarted, kLost };
EngineLife g_life = EngineLife::kStopped;

// 0 when the host doesn't set it.
int32_t HostInteger(const char* key, bool* exists = nullptr) {
  const HostSetting* setting = nullptr;
  kHostSettingGetHandle(0, key, &setting, 0);
  int32_t value = 0;
  if (setting != nullptr) kHostSettingGetInt(kGetSID(), setting, &value);
  if (exists != nullptr) *exists = setting != nullptr;
  return value;
}

int32_t MemoryBudgetOfHost() {
  const int32_t budget = HostInteger("Kernel.Ocr.DVO.Memorysize");
  if (budget != 0) return budget;
  return HostInteger("Kernel.OcrMgr.EmbeddedEngine") != 0 ? kEmbeddedMemoryBudget : kMemoryBudget;
}

void SetInitialDvnState() {
  const PropertyRequest settings[] = {
      {Setting::kRecordSeparator, 3},
      {Setting::kReportProgress, 1},
      {Setting::kCharacterConfidences, 1},
      {Setting::kCharacterBoxes, 1},
      {Setting::kWordBoxes, 1},
      {Setting::kBoxesInPixels, 1},
  };
  SettingsSetList(settings);
}

bool LoadAlphabets() {
  CIoFileObj file(HostDataPath("charsettable.chr"));
  return file.IsOpen() && LoadCharsetTable(file) == 0;
}

bool StartEngine() {
  const int result = D_StartupIcr({{StartupProperty::kZoneShapeForm, ZoneShapeForm::kBoxes},
                                   {StartupProperty::kMemoryBudget, MemoryBudgetOfHost()}});
  if (result != 0) {
    TraceError("DorvaneInit", "D_StartupIcr error (%d)", result);
    return false;
  }
  SetInteractionHook(C_interact);
  SetInitialDvnState();
  if (LoadAlphabets()) return true;
  TraceError("DorvaneInit", "no sound charsettable.chr in %s", HostDataPath("").c_str());
  EngineShutdown();
  return false;
}

// A host that unloads the module without a word, or ends, leaves the engine to this.
struct StopAtUnload {
  ~StopAtUnload() { AbandonEngine(); }
};

}  // namespace

HostResult EnsureEngineStarted() {
  TraceEntry("DorvaneInit", "void");
  if (StateHasAny(EngineState::kFatalError)) StopEngine();
  if (g_life != EngineLife::kStarted) {
    if (g_life == EngineLife::kLost || !StartEngine()) {
      return TraceErrorReturn("DorvaneInit", HostResult::kStartFailed);
    }
    g_life = EngineLife::kStarted;
    static StopAtUnload stop_at_unload;
  }
  bool is_set = false;
  const int32_t yen_sign = HostInteger("Kernel.Ocr.DVO.RecognizeYen", &is_set);
  if (is_set) {
    const PropertyRequest setting(Setting::kYenSign, yen_sign);
    SettingsSetList({&setting, 1});
  }
  return TraceReturn("DorvaneInit", HostResult::kOk);
}

void StopEngine() {
  if (g_life != EngineLife::kStarted) return;
  g_life = EngineLife::kLost;
  ForgetLanguages();
  ForgetZoneFilters();
  EngineShutdown();
  g_life = EngineLife::kStopped;
}

void AbandonEngine() noexcept {
  if (!RunGuarded(StopEngine)) TraceError("DorvaneQuit", "the engine can't be used any more");
}

}  // namespace dorvane
