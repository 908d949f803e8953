// How the engine speaks to its host while it works.
//
// Every long loop calls TraceStep(kWorkUnit) for each unit of work: that drives the host's progress
// display and is its chance to cancel, so loops test EngineState::kCancelRequested afterwards.
#ifndef DORVANE_ENGINE_RUNTIME_TRACE_H_
#define DORVANE_ENGINE_RUNTIME_TRACE_H_

#include <cstdint>

namespace dorvane {

enum class TraceStepCode : uint32_t {
  kWorkUnit = 1,
  kHostRequest = 2,  // the host is asked about a word
  kWordEvent = 3,    // an event is there to be read (word_event.h)
  kMemoryLow = 4,    // and recognition has not got on since the last time
  kOutOfSpans = 5,   // recognition stops
  kFatalStep = 6,
};

// Called with every step; null for none.
using InteractionHook = void (*)(TraceStepCode code);
void SetInteractionHook(InteractionHook hook);

// Reaches the hook while Setting::kReportProgress is on; a fatal step always does.
void TraceStep(TraceStepCode code);

// Failures inside the engine after which nothing can be relied on.
enum class FatalStepCode : int32_t {
  kOutputBuffer = 6,         // cannot be made or grown
  kBadPageTextToken = 12,    // or a record of the document that cannot be stored
  kDocumentCharacters = 13,  // the characters of a zone cannot grow
  kBadFormatAnalysis = 16,
  kPageTextVersion = 17,
  kFormatAnalysisOutput = 20,
  kFormatAnalysisVersion = 23,
  kWordMergedWithItself = 1001,
  kInconsistentWord = 1004,  // its letters or guesses contradict each other
  kFragmentTracker = 1012,
};

// Tells the host, and has every later engine call refused until the engine is shut down. Returns:
// the running call still ends in its own way.
void ReportFatalStep(FatalStepCode code);

// For calls that have dropped all of the damaged data that they were given: the engine goes on, if
// nothing else was reported.
void ForgiveDamagedData();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_TRACE_H_
