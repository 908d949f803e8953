/*
 * Runs recognition over the whole page, one zone or a chosen series of zones, and tears it down
 * again. A reset makes the engine ready; the run then brings the zones up to date, hands a zone
 * source to LineRecReset and lets EmitPageText do the reading. Cancellation travels as a state
 * bit, so StopRecognition merely leaves a request that the run looks for. Ending a run clears the
 * ready bit, which is why the next one needs a reset. Trials take the same path with a limit, and
 * drop what they learnt.
 */
#include "engine/api/recognition.h"

#include <optional>

#include "engine/api/page_text.h"
#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_set.h"
#include "engine/classify/font_table.h"
#include "engine/document/emission.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/line_vote.h"
#include "engine/words/run/word_stream.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_calls.h"
#include "engine/zones/zone_row_scan.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

constexpr int kAsCoarseAsThePage = 1;
constexpr int kCancelled = Result(EngineError::kCancelled);

bool IsCancelled() {
  return StateHasAny(EngineState::kCancelRequested);
}

int DataCheck() {
  const bool has_data = StateHasAny(EngineState::kRecognitionDataLoaded);
  return has_data ? 0 : Result(EngineError::kNoRecognitionData);
}

void RecognitionCountersReset() {
  for (const StatusWord word :
       {StatusWord::kWordsStarted, StatusWord::kWordsFinished, StatusWord::kItemsRead,
        StatusWord::kItemsTrusted, StatusWord::kCharactersCertain, StatusWord::kProgressPercent}) {
    StatusSet(word, 0);
  }
  LineVoteReset();
}

void ResetRecognitionNoCheck(int mode) {
  // Mode 1 is not stored as a ResolutionMode: a page of low resolution is marked coarse, and for
  // other pages the setting is left alone here.
  if (mode != kAsCoarseAsThePage) {
    SettingSet(Setting::kResolutionMode, mode);
  } else if (AcqIsLowResolution()) {
    PageSetCoarse();
  }
  BuildCharacterSets(false);
  StateSet(EngineState::kReadyToRecognize);
  RecognitionCountersReset();
}

// A page without zones is read as a whole, unless automatic zoning found nothing on it.
int RecognitionZonesPrepare() {
  if (!StateHasAny(EngineState::kImageLoaded) || CurrentPage().pixel_depth != 1) {
    return Result(EngineError::kEmptyImage);
  }
  // The zone that an earlier run has added for the whole page goes first; otherwise it would count
  // as one of the host's zones below.
  ZonesRemoveImageZones(ZoneClass::kText);
  const bool has_zones =
      ZoneClassCount(ZoneClass::kText) > 0 || ZoneClassCount(ZoneClass::kPicture) > 0;
  if (!has_zones && ZoneGetClass(0) == ZoneClass::kText && !PageZonedFlag()) {
    if (const int zone = AddImageZone(ZoneClass::kText); zone < 0) return zone;
  }
  return ZonesRefreshAfterLoad();
}

// Brings the zones up to date with what the host has done to them. Ends the run when that fails.
int PrepareZones(int (*prepare)()) {
  int result = CallResult(prepare);
  // An error of the preparation itself goes before a cancellation. Either one drops the run, and
  // the host must reset before it tries again.
  if (result == 0 && IsCancelled()) result = kCancelled;
  if (result != 0) RecognitionTeardown(RunEnd::kDrop);
  return result;
}

// How many certain characters end a trial; none in an ordinary run.
using TrialLimit = std::optional<int32_t>;

// Ends the run in any case, but for a trial that was not cancelled.
int RecognitionWorker(ZoneSource zones, TrialLimit trial = {}) {
  MpdPageStart();
  LineRecReset(std::move(zones), trial);
  StateSet(EngineState::kRecognizing);
  EmitPageText();
  // The request must be read here, before the teardown clears it.
  if (IsCancelled()) {
    RecognitionTeardown(RunEnd::kDrop);
    return kCancelled;
  }
  // Tests whether a limit was given, not its value: a limit of 0 is a trial too. A finished trial
  // isn't torn down yet, because its caller still reads the counters and rule segments.
  if (!trial) RecognitionTeardown(RunEnd::kKeepTemplates);
  return 0;
}

int RecognizeZoneRun(int zone, TrialLimit trial = {}) {
  // TextStateCheck in page_text.cpp reads this to decide whether page text may be fetched during
  // the run; while it is 0, the answer is kNotAllowed.
  StatusSet(StatusWord::kZoneInWork, zone);
  const int result = RecognitionWorker(ZoneSourceSingle(zone), trial);
  ZoneLinesReset(zone);
  StatusSet(StatusWord::kZoneInWork, 0);
  return result;
}

// Holds a setting at a value for as long as it lives.
class SettingScope {
 public:
  SettingScope(Setting setting, int32_t value) : setting_(setting), previous_(SettingGet(setting)) {
    SettingSet(setting, value);
  }
  ~SettingScope() { SettingSet(setting_, previous_); }
  SettingScope(const SettingScope&) = delete;
  SettingScope& operator=(const SettingScope&) = delete;

 private:
  Setting setting_;
  int32_t previous_;
};

}  // namespace

int D_ResetRecognition(int mode) {
  if (const int refused = ApiStateCheck(ApiCall::kResetRecognition)) return refused;
  // Without a loaded image of one bit per pixel the reset still succeeds; D_Recognize is what
  // reports kEmptyImage then.
  if (StateHasAny(EngineState::kImageLoaded) && CurrentPage().pixel_depth == 1) {
    if (const int error = PrepareRecognitionPage()) return error;
  }
  ResetRecognitionNoCheck(mode);
  return 0;
}

int D_Recognize() {
  if (const int refused = ApiStateCheck(ApiCall::kRecognize)) return refused;
  if (const int missing = DataCheck()) return missing;
  StateClear(EngineState::kPageAutoZoned);
  int result = PrepareZones(RecognitionZonesPrepare);
  if (result == 0) result = RecognitionWorker(ZoneSourceTextZones());
  ZoneLinesResetAll();
  return result;
}

int RecognizeZone(int zone) {
  if (const int refused = ApiStateCheck(ApiCall::kRecognizeZone)) return refused;
  if (const int missing = DataCheck()) return missing;
  // Refused before PrepareZones, so a wrong zone number doesn't end the run: the host may go on
  // with another zone without a new reset.
  if (ZoneGetClass(zone) != ZoneClass::kText || ZoneGetType(zone) == ZoneType::kTableCell) {
    return Result(EngineError::kNoSuchZone);
  }
  if (const int error = PrepareZones(ZonesRefreshAfterLoad)) return error;
  return RecognizeZoneRun(zone);
}

int RecognizeZoneLines(ZoneSource zones) {
  if (const int refused = ApiStateCheck(ApiCall::kRecognizeZone)) return refused;
  if (const int missing = DataCheck()) return missing;
  if (const int error = PrepareZones(ZonesRefreshAfterLoad)) return error;
  return RecognitionWorker([zones = std::move(zones)] {
    // Zones of other classes are passed over, and the first answer of 0 or less ends the run. From
    // a picture zone, a text zone and 0, only the text zone is read.
    for (int zone = zones(); zone > 0; zone = zones()) {
      if (ZoneGetClass(zone) == ZoneClass::kText) return zone;
    }
    return 0;
  });
}

int StopRecognition() {
  // A page that is being prepared is not ready to be recognised yet, and one whose text is being
  // analysed is so no longer.
  if (!StateHasAny(EngineState::kPreprocessing | EngineState::kAnalysingPageText)) {
    if (const int refused = ApiStateCheck(ApiCall::kStopRecognition)) return refused;
  }
  StateSet(EngineState::kCancelRequested);
  StateClear(EngineState::kWordEventPending | EngineState::kHostExchangePending);
  return 0;
}

bool ZoneTrialRecognize(int zone, int32_t certain_characters, ZoneTrial& trial) {
  trial = {};
  if (ZoneCheck(zone) <= 0 || ZoneGetType(zone) == ZoneType::kTableCell || DataCheck() != 0) {
    return false;
  }
  const SettingScope no_progress(Setting::kReportProgress, 0);
  const SettingScope no_host_words(Setting::kVerifyWordsByHost, 0);
  ResetRecognitionNoCheck(kAsCoarseAsThePage);
  // Keeps the lines already found for other zones through the trial. It must be off again before
  // either return, or the keeping would outlast the trial.
  KeepZoneLines(true);
  const int result = RecognizeZoneRun(zone, certain_characters);
  KeepZoneLines(false);
  if (result != 0) return false;
  // Copied before the teardown, which frees the rule segments. A cancelled run has been torn down
  // by RecognitionWorker already.
  trial = {StatusGet(StatusWord::kItemsRead), StatusGet(StatusWord::kCharactersCertain),
           static_cast<int32_t>(RuleSegmentsVertical().size()),
           static_cast<int32_t>(RuleSegmentsHorizontal().size())};
  RecognitionTeardown(RunEnd::kTrial);
  return true;
}

void RecognitionTeardown(RunEnd end) {
  if (end == RunEnd::kKeepTemplates) {
    MpdKeepForDocument();
    FontTableSave();
  } else {
    // A dropped run and a trial alike undo what was learnt about glyphs and fonts, so that neither
    // affects how the document is read later.
    MpdDropPageTemplates();
    FontTableRestore();
    PageOutputReset();
  }
  EmitStateReset();
  LineRecRelease();
  RuleSegmentsFree();
  if (end != RunEnd::kTrial) ZonesReleaseLexiconData();
  PoolsClearByLifetime(kPassLifetime);
  PartitionsClear(Partition::kRecognition);
  StateClear(EngineState::kCancelRequested | EngineState::kReadyToRecognize |
             EngineState::kRecognizing | EngineState::kWordEventPending |
             EngineState::kHostExchangePending);
}

}  // namespace dorvane
