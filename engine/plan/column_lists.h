// Columns of short lines side by side: those of a table, or of a list that goes on in the next one.
#ifndef DORVANE_ENGINE_PLAN_COLUMN_LISTS_H_
#define DORVANE_ENGINE_PLAN_COLUMN_LISTS_H_

#include <cstddef>
#include <span>

#include "engine/plan/text_cells.h"

namespace dorvane {

// An index, or another list that is in order. The cells of a table hardly have subentries in all
// columns. Lines that go on with an entry tell nothing about the order. They are indented, or come
// after a full line.
bool AreOneList(std::span<const TextColumn* const> columns);

// A column in which few rows have an entry tells nothing about its kind.
bool IsSparse(const TextColumn& column, const EngineVector<TextColumn>& columns);

// A long table may go on beside itself, as a list of names and numbers does. Then its columns
// repeat. At the end of the page a few may be missing, or have become one. Answers how many there
// are before that.
size_t PeriodOf(std::span<const TextColumn> table);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_COLUMN_LISTS_H_
