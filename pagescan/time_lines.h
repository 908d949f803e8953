// A history or a timetable may have an upright line beside its dates, with a dot for each. The dots
// are read as O, and their pieces as strokes that part the dates from their entries.
#ifndef DORVANE_PAGESCAN_TIME_LINES_H_
#define DORVANE_PAGESCAN_TIME_LINES_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`. Lines and their dots become paper there, and in `picture`, which
// `ink` was made of and which may be that same image. Answers whether there were any.
bool RemoveTimeLines(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_TIME_LINES_H_
