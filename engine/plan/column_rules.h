// Rules between columns of text.
#ifndef DORVANE_ENGINE_PLAN_COLUMN_RULES_H_
#define DORVANE_ENGINE_PLAN_COLUMN_RULES_H_

#include <cstddef>
#include <span>

#include "engine/plan/text_cells.h"

namespace dorvane {

enum class Ruling { kNone, kBoxes, kGrid };

// Which kind of rule stands between two columns of a few lines. Those in the boxes of a form are
// read box by box, those of a table row by row.
Ruling RulingBetween(const TextColumn& left, const TextColumn& right);

// Whether a row belongs to a table with rules between all its cells: those that part it go on
// through further rows. The boxes of a form have other widths in each row, or stand in pairs.
bool IsRowOfGrid(const Rect& row);

// Whether a rule between them goes on through further rows, as the one beside the names in a table.
bool RuleGoesOn(const TextColumn& left, const TextColumn& right);

// Whether a horizontal rule parts two rows of text.
bool IsRuleBetween(const TextCells& upper, const TextCells& lower);

// Whether one goes across all columns between a row and the next, as below the articles of a
// newspaper. Some columns may end a few lines before it.
bool IsRuleAcross(std::span<const TextCells> rows, size_t upper);

// Whether the frame of one box ends there and that of another begins, as those of a form do.
bool AreFramedApart(std::span<const TextCells> rows, size_t upper);

// Whether such rules go on from one text to the other, with a few lines between them: those of a
// table, or of a form with its boxes.
bool AreInRuledRows(const TextColumn& left, const TextColumn& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_COLUMN_RULES_H_
