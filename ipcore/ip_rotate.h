// Rotation of a page by a small angle, in place, to level its lines once their skew is known.
//
// A small turn is two shears at once: every column takes its pixels from a row a little further
// up or down, every row from columns a little further left or right. The centre stays where it is,
// and what comes from outside the image is white: 0 at one bit a pixel, all ones at more.
#ifndef DORVANE_IPCORE_IP_ROTATE_H_
#define DORVANE_IPCORE_IP_ROTATE_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

inline constexpr int32_t kIpMaxRotation = 910;  // about 10 degrees

// Turns clockwise for a positive angle (in units of IpSinQ15), with 1, 2, 4 or 8 bits a pixel.
// Pixels need not be square: the resolutions say how much higher than wide they are. Nothing
// outside the image is read or written.
//
// With connect_strokes, pixels that would break a slanting stroke apart are taken from one column
// further left.
//
// A cancelled rotation leaves the image partly turned. Any other failure leaves it as it was, and
// so does an angle too small to move a pixel.
IpStatus IpRotate(IpContext* context, IpRows image, int32_t width, int32_t height, int32_t angle,
                  int depth, bool connect_strokes, int x_resolution, int y_resolution);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_ROTATE_H_
