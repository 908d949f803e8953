// Maps made from 1-bit images: how long the black run through each pixel is, where one such map
// outweighs another (the page masks tell strokes from solid areas that way), and grey pictures
// reduced from black and white ones.
//
// All images are bordered. `full_width` and `full_height` count the borders, which are neither
// read nor written. A map has 8 bits a pixel, a grey picture 4: 0 is black and 15 white.
#ifndef DORVANE_IPCORE_IP_RUN_MAPS_H_
#define DORVANE_IPCORE_IP_RUN_MAPS_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// Each black pixel gets the length of the horizontal or vertical black run it belongs to, at most
// 255, and each white one 0.
IpStatus IpRowRunLengthMap(IpContext* context, IpSourceRows source, int32_t full_width,
                           int32_t full_height, IpRows map);
IpStatus IpColumnRunLengthMap(IpContext* context, IpSourceRows source, int32_t full_width,
                              int32_t full_height, IpRows map);

// Black where map_b * term_b < map_a * term_a, up to the rounding down of the smaller term's
// share. The terms may not both be 0, and the maps' depth must be 8.
IpStatus IpCompareMapsRatio(IpContext* context, IpSourceRows map_a, uint32_t term_a,
                            IpSourceRows map_b, uint32_t term_b, int32_t full_width,
                            int32_t full_height, int depth, IpRows destination);

// Reduction by 2, 4 and 8 into grey: the white share of each block, rounded down to fifteenths.
// The sizes are the destination's.
IpStatus IpReduceToGrey2(IpContext* context, IpRows destination, int32_t full_width,
                         int32_t full_height, IpSourceRows source);
IpStatus IpReduceToGrey4(IpContext* context, IpRows destination, int32_t full_width,
                         int32_t full_height, IpSourceRows source);
IpStatus IpReduceToGrey8(IpContext* context, IpRows destination, int32_t full_width,
                         int32_t full_height, IpSourceRows source);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_RUN_MAPS_H_
