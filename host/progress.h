// Turns the engine's units of work into a page's percentage for the host, and the host's answer
// into a stop. The host sees the block itself.
#ifndef DORVANE_HOST_PROGRESS_H_
#define DORVANE_HOST_PROGRESS_H_

#include "engine/runtime/trace.h"
#include "hostkit/host_api.h"

namespace dorvane {

// What ProgressBlock::step says.
enum class PageStep : int32_t {
  kPreparation = 0,
  kRecognition = 1,
  kAnalysis = 2,
  kPageText = 3,
  kRecognised = -2,
  kAnalysed = -3,
  kLetters = -4,
};

// Starts a page and calls the host for the first time.
void ProgressStart(ProgressCallback callback, void* context);

void ProgressSetStep(PageStep step);

// The engine's interaction hook. An answer other than 0 stops the page once recognition has begun;
// before that it's only noted.
void C_interact(TraceStepCode code);

// The host's last answer that was not 0 on this page.
uint32_t ProgressCancelCode();

// Tells the host that the page is at 100 percent; its answer is the page's result.
uint32_t ProgressFinish();

// Ends the page, however it went. What the engine does from then on, its host isn't told.
void ProgressEnd();

void TraceLastProgress();

}  // namespace dorvane

#endif  // DORVANE_HOST_PROGRESS_H_
