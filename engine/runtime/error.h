// The result codes of the engine.
//
// Engine calls return plain int results: 0 or a positive answer when they did their work, one of
// these codes when they did not. A failure that no caller in between can mend leaves as an
// EngineStop instead. Calls that can be taken back (start-up, sessions, images, zones, page
// preparation, pictures) turn it into its code with CallResult. Recognition, the analysis of page
// text and its output let it through: their work stays half done, and whoever catches it shuts the
// engine down.
#ifndef DORVANE_ENGINE_RUNTIME_ERROR_H_
#define DORVANE_ENGINE_RUNTIME_ERROR_H_

#include <new>

namespace dorvane {

// Where one code serves two kinds of call, it has a name for each.
enum class EngineError : int {
  kBadArgument = -100,
  kNoSuchProperty = -101,
  kZoneNotDeletable = -102,
  kPictureCodingUnsupported = -102,
  kShortTransfer = -104,  // a stream gave or took less than one whole item
  kNotAllowed = -120,     // not in this engine state
  kOutOfMemory = -130,
  kCancelled = -140,

  kNoSuchZone = -220,
  kNoRunSource = -230,      // nothing to read the zone's runs from
  kNoPictureRecord = -240,  // the zone was not set up for picture output
  kZoneNotPainted = -250,   // a zone did not fit into the label table
  kBadOutline = -260,

  kBadDataFile = -320,  // a section is missing or has a bad header
  kNoTable = -340,      // a table or lexicon that was never loaded
  kMalformedData = -360,

  kNoResolutionSlot = -400,
  kImageAlreadyLoaded = -500,
  kBadHostReply = -500,
  kUndecodableImage = -510,
  kEmptyImage = -530,
  kNothingToOutput = -590,

  kImageToolsUnavailable = -600,
  kAcquisitionDisabled = -700,
  kPreprocessingFailed = -800,
  kPreprocessingRefused = -810,  // the request contradicts itself or does not suit the page

  kZoneNotReadable = -1000,
  kZoneShapeNotReadable = -1010,
  kWrongCodePage = -1040,
  kNoRecognitionData = -1070,
  kRecognitionDataLoaded = -1090,
  kBadCharsetTable = -1100,
  kCharsetTableLoaded = -1110,
  kBadTagTable = -1140,
};

// The code as the result of an engine call.
constexpr int Result(EngineError error) {
  return static_cast<int>(error);
}

// Ends the running engine call; see above for who catches it. This is the only exception that the
// engine itself throws.
struct EngineStop {
  EngineError code;
};

// The result of an engine call whose work may stop inside.
template <typename Work>
int CallResult(Work work) {
  try {
    return work();
  } catch (const EngineStop& stop) {
    return Result(stop.code);
  } catch (const std::bad_alloc&) {
    return Result(EngineError::kOutOfMemory);
  }
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ERROR_H_
