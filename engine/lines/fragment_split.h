// Taking a fragment apart, and measuring it, run by run.
#ifndef DORVANE_ENGINE_LINES_FRAGMENT_SPLIT_H_
#define DORVANE_ENGINE_LINES_FRAGMENT_SPLIT_H_

#include <cstdint>

#include "engine/fragments/fragment_containers.h"
#include "engine/lines/row_range.h"
#include "ipcore/ip_components.h"

namespace dorvane {

// Adds the pieces down to `row`, a row of the page, to `upper` and the others to `lower`. Pieces
// take over the row offset. The fragment itself stays as it is.
void FragmentSplitRows(Fragment& fragment, FragmentList& upper, FragmentList& lower, int32_t row,
                       IpConnectivity connectivity = IpConnectivity::kEight);

// The connected parts of the fragment's runs of at least that many pixels, within the rows.
FragmentVector FragmentExtractLongRuns(Fragment& fragment, RowRange rows, int32_t least_length);

// The square of the distance from a point to the fragment's ink. Any answer above `limit` may stand
// for any other; so may any up to `good_enough`.
int64_t FragmentPointDistance(Fragment& fragment, int32_t x, int32_t y, int64_t good_enough,
                              int64_t limit);

// Mean lengths: of the runs, less one, and of the gaps between runs of a row. 0 where no more than
// `limit` were counted.
struct FragmentRuns {
  int32_t run = 0;
  int32_t gap = 0;
};
FragmentRuns FragmentRunStats(Fragment& fragment, int32_t limit);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_FRAGMENT_SPLIT_H_
