// Text that stands beside other text without sharing its rows: a name in large type with an address
// of three small lines at its right, or columns whose lines are set at different heights. Line
// building looks at rows, where one side fills the gaps between the lines of the other; so each
// side is taken out and searched by itself.
#ifndef DORVANE_ENGINE_LINES_SIDE_BY_SIDE_H_
#define DORVANE_ENGINE_LINES_SIDE_BY_SIDE_H_

#include <cstdint>

#include "engine/lines/line_builder.h"

namespace dorvane {

struct SideBySide {
  RowRange rows;       // deskewed; the middle of nothing else lies in them
  int32_t column = 0;  // between the two sides
};

// From top to bottom. Where the lines of both sides share their rows, as in a table, there are
// none.
EngineVector<SideBySide> FindSidesBySide(const FragmentList& fragments,
                                         const LineBuildParams& params);

// The cells of a table's row stand beside the middle of one that has two lines, and may be taken
// for the first of these. Moves the fragments of such a line out of it, each row into a list of its
// own. Of other lines there are none.
EngineVector<FragmentList> TakeRowsApart(LineRecord& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_SIDE_BY_SIDE_H_
