// Horizontal reduction of 1-bit rows in which no ink gets lost.
#ifndef DORVANE_IPCORE_IP_SUBSAMPLE_H_
#define DORVANE_IPCORE_IP_SUBSAMPLE_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// Each of the `pixel_count` pixels of a destination row is black when any of its `factor` source
// pixels is: 2, 4, 8, 16 or 32 of them. Neither image has margins. The rest of a row's last word
// becomes white.
IpStatus IpSubsample2(IpContext* context, IpRows destination, int32_t pixel_count,
                      int32_t row_count, IpSourceRows source, int factor);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_SUBSAMPLE_H_
