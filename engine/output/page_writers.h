// The door to the page writers: each format has its own.
#ifndef DORVANE_ENGINE_OUTPUT_PAGE_WRITERS_H_
#define DORVANE_ENGINE_OUTPUT_PAGE_WRITERS_H_

#include "engine/output/page_text_request.h"

namespace dorvane {

// Writes into the page-text buffer. Ends early when EngineState::kOutputCloseRequested appears.
void WritePageText(const PageTextRequest& request);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PAGE_WRITERS_H_
