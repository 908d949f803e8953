// Tables that stand across columns of text, as wide as several of these or the page. Either all
// columns end above one, as an address and the data beside it do on a bill, or each goes on below
// it, often in the midst of a sentence.
#ifndef DORVANE_ENGINE_PLAN_SPLIT_COLUMNS_H_
#define DORVANE_ENGINE_PLAN_SPLIT_COLUMNS_H_

#include <cstdint>

#include "engine/plan/text_cells.h"

namespace dorvane {

// Those without a frame or a tint, from top to bottom, each with the heading above it.
EngineVector<TextCells> FindTablesAcross(const TextCells& cells, int32_t letter_size);

// Whether these are columns whose lines are longer than the amounts of a bill.
bool AreColumnsOfText(const TextCells& cells);

// Whether the columns go on below what stands there across them.
bool GoOnBelow(const Rect& across, const TextCells& text, int32_t letter_size);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_SPLIT_COLUMNS_H_
