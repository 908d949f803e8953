#ifndef DORVANE_ENGINE_PLAN_TEXT_APART_H_
#define DORVANE_ENGINE_PLAN_TEXT_APART_H_

#include "engine/bitmap/rect_list.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// What was taken out of columns of text.
struct TextApart {
  bool IsNone() const { return insets.empty() && across.empty(); }

  EngineVector<TextCells> insets;  // the columns go on below them
  EngineVector<TextCells> across;  // all columns above end there; from top to bottom
  RectList tables;                 // those among them that are read row by row
  RectList holes;                  // pictures below which columns go on
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_TEXT_APART_H_
