// Where the page had a ground of its own colour below some text. The black and white image doesn't
// show that any more, so the host tells.
#ifndef DORVANE_ENGINE_ZONES_PAGE_TINTS_H_
#define DORVANE_ENGINE_ZONES_PAGE_TINTS_H_

#include "engine/bitmap/rect_list.h"

namespace dorvane {

// They are given on the image that arrived, and answered on the page as it lies now.
void PageTintsSet(RectList tints);
RectList PageTints();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_PAGE_TINTS_H_
