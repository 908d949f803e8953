// What tells rows of things that belong together, as dates and their entries or names and their
// prices, from columns that only stand beside each other: they keep step. Where the lines of one
// follow each other at uneven distances, those of the other are level with them all the same.
#ifndef DORVANE_ENGINE_PLAN_ROW_BOND_H_
#define DORVANE_ENGINE_PLAN_ROW_BOND_H_

#include "engine/plan/text_cells.h"

namespace dorvane {

enum class RowBond {
  kNone,     // lines stand beside others, but aren't level with them
  kUnknown,  // all lines follow each other at one distance, or there are too few
  kSure,
  kEachLine,  // each line of one has its own of the other, too, or each cell of several lines
};

RowBond RowBondOf(const TextColumn& a, const TextColumn& b);

// Dates, times or places at the left of the entries of a CV or a programme, each level with the
// first line of its entry. Larger ones may all stand a little lower. More white stands above an
// entry than between its lines.
struct NotedEntries {
  TextCells starts;       // but for the first one; none if these are no entries
  bool are_rows = false;  // notes are single lines or figures: rows are read as well
};
NotedEntries FindNotedEntries(const TextColumn& notes, const TextColumn& text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_ROW_BOND_H_
