// A filter that turns runs of a chosen length over to the other colour: white gaps are closed,
// short black strokes removed, along the rows of a bordered 1-bit image.
#ifndef DORVANE_IPCORE_IP_RUN_FILTER_H_
#define DORVANE_IPCORE_IP_RUN_FILTER_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

struct IpRunSelection {
  bool ink = false;  // black runs; otherwise white ones
  // The colour beyond both ends of each row. Runs of that colour go on there without end and are
  // longer than any limit.
  bool outside_ink = false;
  int32_t least = 1, greatest = 1;  // length, both included
  bool in_range = true;             // false selects the runs outside the range instead
};

// The destination's image becomes the source's with the selected runs in the other colour; both
// may be the same. `full_width` and `full_height` count the margins, which must be clear.
IpStatus IpEncodeRowRuns(IpContext* context, IpRows destination, IpSourceRows source,
                         int32_t full_width, int32_t full_height, const IpRunSelection& selection);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_RUN_FILTER_H_
