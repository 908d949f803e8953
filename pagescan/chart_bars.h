// The bars of a chart hide its labels: they make a picture of all that stands among them. So do
// bands between lines of text.
#ifndef DORVANE_PAGESCAN_CHART_BARS_H_
#define DORVANE_PAGESCAN_CHART_BARS_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Takes bars that stand on one line, or begin at one, with what is left of the grid between them,
// and long bands from the ink and from the picture that it was made of, which may be that same
// image.
void RemoveChartBars(Pix* ink, Pix* picture);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_CHART_BARS_H_
