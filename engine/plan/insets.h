// Text that columns run around: a quotation, or the caption of a picture, that stands between two
// columns and reaches into both, or at the side of one. It belongs to no line beside it, and is
// read by itself.
#ifndef DORVANE_ENGINE_PLAN_INSETS_H_
#define DORVANE_ENGINE_PLAN_INSETS_H_

#include <span>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// What else columns run around.
struct InsetPlace {
  std::span<const Rect> pictures;
  std::span<const Rect> holes;  // whose insets were taken out of the cells before
};

// What was taken out of columns of text.
struct TextApart {
  bool IsNone() const { return insets.empty() && across.empty(); }

  EngineVector<TextCells> insets;  // the columns go on below them
  EngineVector<TextCells> across;  // all columns above end there; from top to bottom
  RectList holes;                  // pictures below which columns go on
};

// Takes them out of the cells. Lines that went on from the text beside them are parted there; adds
// the letters with which they go on.
TextApart TakeInsets(TextCells& cells, const InsetPlace& place,
                     EngineVector<const Fragment*>& starts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_INSETS_H_
