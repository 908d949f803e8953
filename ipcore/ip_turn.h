// Half turn and quarter turns of bordered images of 1, 2, 4 or 8 bits a pixel. Filters that work
// along rows reach columns by a quarter turn, the filter, and the quarter turn back.
//
// `width` and `height` are the source's and count the margins. The destination of a quarter turn
// has them swapped; it is written in whole words, so that up to 31 columns of its right margin
// take what lies in the source's top or bottom margin: white, as long as margins are kept clear.
//
// kIpBadDepth for any other depth; kIpCancelled when the progress callback ends the operation, with
// the destination partly written.
#ifndef DORVANE_IPCORE_IP_TURN_H_
#define DORVANE_IPCORE_IP_TURN_H_

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// The only turn whose source and destination may be the same image; it then needs work memory.
IpStatus IpRotate180(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                     int32_t height, int depth = 1);

// Counter-clockwise: the source's right column becomes the top row.
IpStatus IpRotate90Ccw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                       int32_t height, int depth = 1);

// Clockwise: the source's left column becomes the top row.
IpStatus IpRotate90Cw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                      int32_t height, int depth = 1);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_TURN_H_
