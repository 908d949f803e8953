// Programmes and timetables may have a pale or thick bar between the time and the text of each row.
// It ends with the row, and would be read as a letter or a figure: an l, an I or a 1.
#ifndef DORVANE_PAGESCAN_ROW_BARS_H_
#define DORVANE_PAGESCAN_ROW_BARS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, and `text_height` is that of its text, in pixels, or 0. Bars that
// stand straight above one another become paper there and in the evenly lit picture, whether they
// are solid or dashed. Thin ones as dark as the text were typed with it, and stay.
void RemoveRowBars(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_ROW_BARS_H_
