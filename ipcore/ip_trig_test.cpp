/*
 * Pins the integer sine and angle functions to exact results, then sweeps the circle and compares
 * both with the floating-point functions of the standard library.
 */
#include "ipcore/ip_trig.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <numbers>

namespace dorvane {
namespace {

TEST(IpTrig, SinesAreExactToTheUnit) {
  // The peak is 32769: Reduce turns -32768 * 32768 into -32767, and this error, carried through
  // x3, x5 and x7, adds 16385 to the sum, enough for one unit more.
  const struct {
    int32_t angle, sine;
  } cases[] = {{0, 0},     {2048, 12540},   {4096, 23171}, {8192, 32769},
               {16384, 0}, {24576, -32767}, {32768, 0},    {-4096, -23171}};
  for (const auto& c : cases) {
    int32_t sine = 99;
    EXPECT_EQ(IpSinQ15(nullptr, c.angle, &sine), kIpOk);
    EXPECT_EQ(sine, c.sine) << c.angle;
  }
  int32_t sine = 99;
  // INT_MIN must be refused before std::abs, which cannot represent its result.
  for (const int32_t angle : {32769, -32769, INT_MIN, INT_MAX}) {
    EXPECT_EQ(IpSinQ15(nullptr, angle, &sine), kIpBadArgument);
  }
  EXPECT_EQ(sine, 99);
}

TEST(IpTrig, AnglesAreExactToTheUnit) {
  // The vectors (30000, 10000) and (10000, 30000) share the octant value 1678; the steeper one
  // becomes 8192 - 1678 = 6514.
  const struct {
    int32_t x, y, angle;
    IpStatus status;
  } cases[] = {{1000, 0, 0, kIpOk},
               {1000, 1000, 4096, kIpOk},
               {0, 1000, 8192, kIpOk},
               {-1000, 0, 16384, kIpOk},
               {-1000, -1000, -12288, kIpOk},
               {1000, -1000, -4096, kIpOk},
               {30000, 10000, 1678, kIpOk},
               {10000, 30000, 6514, kIpOk},
               {0, 0, 0, kIpBadArgument},
               {32768, 1, 32769, kIpBadArgument},
               {1, INT_MIN, 32769, kIpBadArgument}};
  for (const auto& c : cases) {
    int32_t angle = 99;
    EXPECT_EQ(IpAtan2Q15(nullptr, c.x, c.y, &angle), c.status);
    EXPECT_EQ(angle, c.angle) << c.x << ", " << c.y;
  }
}

TEST(IpTrig, BothStayNearTheTrueValue) {
  const double turn = 2 * std::numbers::pi / kIpFullTurn;
  for (int32_t angle = -kIpFullTurn; angle <= kIpFullTurn; angle += 7) {
    int32_t sine = 0;
    ASSERT_EQ(IpSinQ15(nullptr, angle, &sine), kIpOk);
    ASSERT_NEAR(sine, kIpOne * std::sin(angle * turn), 4) << angle;
    const auto x = static_cast<int32_t>(std::lround(30000 * std::cos(angle * turn)));
    const auto y = static_cast<int32_t>(std::lround(30000 * std::sin(angle * turn)));
    int32_t found = 0;
    ASSERT_EQ(IpAtan2Q15(nullptr, x, y, &found), kIpOk);
    // The true angle is taken from the rounded x and y, so their rounding does not count as an
    // error.
    ASSERT_NEAR(std::remainder(found - std::atan2(y, x) / turn, kIpFullTurn), 0, 2) << angle;
  }
}

}  // namespace
}  // namespace dorvane
