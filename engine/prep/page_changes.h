// What page preparation changes on the whole page image before it looks for anything.
#ifndef DORVANE_ENGINE_PREP_PAGE_CHANGES_H_
#define DORVANE_ENGINE_PREP_PAGE_CHANGES_H_

#include "engine/bitmap/run_shape.h"
#include "engine/zones/page_record.h"

namespace dorvane {

void PageInvert(const PageRecord& page);

void PageErase(const RunShape& ink, const PageRecord& page = CurrentPage());

// Joins the dots of dot-matrix print. 0, or kPreprocessingRefused for a page whose two resolutions
// don't go together.
int DotJoinPass(const PageRecord& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_CHANGES_H_
