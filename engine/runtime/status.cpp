/*
 * Keeps the engine's status words in one process-wide record and decides from the state bits
 * whether an engine call may run. The state bits live elsewhere: StatusSet and StatusGet pass
 * kState on to StateSet, StateClear and StateGet. StatusInit has to come first, as it empties both
 * and leaves the engine started. ApiStateCheck finds the call in kCallRules and holds the current
 * state against the two masks of its rule.
 */
#include "engine/runtime/status.h"

#include <algorithm>
#include <array>

#include "engine/runtime/error.h"
#include "engine/runtime/property.h"

namespace dorvane {
namespace {

constexpr size_t kWordCount = 32;

struct Status {
  std::array<int32_t, kWordCount> words{};
};
Status g_status;

// Indexes without a check, so callers ask IsStatusWord first.
int32_t& Word(StatusWord word) {
  return g_status.words[static_cast<size_t>(word)];
}

// Ids 0 and 25 to 27 are gaps.
constexpr bool IsStatusWord(StatusWord word) {
  const int id = static_cast<int>(word);
  return (id >= 1 && id <= 24) || (id >= 28 && id <= 31);
}

struct CallRule {
  ApiCall call;
  EngineState forbidden;  // refused with any of these
  EngineState required;   // refused unless all of these
};

constexpr EngineState kNone = EngineState::kNone;
constexpr EngineState kFatal = EngineState::kFatalError;
constexpr EngineState kOpen = EngineState::kSessionOpen;
constexpr EngineState kImage = EngineState::kImageLoaded;
constexpr EngineState kReady = EngineState::kReadyToRecognize;
// Stands among the forbidden bits, where one is enough: kReady alone already refuses the call.
constexpr EngineState kRecognition = kReady | EngineState::kRecognizing;
// No long-running call may be under way.
constexpr EngineState kBusy = kFatal | EngineState::kZoneRecheck | EngineState::kWritingOutput |
                              EngineState::kPreprocessing | EngineState::kRecognizing |
                              EngineState::kLoadingImage;

// A call without a row is refused in every state, so a new ApiCall needs one. Four rows leave out
// kFatal, so that after a fatal step the host can still close the output, ask for memory use and
// status, and shut the engine down.
constexpr CallRule kCallRules[] = {
    {ApiCall::kLoadRecognitionData, kFatal | kRecognition, kNone},
    {ApiCall::kAddUserWord, kFatal, kNone},
    {ApiCall::kAbortAcquisition, kFatal, EngineState::kAcquisitionSetUp},
    {ApiCall::kCloseOutput, kNone, kOpen},
    {ApiCall::kStopRecognition, kFatal, kReady},
    {ApiCall::kEndPage, kBusy | kReady, kOpen},
    {ApiCall::kEndSession, kBusy, kOpen},
    {ApiCall::kDetectSkew, kBusy, kImage},
    {ApiCall::kWordEventGet, kFatal, EngineState::kWordEventPending},
    {ApiCall::kFormatExportRead, kBusy, kOpen},
    {ApiCall::kFormatExport, kBusy, kOpen},
    {ApiCall::kPictureZoneInfo, kFatal | EngineState::kAcquisitionSetUp, kOpen},
    {ApiCall::kPageImageGet, kFatal, kImage},
    {ApiCall::kGetMemoryUse, kNone, kNone},
    {ApiCall::kPageText, kFatal, kOpen},
    {ApiCall::kStatusGetList, kNone, kNone},
    {ApiCall::kPageThumbnail, kFatal, kImage},
    {ApiCall::kEngineShutdown, kNone, EngineState::kStarted},
    {ApiCall::kAcquisitionInfoGet, kFatal, kOpen},
    {ApiCall::kZoneGetProperties, kFatal, kOpen},
    {ApiCall::kSettingsGetList, kFatal, kNone},
    {ApiCall::kFormatImport, kBusy, kOpen},
    {ApiCall::kLoadPageText, kFatal | EngineState::kWritingOutput | kRecognition, kOpen},
    {ApiCall::kLoadImage, kFatal, EngineState::kAcquisitionSetUp},
    {ApiCall::kDocStateLoad, kBusy, kOpen},
    {ApiCall::kZoneArea, kFatal, kOpen},
    {ApiCall::kDocStateSave, kBusy, kOpen},
    {ApiCall::kPreprocess, kBusy, kImage},
    {ApiCall::kRecognize, kFatal | EngineState::kRecognizing, kReady},
    {ApiCall::kRecognizeZone, kFatal | EngineState::kRecognizing, kReady | kImage},
    {ApiCall::kResetAcquisition, kBusy | EngineState::kAcquisitionSetUp, kOpen},
    {ApiCall::kResetRecognition, kFatal | kRecognition, kOpen},
    {ApiCall::kUnloadRecognitionData, kFatal | kRecognition, kNone},
    {ApiCall::kDeleteZone, kBusy, kOpen},
    {ApiCall::kMemorySettingsSet, kFatal, kOpen},
    {ApiCall::kCreateZone, kFatal | kRecognition, kNone},
    {ApiCall::kSettingsSetList, kFatal, kNone},
    {ApiCall::kStartupIcr, kFatal | EngineState::kStarted | kOpen, kNone},
    {ApiCall::kStartSession, kFatal, EngineState::kStarted},
    {ApiCall::kRotatePage, kBusy, kImage},
};

}  // namespace

void StatusInit() {
  g_status = {};
  // StateSet only adds bits, so the old ones have to go first.
  StateClear(StateGet());
  StateSet(EngineState::kStarted);
  StatusSet(StatusWord::kStartedUp, 1);
}

int StatusSet(StatusWord word, int32_t value) {
  if (!IsStatusWord(word)) return Result(EngineError::kNoSuchProperty);
  int32_t& stored = Word(word);
  switch (word) {
    case StatusWord::kState:
      if (value > 0) {
        StateSet(static_cast<EngineState>(value));
      } else {
        // Negated in 64 bits because the absolute value of INT32_MIN does not fit into int32_t.
        // With 0x10F0 set, -0x30 leaves 0x10C0.
        StateClear(value == 0 ? StateGet() : static_cast<EngineState>(-int64_t{value}));
      }
      break;
    case StatusWord::kWordsStarted:
    case StatusWord::kWordsFinished:
    case StatusWord::kItemsRead:
    case StatusWord::kItemsTrusted:
    case StatusWord::kFontRecords:
    case StatusWord::kTemplateClasses:
    case StatusWord::kCharactersCertain:
      // Added in 64 bits and then clamped: 1 and -5 give 0, INT32_MAX and 1 stay at INT32_MAX.
      stored = value == 0 ? 0 : std::clamp<int64_t>(int64_t{stored} + value, 0, INT32_MAX);
      break;
    case StatusWord::kProgressPercent:
      // After 70 a 40 changes nothing, so a new run of work has to send 0 first.
      stored = value > 0 ? std::max(stored, value) : 0;
      break;
    // Accepted but ignored: the caller gets 0, not an error.
    case StatusWord::kVersion:
      break;
    default:
      stored = value;
  }
  return 0;
}

int32_t StatusGet(StatusWord word) {
  if (word == StatusWord::kState) return static_cast<int32_t>(StateGet());
  return IsStatusWord(word) && word != StatusWord::kVersion ? Word(word) : kNotRead;
}

int StatusGetList(std::span<PropertyRequest> requests) {
  if (const int refused = ApiStateCheck(ApiCall::kStatusGetList)) return refused;
  for (PropertyRequest& request : requests) {
    const auto word = static_cast<StatusWord>(request.id);
    // An entry with id 0 is passed over as it came; this has to stand before IsStatusWord, which
    // would refuse it.
    if (request.id == 0) continue;
    // Answers already given stay in the list.
    if (!IsStatusWord(word)) return Result(EngineError::kNoSuchProperty);
    if (word == StatusWord::kVersion) {
      request.AnswerText(kEngineVersion);
    } else {
      request.value = StatusGet(word);
    }
  }
  return 0;
}

bool CodePageMatches(int32_t code_page) {
  const int32_t loaded = StatusGet(StatusWord::kCodePage);
  return loaded < 1 || loaded == code_page;
}

int ApiStateCheck(ApiCall call) {
  const EngineState state = StateGet();
  for (const CallRule& rule : kCallRules) {
    if (rule.call != call) continue;
    // One forbidden bit is enough to refuse, but all required bits must be there: kRecognizeZone
    // with kReady and no kImage fails the second test.
    const bool allowed =
        (state & rule.forbidden) == kNone && (state & rule.required) == rule.required;
    return allowed ? 0 : Result(EngineError::kNotAllowed);
  }
  return Result(EngineError::kNotAllowed);
}

}  // namespace dorvane
