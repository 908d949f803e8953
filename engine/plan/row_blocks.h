// Text that is read row by row, and cells of it that hold several lines: they are read as a whole.
#ifndef DORVANE_ENGINE_PLAN_ROW_BLOCKS_H_
#define DORVANE_ENGINE_PLAN_ROW_BLOCKS_H_

#include <span>

#include "engine/plan/column_judge.h"
#include "engine/plan/text_cells.h"

namespace dorvane {

// What the judge has to know of such text.
struct RowsPlace {
  int32_t letter_size;           // of the page
  std::span<const Rect> tables;  // gutters that were found to go through a table
};

// Parts the rows where cells of several lines stand side by side. Answers the parts in reading
// order.
EngineVector<TextCells> PartRows(std::span<const TextCells> rows, const ColumnJudge& judge,
                                 const RowsPlace& place);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_ROW_BLOCKS_H_
