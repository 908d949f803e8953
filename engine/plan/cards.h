// Cards that stand in rows: labels and business cards on a sheet, the addresses and the data of a
// bill, clauses side by side in two languages. Less white is within a card than between two, and
// those of a row begin at one height, however many lines the ones above them have.
#ifndef DORVANE_ENGINE_PLAN_CARDS_H_
#define DORVANE_ENGINE_PLAN_CARDS_H_

#include <span>

#include "engine/plan/text_cells.h"

namespace dorvane {

// The cards of a sheet, row by row, where they stand at even distances down and across. Nothing, if
// it's none.
EngineVector<EngineVector<TextCells>> FindCardSheet(std::span<const TextCells> rows,
                                                    int32_t letter_size);

// The lines of two columns with which the next row of cards begins. Nothing, if text goes on from
// one column to the other.
TextCells FindCardRows(const TextColumn& left, const TextColumn& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_CARDS_H_
