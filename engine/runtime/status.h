// The engine's run state: what it is doing, what it has counted and what it has found out.
//
// 28 numbered words, all integers but the version. Word kState holds the EngineState bits, and
// every engine call first asks ApiStateCheck whether those bits allow it. The other words are
// published by one module for the others and for the host. Every module may read and set them.
#ifndef DORVANE_ENGINE_RUNTIME_STATUS_H_
#define DORVANE_ENGINE_RUNTIME_STATUS_H_

#include <cstdint>
#include <span>

#include "engine/runtime/engine_state.h"

namespace dorvane {

struct PropertyRequest;

// How StatusSet treats a word: a counter adds the value and never goes below 0, and 0 resets it;
// a maximum keeps the largest value, and 0 or less resets it; a value is stored.
enum class StatusWord : int {
  kState = 1,
  kWordsStarted = 2,        // counter
  kWordsFinished = 3,       // counter
  kItemsRead = 4,           // counter: finished words and their characters
  kItemsTrusted = 5,        // counter: the same without suspect letters
  kProgressPercent = 6,     // maximum
  kOutputPage = 7,          // page number of the last page text
  kZoneInWork = 8,          // the zone that is recognised by itself, 0 otherwise
  kTextDirection = 9,       // 1 horizontal, -1 vertical, 0 not known
  kPageSkew = 10,           // as measured, 32768 for a full turn
  kSkewToCorrect = 11,      // what the page still has to be turned by
  kSkewConfidence = 12,     // of kPageSkew
  kPageRotation = 13,       // what preprocessing has turned the page by
  kLineVote = 14,           // 2 upright, -2 upside down, 0 undecided
  kPageInverted = 15,       // 1 when most of the page is ink
  kLongestOutline = 16,     // most outline points of a zone
  kStartedUp = 17,          // 1 from start-up on
  kFatalStep = 18,          // the last FatalStepCode
  kVersion = 19,            // a text, see kEngineVersion
  kPageIsHalfSpread = 20,   // 1 after a two-page spread was split
  kResolutionDoubled = 21,  // 0 no, 1 by rows, 2 by columns
  kZoneShapeForm = 22,      // 1 zones are polygons, 2 lists of boxes
  kCodePage = 23,           // of the recognition data, 0 when none is loaded
  kLexiconsLoaded = 24,     // 1 while words can be looked up
  kFontRecords = 28,        // counter
  kTemplateClasses = 29,    // counter: adaptive templates alive
  kRunLengthClass = 30,     // of the page: 0 not known, 1 or 2
  kCharactersCertain = 31,  // counter
};

inline constexpr char kEngineVersion[] = "DVN12.6f";

// All words to 0, except that the engine counts as started.
void StatusInit();

// For kState a positive value sets bits, a negative one clears the bits of its absolute value and 0
// clears them all; StateSet and StateClear say the same more plainly. The version never changes.
// kNoSuchProperty for what is not a status word.
int StatusSet(StatusWord word, int32_t value);

// kNotRead (property.h) for what is not an integer status word.
int32_t StatusGet(StatusWord word);

// Reads several words for the host; stops at the first that does not exist.
int StatusGetList(std::span<PropertyRequest> requests);

// True when no recognition data is loaded or it has this code page.
bool CodePageMatches(int32_t code_page);

// The engine calls whose permission depends on the state.
enum class ApiCall : int {
  kLoadRecognitionData = 1,  // and lexicon files
  kAddUserWord = 3,
  kAbortAcquisition = 4,
  kCloseOutput = 5,
  kStopRecognition = 6,
  kEndPage = 7,
  kEndSession = 8,
  kDetectSkew = 9,
  kWordEventGet = 10,
  kFormatExportRead = 11,
  kFormatExport = 12,
  kPictureZoneInfo = 13,
  kPageImageGet = 14,
  kGetMemoryUse = 15,
  kPageText = 16,  // its analysis and its output
  kStatusGetList = 18,
  kPageThumbnail = 19,
  kEngineShutdown = 24,
  kAcquisitionInfoGet = 25,
  kZoneGetProperties = 27,
  kSettingsGetList = 28,  // and the memory settings
  kFormatImport = 29,
  kLoadPageText = 30,
  kLoadImage = 31,
  kDocStateLoad = 32,
  kZoneArea = 33,
  kDocStateSave = 34,
  kPreprocess = 36,
  kRecognize = 38,
  kRecognizeZone = 39,
  kResetAcquisition = 42,
  kResetRecognition = 44,
  kUnloadRecognitionData = 47,
  kDeleteZone = 49,
  kMemorySettingsSet = 50,
  kCreateZone = 51,
  kSettingsSetList = 52,
  kStartupIcr = 53,
  kStartSession = 54,
  kRotatePage = 55,
};

// 0 when the call may run now, else kNotAllowed. The first step of every engine call.
int ApiStateCheck(ApiCall call);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_STATUS_H_
