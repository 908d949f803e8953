// Fixed-point sines and angles. A full turn has kIpFullTurn units and a sine is a fraction of
// kIpOne. Both are computed from integers alone, so that every machine gets the same result to
// the unit; the polynomials may miss the true value by a unit or two.
#ifndef DORVANE_IPCORE_IP_TRIG_H_
#define DORVANE_IPCORE_IP_TRIG_H_

#include <cstdint>

#include "ipcore/ip_context.h"

namespace dorvane {

inline constexpr int32_t kIpFullTurn = 32768;
inline constexpr int32_t kIpOne = 32768;

// kIpBadArgument, and nothing written, for an angle of more than a full turn either way.
IpStatus IpSinQ15(IpContext* context, int32_t angle, int32_t* sine);

// The angle of the vector (x, y), counter-clockwise from the positive x axis, from minus to plus
// half a turn. kIpBadArgument with the angle 0 for the null vector, and with 32769 when a
// coordinate is not between -32768 and 32768.
IpStatus IpAtan2Q15(IpContext* context, int32_t x, int32_t y, int32_t* angle);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_TRIG_H_
