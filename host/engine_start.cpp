/*
 * Starts the engine when a page needs it, gives it the host's settings and takes it down again.
 * g_life guards both ways: starting leads from kStopped to kStarted, and stopping passes through
 * kLost, where the engine remains if its end breaks off. From kLost there is no way back, and each
 * later page is answered with kStartFailed.
 */
#include "host/engine_start.h"

#include <new>
#include <optional>

#include "engine/api/session.h"
#include "engine/classify/charset_table.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/runtime/zone_property.h"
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

// Nothing if the host doesn't have the setting, which callers can thus tell from a setting of 0.
std::optional<int32_t> HostInteger(const char* key) {
  const HostSetting* setting = nullptr;
  kHostSettingGetHandle(0, key, &setting, 0);
  if (setting == nullptr) return std::nullopt;
  int32_t value = 0;
  kHostSettingGetInt(kGetSID(), setting, &value);
  return value;
}

// A budget set by the host goes before the embedded flag: with 50000000 and the flag set, it is
// 50000000. A budget of 0 counts as not set.
int32_t MemoryBudgetOfHost() {
  const int32_t budget = HostInteger("Kernel.Ocr.DVO.Memorysize").value_or(0);
  if (budget != 0) return budget;
  const bool is_embedded = HostInteger("Kernel.OcrMgr.EmbeddedEngine").value_or(0) != 0;
  return is_embedded ? kEmbeddedMemoryBudget : kMemoryBudget;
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

// The log may need memory itself.
void LogHeapRefusal(size_t bytes) {
  try {
    TraceError("C_malloc", "memory of size %d bytes cannot be malloc-ed", static_cast<int>(bytes));
  } catch (const std::bad_alloc&) {
  }
}

bool LoadAlphabets() {
  CIoFileObj file(HostDataPath("charsettable.chr"));
  return file.IsOpen() && LoadCharsetTable(file) == 0;
}

bool StartEngine() {
  // Set before the startup, so that memory refused during it is logged too.
  SetHeapRefusalHook(LogHeapRefusal);
  const int result = D_StartupIcr({{StartupProperty::kZoneShapeForm, ZoneShapeForm::kBoxes},
                                   {StartupProperty::kMemoryBudget, MemoryBudgetOfHost()}});
  if (result != 0) {
    TraceError("DorvaneInit", "D_StartupIcr error (%d)", result);
    return false;
  }
  // Has to come before the alphabets are loaded: if they fail, StopEngine is called below, and it
  // does nothing unless the engine counts as started.
  g_life = EngineLife::kStarted;
  SetInteractionHook(C_interact);
  SetInitialDvnState();
  if (LoadAlphabets()) return true;
  TraceError("DorvaneInit", "no sound charsettable.chr in %s", HostDataPath("").c_str());
  StopEngine();
  return false;
}

// A host that unloads the module without a word, or ends, leaves the engine to this.
struct StopAtUnload {
  // An exception that left a destructor would end the process, hence the guard. After an orderly
  // stop there is nothing left to do here.
  ~StopAtUnload() { RunGuarded(StopEngine); }
};

}  // namespace

HostResult EnsureEngineStarted() {
  TraceEntry("DorvaneInit", "void");
  if (StateHasAny(EngineState::kFatalError)) StopEngine();
  if (g_life != EngineLife::kStarted) {
    if (g_life == EngineLife::kLost || !StartEngine()) {
      return TraceErrorReturn("DorvaneInit", HostResult::kStartFailed);
    }
    // Made at the first start that succeeds, and once only, however often the engine is started
    // after that.
    static StopAtUnload stop_at_unload;
  }
  // Asked anew for each page, so a change takes effect without a restart. If the host has no such
  // setting, the engine's own value stays.
  if (const auto yen_sign = HostInteger("Kernel.Ocr.DVO.RecognizeYen")) {
    const PropertyRequest setting(Setting::kYenSign, *yen_sign);
    SettingsSetList({&setting, 1});
  }
  return TraceReturn("DorvaneInit", HostResult::kOk);
}

void StopEngine() {
  if (g_life != EngineLife::kStarted) return;
  // Set in advance: if one of the next steps breaks off, the last line isn't reached and the
  // engine stays lost.
  g_life = EngineLife::kLost;
  ForgetLanguages();
  ForgetZoneFilters();
  EngineShutdown();
  g_life = EngineLife::kStopped;
}

void AbandonEngine(WorkEnd end) noexcept {
  if (RunGuarded(StopEngine) != WorkEnd::kDone) {
    TraceError("DorvaneQuit", "the engine can't be used any more");
  } else if (end == WorkEnd::kFault) {
    MemoryAfterFault();
  }
}

}  // namespace dorvane
