// Dilation and erosion of bordered 1-bit images by a structuring element, and the clearing of row
// ends that scaling and rotation share with them.
//
// Every pixel outside the source's image counts as white, whatever the margins hold, and only the
// destination's image is written. `width` and `height` count the margins. Source and destination
// are different images.
#ifndef DORVANE_IPCORE_IP_MORPHOLOGY_H_
#define DORVANE_IPCORE_IP_MORPHOLOGY_H_

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"
#include "ipcore/ip_strel_arena.h"

namespace dorvane {

// Black where the element, mirrored at its origin, has a hit on black. Misses have no part in it.
IpStatus IpDilate(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                  int32_t height, const IpStrel& element);

// Black where every hit lies on black and every miss on white.
IpStatus IpErode(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                 int32_t height, const IpStrel& element);

// Clears the bits after the last of `width` pixels in the word that holds it, in every row.
IpStatus IpClearRowPadding(IpContext* context, IpRows rows, int32_t width, int32_t row_count,
                           int depth = 1);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_MORPHOLOGY_H_
