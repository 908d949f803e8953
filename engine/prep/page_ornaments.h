// Ink within text zones that isn't text, but would be read as letters: frames, tick boxes, and the
// dashed borders of tickets and coupons.
#ifndef DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
#define DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_

#include "engine/prep/page_frames.h"

namespace dorvane {

// Takes them out of the page. Zones without other text go, and one of a single box is no table.
void PageEraseOrnaments(const PageFrames& frames);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
