// Notes in the margin: headings, dates or remarks, each beside the paragraph that it belongs to.
// They are read there, not one after the other as the lines of a column.
#ifndef DORVANE_ENGINE_PLAN_SIDE_NOTES_H_
#define DORVANE_ENGINE_PLAN_SIDE_NOTES_H_

#include "engine/plan/text_cells.h"

namespace dorvane {

// The lines of the text at which a note or what follows it begins, but for the first line. None if
// neither side holds notes, or if these are read as well row by row.
TextCells FindNotedLines(const TextColumn& left, const TextColumn& right);

// Dates, times or places at the left of the entries of a CV or a programme, each level with the
// first line of its entry. More white stands above an entry than between its lines.
struct NotedEntries {
  TextCells starts;       // but for the first one; none if these are no entries
  bool are_rows = false;  // notes are single lines or figures: rows are read as well
};
NotedEntries FindNotedEntries(const TextColumn& notes, const TextColumn& text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_SIDE_NOTES_H_
