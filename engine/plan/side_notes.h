// Notes in the margin: headings, dates or remarks, each beside the paragraph that it belongs to.
// They are read there, not one after the other as the lines of a column.
#ifndef DORVANE_ENGINE_PLAN_SIDE_NOTES_H_
#define DORVANE_ENGINE_PLAN_SIDE_NOTES_H_

#include "engine/plan/text_cells.h"

namespace dorvane {

// The lines of the text at which a note or what follows it begins, but for the first line. None if
// neither side holds notes, or if these are read as well row by row.
TextCells FindNotedLines(const TextColumn& left, const TextColumn& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_SIDE_NOTES_H_
