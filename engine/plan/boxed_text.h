// Boxes of text with a frame around them or a tint below, as magazines have them for tables and for
// tips. What stands in one is read together. Where a box reaches over columns, or text runs around
// it, the rows of its table would belong to several columns otherwise.
#ifndef DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
#define DORVANE_ENGINE_PLAN_BOXED_TEXT_H_

#include "engine/plan/text_cells.h"

namespace dorvane {

struct BoxedText {
  EngineVector<TextCells> insets;  // the text beside them flows past
  EngineVector<TextCells> across;  // all columns end there; from top to bottom
};

// Takes the text of such boxes out of the cells.
BoxedText TakeBoxedText(TextCells& cells);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_BOXED_TEXT_H_
