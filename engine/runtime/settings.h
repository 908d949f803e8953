// The engine's numbered settings, and the properties it is started with.
//
// Settings tell the engine what to do with a page. They start at their defaults, keep their values
// across sessions and pages, and may be changed at any time but for the few that are locked while
// recognition runs. Start-up properties are fixed while a session is open.
#ifndef DORVANE_ENGINE_RUNTIME_SETTINGS_H_
#define DORVANE_ENGINE_RUNTIME_SETTINGS_H_

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/runtime/property.h"

namespace dorvane {

// Switches are 0 or 1. The default stands in brackets where it is not 0.
enum class Setting : int {
  // What to expect on a page.
  kSmallestCharacter = 1,  // in points (5)
  kLargestCharacter = 2,   // in points (72)

  // The image of a word that the host gets to see; locked while recognition runs.
  kWordImageXAspect = 3,  // (1)
  kWordImageYAspect = 4,  // (1)
  kWordImageRowBits = 5,  // rows are padded to a multiple of this (32)

  kReportWordEvents = 6,  // word_event.h

  // Deskewing. Angles in 1/32768 of a full turn; a page is turned when its skew is above one.
  kDeskewAngle = 7,        // when the document's layout matters and the page is not coarse (55)
  kCoarseDeskewAngle = 8,  // otherwise (109)
  kDeskewConfidence = 9,   // a skew must be found with more confidence than this

  // Word recognition.
  kVerifyWordsByHost = 10,
  kSuspectConfidence = 11,  // letters up to this confidence are suspect; 0 for none (999)
  kHostAnswersWords = 12,   // 1: whole words; else the doubtful letters, group by group
  kHighestConfidence = 13,  // characters above it are written without their confidence (999)
  kLowestConfidence = 14,   // characters below it are marked in the page text
  kQueuedWordLimit = 15,    // words queued up to this sequence number are finished first (-30000)
  kResolutionMode = 16,     // a ResolutionMode; locked from D_ResetRecognition on (2)
  kSecondOpinion = 17,      // search wider and ask the second network; locked likewise (1)
  kReportProgress = 18,     // (1)

  // Layout analysis.
  kDocumentLayout = 19,  // the whole document's layout matters: columns, tables, margins
  kReserved20 = 20,      // like all reserved ones kept for hosts that set it, and read by nobody
  kFlattenMargins = 21,  // headers and footers become ordinary text
  kKeepZoneLayout = 22,  // the layout of the zones stays as it was given (1)
  kPlainLayout = 23,     // zones are not joined by flow, captions, frames (1)
  kKeepListZones = 24,   // list zones are marked and never joined with others

  // Page text, and what it tells of its words and characters.
  kOutputFormat = 25,     // when none is asked for (102)
  kRecordSeparator = 26,  // 1 line feed, 2 carriage return, else both (1)
  kWordConfidences = 27,
  kCharacterConfidences = 28,
  kWordBoxes = 29,
  kCharacterBoxes = 30,
  kBoxesInPixels = 31,              // else in tenths of a millimetre
  kMetricPaper = 32,                // paper sizes are metric ones
  kLargestScaling = 33,             // of the page onto paper, in percent (100)
  kReserved34 = 34,                 // (1000)
  kRepeatLines = 35,                // lines that were written once are written again (1)
  kFormFields = 36,                 // fields of a form are marked, and kept when they are empty
  kPsZonePictures = 37,             // PostScript: picture zones as pictures
  kPsFitText = 38,                  // PostScript: words are stretched to the width they had
  kPsWordPictures = 39,             // PostScript: doubtful words as pictures
  kPdfPageLook = 40,                // PDF: underlines and pictures of words as on the page (1)
  kPdfWordPictures = 41,            // PDF: words below this confidence as pictures
  kPdfUnverifiedWordPictures = 42,  // PDF: words that no lexicon knows as pictures
  kPdfMarkedWordPictures = 43,      // PDF: words that recognition has marked as pictures

  // Texts. Of the first six and of the marks only the first character counts.
  kOpeningSingleQuote = 44,
  kClosingSingleQuote = 45,
  kOpeningDoubleQuote = 46,
  kClosingDoubleQuote = 47,
  kDecimalSeparator = 48,
  kThousandsSeparator = 49,
  kDocumentName = 50,
  kHtmlPageFolder = 51,
  kHtmlFirstPageFolder = 52,
  kHtmlPageFile = 53,
  kHtmlNextPageFile = 54,
  kHtmlFixedPageFile = 55,  // the same page with everything at its place
  kHtmlNextFixedPageFile = 56,
  kHtmlPageTitle = 57,
  kReserved58 = 58,
  kHtmlIndexFile = 59,
  kHtmlStyleSheet = 60,
  kHtmlIndexTitle = 61,  // the page's title in the index
  kSuspectMark = 62,
  kRejectMark = 63,

  kStrictTemplates = 64,  // poor matches of adaptive templates count a quarter
  kJoinZonesByGraph = 65,
  kLayoutMergeMode = 66,
  kReserved67 = 67,
  kMarginTest = 68,        // text zones in the page's margins are tested for being noise
  kMarginWidth = 69,       // in hundredths of an inch (6)
  kAutoZonePrecheck = 70,  // (1)
  kYenSign = 71,           // may be recognised, as set when recognition data is loaded (1)
};

enum class ResolutionMode : int32_t { kNormal = 2, kCoarse = 3 };

enum class StartupProperty : int {
  kMemoryBudget = 1,   // in bytes (157,286,400)
  kMemoryReserve = 2,  // in bytes (51,200)
  kFirstSpans = 3,  // spans that are made at once; a quarter of it for each later growth (60,000)
  kLowSpans = 4,    // free spans that count as few (3,200)
  kZoneShapeForm = 5,  // as StatusWord::kZoneShapeForm (1)
  kImageWordMode = 6,  // word size of the image library, 0 as it likes
};

// Both lists do nothing unless the engine's state allows the call, and end at the first request
// that fails.
int SettingsSetList(std::span<const PropertyRequest> requests);
int SettingsGetList(std::span<PropertyRequest> requests);

// A locked setting keeps its value.
void SettingSet(Setting setting, int32_t value);
int32_t SettingGet(Setting setting);

// Null when the text is not set. It stays with the settings.
const char* SettingGetString(Setting setting);     // null when it isn't set
std::string_view SettingGetText(Setting setting);  // empty then

// True for a page of low resolution or of rough print, which is recognised with more tolerance.
inline bool PageIsCoarse() {
  return SettingGet(Setting::kResolutionMode) == static_cast<int32_t>(ResolutionMode::kCoarse);
}

// What preparation finds out by itself about the resolution mode. A mode that the host sets
// afterwards isn't forgotten.
void PageSetCoarse();
void PageForgetCoarse();

// Forgets all texts, too: for start-up and shut-down.
void SettingsDefaults();

// Called whenever SettingsSetList or SettingsDefaults may have changed a setting.
void SetSettingsHook(void (*changed)());

void StartupPropertiesDefaults();
int StartupPropertiesSet(std::span<const PropertyRequest> requests);
int32_t StartupPropertyGet(StartupProperty property);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_SETTINGS_H_
