// Seed fills: a seed grows inside a mask until it has taken every mask pixel that it reaches.
// Reconstruction and the filling of holes are made of them.
//
// All images are bordered and of one size; `full_width` and `full_height` count the margins, which
// must be clear. The destination becomes the filled seed; both may be the same image.
#ifndef DORVANE_IPCORE_IP_SEED_FILL_H_
#define DORVANE_IPCORE_IP_SEED_FILL_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// One pass down and one up, through neighbours with a common side (4) or also a common corner (8).
// That settles most shapes; those that wind to and fro need further calls with the destination as
// the seed. `written` is the number of words that grew: 0 when there was nothing left to do.
//
// The first call clips the seed to the mask; later ones find it inside.
IpStatus IpSeedFill4(IpContext* context, IpRows destination, IpSourceRows seed, IpSourceRows mask,
                     int32_t full_width, int32_t full_height, bool first_call, uint32_t* written);
IpStatus IpSeedFill8(IpContext* context, IpRows destination, IpSourceRows seed, IpSourceRows mask,
                     int32_t full_width, int32_t full_height, bool first_call, uint32_t* written);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_SEED_FILL_H_
