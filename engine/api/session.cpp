/*
 * Starts and stops the engine, its sessions and its pages, and guards each step with
 * ApiStateCheck. The cleanup is nested: FreePage serves EndPage and FreeSession, FreeSession
 * serves EndSession and EngineShutdown, and StopModules undoes a start, whether it failed or
 * succeeded. The flags in StatusWord::kState carry the engine from one call to the next:
 * D_StartSession trades kStarted for kSessionOpen, and EndSession trades them back.
 */
#include "engine/api/session.h"

#include "engine/api/acquisition.h"
#include "engine/api/format_streams.h"
#include "engine/api/learned_state.h"
#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_set.h"
#include "engine/classify/font_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/recognition_data.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/emission.h"
#include "engine/document/page_document.h"
#include "engine/layout/layout_run.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/zone_lines.h"
#include "engine/output/pdf_document.h"
#include "engine/prep/page_split.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/plain_memory.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/run/word_stream.h"
#include "engine/zones/letter_cells.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr size_t kLeastFreeMemory = 60'000;

int StartMemory() {
  const int error = MemoryInit(StartupPropertyGet(StartupProperty::kMemoryBudget),
                               StartupPropertyGet(StartupProperty::kMemoryReserve));
  if (error != 0) return error;
  // This much must still be free once MemoryInit has set up the budget, so a budget that can be
  // set up may still be refused here.
  return MemoryCanAllocate(kLeastFreeMemory) ? 0 : Result(EngineError::kOutOfMemory);
}

// Whether a zone holds text: automatic zoning has it read before it sets it aside.
bool TryZone(int zone, int32_t certain_characters, LaTrial& trial) {
  ZoneTrial result;
  // `trial` is written only when the trial succeeds; on false the caller's value is unchanged.
  if (!ZoneTrialRecognize(zone, certain_characters, result)) return false;
  trial = {result.items_read, result.characters_certain};
  return true;
}

int StartModules(PropertyRequests properties) {
  // The defaults come first, so that the caller's requests override them, and both precede
  // StartMemory, which reads the budget and the reserve from these properties.
  StartupPropertiesDefaults();
  if (const int error = StartupPropertiesSet(properties)) return error;
  if (const int error = StartMemory()) return error;
  LanguagesInit();
  ZoneTableInit();
  StatusInit();
  LayoutInit(TryZone);
  WordStreamInit();
  SetSettingsHook(RecognitionSizesUpdate);
  SettingsDefaults();
  return ImageProcessingStartup();
}

// Also runs after a start that broke off at any step, so each call here has to cope with a module
// that was never set up.
void StopModules() {
  ImageProcessingShutdown();
  RecognitionDataFree();
  LanguagesShutdown();
  ZonesRemoveAll();
  RuleLinesFree();
  LetterCellsFree();
  SettingsDefaults();
  PageTextBufferFree();
  AcqImageBufferFree();
  PoolsClearByLifetime(kAllLifetimes);
  // With all flags gone, D_StartSession is refused until the engine is started again.
  StatusSet(StatusWord::kState, 0);
}

void FreePage() {
  PrepPageDataFree();
  PageSplitReset();
  PrepEndPage();
  PageLinesFree();
  AcquisitionFree();
  PageDocumentClear();
  PageTextBufferFree();
  PoolsReleaseEmpty(kPageLifetime);
}

// Recognition data is left alone here; only StopModules frees it, which lets it serve the next
// session.
void FreeSession() {
  EmitStateReset();
  ZonesRemoveAll();
  FreePage();
  EmitSessionEnd();
  PdfDocumentFree();
  MpdSessionEnd();
  FontTableClear();
  FaExportDrop();
  DocStateDrop();
  AcqImageBufferFree();
  PoolsReleaseEmpty(kAllLifetimes);
}

}  // namespace

int D_StartupIcr(PropertyRequests properties) {
  // A refusal returns before anything is touched, so a second start doesn't disturb a running
  // engine.
  if (const int refused = ApiStateCheck(ApiCall::kStartupIcr)) return refused;
  StatusSet(StatusWord::kState, 0);
  const int result = CallResult([properties] { return StartModules(properties); });
  if (result != 0) {
    StopModules();
    return result;
  }
  // Read only now, because StartModules has to take in the caller's properties first.
  StatusSet(StatusWord::kZoneShapeForm, StartupPropertyGet(StartupProperty::kZoneShapeForm));
  return 0;
}

int EngineShutdown() {
  // The refusal is kept for the answer but doesn't stop the shutdown.
  const int refused = ApiStateCheck(ApiCall::kEngineShutdown);
  if (StateHasAny(EngineState::kSessionOpen)) {
    // A recognition run is dropped before FreeSession takes away the zones and the page.
    RecognitionTeardown(RunEnd::kDrop);
    FreeSession();
  }
  StopModules();
  return refused;
}

int D_StartSession() {
  SetEnableSubstitutions(false);
  if (const int refused = ApiStateCheck(ApiCall::kStartSession)) return refused;
  // The flags change only after this succeeds; on an error kStarted stays set and no session
  // counts as open.
  if (const int error = EmitSessionStart()) return error;
  StateClear(EngineState::kStarted);
  StateSet(EngineState::kSessionOpen);
  return 0;
}

int EndSession() {
  if (const int refused = ApiStateCheck(ApiCall::kEndSession)) return refused;
  FreeSession();
  // Covers the lower 24 bits of the state; flags above them outlast the session.
  constexpr auto kOfSession = static_cast<EngineState>(0xFFFFFF);
  // Has to be read before StateClear, as it decides whether the flag is set again below.
  const bool has_data = StateHasAny(EngineState::kRecognitionDataLoaded);
  StateClear(kOfSession);
  StateSet(EngineState::kStarted);
  if (has_data) StateSet(EngineState::kRecognitionDataLoaded);
  return 0;
}

int EndPage() {
  if (const int refused = ApiStateCheck(ApiCall::kEndPage)) return refused;
  FreePage();
  return 0;
}

}  // namespace dorvane
