// Dilation and erosion of bordered 1-bit images by a structuring element.
//
// Every pixel outside the source's image counts as white, whatever the margins hold, and only the
// destination's image is written. `width` and `height` count the margins. Source and destination
// are different images.
#ifndef DORVANE_IPCORE_IP_MORPHOLOGY_H_
#define DORVANE_IPCORE_IP_MORPHOLOGY_H_

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"
#include "ipcore/ip_strel.h"

namespace dorvane {

// Black where the element, mirrored at its origin, has a hit on black. Misses have no part in it.
IpStatus IpDilate(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                  int32_t height, const IpStrel& element);

// Black where every hit lies on black and every miss on white.
IpStatus IpErode(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                 int32_t height, const IpStrel& element);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_MORPHOLOGY_H_
