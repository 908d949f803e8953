// Short lines of text that run up or down beside those of the page: the headings of narrow columns,
// the axes of charts, the credits of photographs, the strips to tear off below a notice. Read along
// the page's rows they are gibberish, strewn among its lines.
#ifndef DORVANE_PAGESCAN_UPRIGHT_LINES_H_
#define DORVANE_PAGESCAN_UPRIGHT_LINES_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of the ink of a page whose own lines run along its rows. What is found becomes
// paper there, and in the evenly lit picture if there is one. Answers whether there were so many,
// or so long ones, that readers will miss them.
bool RemoveUprightLines(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_UPRIGHT_LINES_H_
