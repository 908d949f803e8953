#include "ipcore/ip_trig.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

constexpr int32_t kRightAngle = kIpFullTurn / 4;
constexpr int32_t kNoAngle = kIpFullTurn + 1;

// Brings the product of two fractions back to a fraction. The division truncates toward zero, so
// negative products round differently from positive ones; results depend on it.
constexpr int32_t Reduce(int32_t product) {
  return (product + kIpOne / 2) / kIpOne;
}

// The arctangent of a ratio from 0 to 1, in radians scaled by 2^30. Near 1 the series around 0
// converges too slowly; there it is developed around 25601 / 32768 instead.
int32_t ArcTangent(int32_t q) {
  if (q >= 16696) {
    const int32_t u = q - 25601;
    const int32_t u2 = Reduce(u * u);
    return 2174 * Reduce(u2 * u) + 1483 * Reduce(u2 * u2) + 20348 * u - 9872 * u2 + 712179712;
  }
  const int32_t q2 = Reduce(q * q);
  const int32_t q3 = Reduce(q2 * q);
  const int32_t q5 = Reduce(q3 * q2);
  const int32_t q7 = Reduce(q5 * q2);
  return -10923 * q3 - 4681 * q7 + 6554 * q5 + q * kIpOne;
}

}  // namespace

IpStatus IpSinQ15(IpContext*, int32_t angle, int32_t* sine) {
  if (sine == nullptr || angle < -kIpFullTurn || angle > kIpFullTurn) return kIpBadArgument;
  const int32_t size = std::abs(angle);
  const int32_t folded = size > 3 * kRightAngle ? size - kIpFullTurn : size;
  // x runs from -1 at a right angle to +1 at three.
  const int32_t x = 4 * std::abs(folded - kRightAngle) - kIpOne;
  const int32_t x2 = Reduce(x * x);
  const int32_t x3 = Reduce(x2 * x);
  const int32_t x5 = Reduce(x3 * x2);
  const int32_t x7 = Reduce(x5 * x2);
  const int32_t value = Reduce(142 * x7 + 21165 * x3 - 51472 * x - 2603 * x5);
  *sine = angle < 0 ? -value : value;
  return kIpOk;
}

IpStatus IpAtan2Q15(IpContext*, int32_t x, int32_t y, int32_t* angle) {
  if (angle == nullptr) return kIpBadArgument;
  *angle = kNoAngle;
  if (std::max(x, y) >= kIpOne || std::min(x, y) <= -kIpOne) return kIpBadArgument;
  *angle = 0;
  if (x == 0 && y == 0) return kIpBadArgument;

  const int32_t width = std::abs(x);
  const int32_t height = std::abs(y);
  const int32_t ratio = std::min(width, height) * kIpOne / std::max(width, height);
  // Radians scaled by 2^30 become units of the full turn: 20861 / 2^17 is 1 / (2 pi).
  const int32_t octant = ((ArcTangent(ratio) + 8192) / 16384 * 20861 + 131072) / 262144;
  const int32_t from_x_axis = height > width ? kRightAngle - octant : octant;
  const int32_t upward = x >= 0 ? from_x_axis : 2 * kRightAngle - from_x_axis;
  *angle = y >= 0 ? upward : -upward;
  return kIpOk;
}

}  // namespace dorvane
