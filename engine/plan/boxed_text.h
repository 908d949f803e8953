// Boxes of text with a frame around them, a tint below or rules between their rows, as magazines
// have them for tables and for tips. What stands in one is read together. Where a box reaches over
// columns, or text runs around it, the rows of its table would belong to several columns otherwise.
#ifndef DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
#define DORVANE_ENGINE_PLAN_BOXED_TEXT_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/text_apart.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// All that the page has, the largest first.
RectList FindTextBoxes(int32_t letter_size);

// Takes the text of such boxes out of the cells. Those beside which text goes on are only insets
// where they may be.
TextApart TakeBoxedText(TextCells& cells, std::span<const Rect> boxes, bool may_be_insets);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
