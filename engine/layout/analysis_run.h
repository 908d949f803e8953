// One run of layout analysis over a page: its zones are looked at several times, and each look
// begins with what the one before has written into them.
#ifndef DORVANE_ENGINE_LAYOUT_ANALYSIS_RUN_H_
#define DORVANE_ENGINE_LAYOUT_ANALYSIS_RUN_H_

#include "engine/layout/layout_passes.h"

namespace dorvane {

struct LaRunOptions {
  LaOptions regions;
  LaMergeStep merge;
  bool text_mode = false;  // conflicting columns are looked at again
};

// With the merge step and the text mode that the settings ask for.
LaRunOptions LaRunOptionsFor(const LaOptions& regions);

LaPage LaNewPage(LaCallbackTable& table);

// Finds headers, footers, captions and frames, and marks their zones. True when the page is too
// short for headers and footers.
bool LaPrepass(LaCallbackTable& table, const LaRunOptions& run);

// Groups and orders the zones.
void LaRunOnZones(LaCallbackTable& table, const LaRunOptions& run);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_ANALYSIS_RUN_H_
