// Two pages of a book on one image.
#ifndef DORVANE_ENGINE_PREP_PAGE_SPLIT_H_
#define DORVANE_ENGINE_PREP_PAGE_SPLIT_H_

#include "engine/prep/prep_bitmaps.h"

namespace dorvane {

// Finds out whether there are two, and where. Page preparation calls it when it runs as
// PrepPass::kSplitTest.
void PageSplitDetect(const PrepBitmaps& bitmaps);

// For a new page.
void BandPrepStateReset();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_SPLIT_H_
