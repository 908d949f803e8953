// The reduced images of the page (prep_bitmaps.h), made in one walk over it.
#ifndef DORVANE_ENGINE_PREP_PAGE_LEVELS_H_
#define DORVANE_ENGINE_PREP_PAGE_LEVELS_H_

#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// Fills those images of the page that `bitmaps` holds. Specks are taken out of the page itself on
// the way, if there are many.
void PageLevelsBuild(const PageRecord& page, const PrepMaskParams& params, PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_LEVELS_H_
