// What lies around a place that looks like a sheet: the grain of a table, the rest of the sheet, or
// the page that a box stands on.
#ifndef DORVANE_PAGESCAN_SHEET_SURROUNDINGS_H_
#define DORVANE_PAGESCAN_SHEET_SURROUNDINGS_H_

#include <optional>

#include "pagescan/sheet_squares.h"
#include "pictures/picture_map.h"
#include "pictures/pix_pointer.h"

namespace dorvane {

// Text beside a box is part of the page that the box belongs to. A newspaper or a keyboard that
// goes on beneath a sheet is not.
bool HasPrintBeside(const SheetSquares& small, const PictureCorners& corners);

// A dark panel at a side of the sheet looks like the table. The sheet has it as far as it has light
// print. Nothing where the rest of the print is dark: then the place is a box on a page.
std::optional<PictureCorners> WithDarkPanels(const SheetSquares& small,
                                             const PictureCorners& corners);

// How much of the sheet's margin has print, or whatever else `contrast` tells.
double PrintInMargin(Pix* contrast, const PictureCorners& corners);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_SHEET_SURROUNDINGS_H_
