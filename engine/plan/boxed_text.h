// Boxes of text with a frame around them or a tint below, as magazines have them for tables and for
// tips. The white of one belongs to its column.
#ifndef DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
#define DORVANE_ENGINE_PLAN_BOXED_TEXT_H_

#include <cstdint>

#include "engine/bitmap/rect_list.h"

namespace dorvane {

// All that the page has, the largest first.
RectList FindTextBoxes(int32_t letter_size);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
