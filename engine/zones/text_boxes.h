// Boxes of text that the black and white image doesn't show: they had a ground of their own colour,
// pale rules between their rows, or a pale frame. The host tells.
#ifndef DORVANE_ENGINE_ZONES_TEXT_BOXES_H_
#define DORVANE_ENGINE_ZONES_TEXT_BOXES_H_

#include "engine/bitmap/rect_list.h"

namespace dorvane {

// They are given on the image that arrived, and answered on the page as it lies now.
void TextBoxesSet(RectList boxes);
RectList TextBoxes();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_TEXT_BOXES_H_
