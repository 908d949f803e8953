// Reads pages in place of an engine that can't yet: works for some units, each of which the host
// sees and may answer with a cancel, and leaves page text that was written by hand.
//
//   testkit::ReadingStandIn reading(page_text);
//   ... D_Recognize(); D_AnalyzePageText(); D_GetPageText(...);
#ifndef DORVANE_TESTKIT_READING_STAND_IN_H_
#define DORVANE_TESTKIT_READING_STAND_IN_H_

#include <string>
#include <utility>

#include "engine/document/pending.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane::testkit {

class ReadingStandIn : public RecognitionStandIn {
 public:
  explicit ReadingStandIn(std::string text = "", int units = 100) : work_units(units) {
    page_text = std::move(text);
    recognise = [this] {
      ++runs;
      for (int i = 0; i < work_units && !StateHasAny(EngineState::kCancelRequested); ++i) {
        TraceStep(TraceStepCode::kWorkUnit);
      }
    };
    SetRecognitionStandIn(this);
  }
  ~ReadingStandIn() { SetRecognitionStandIn(nullptr); }
  ReadingStandIn(const ReadingStandIn&) = delete;
  ReadingStandIn& operator=(const ReadingStandIn&) = delete;

  int work_units;  // of a run
  int runs = 0;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_READING_STAND_IN_H_
