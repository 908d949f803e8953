/*
 * Runs pairs of resolutions through both functions, among them square pages, faxes and pairs that
 * are refused.
 */
#include "engine/zones/working_resolution.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(WorkingResolution, FollowsThePage) {
  struct Case {
    int32_t x_resolution, y_resolution;
    int32_t x, y;  // 0: the two don't go together
    ReductionShifts zoning;
  };
  // 240 by 300 is taken as 300 both ways and shifted by 2, to 60 by 75. 150 is the lowest of class
  // 200, so 190 by 150 is halved.
  const Case kCases[] = {
      {100, 100, 100, 100, {1, 1}}, {204, 98, 102, 98, {2, 1}}, {98, 204, 98, 102, {1, 2}},
      {200, 200, 100, 100, {2, 2}}, {204, 391, 51, 97, {3, 3}}, {300, 300, 75, 75, {3, 3}},
      {400, 400, 100, 100, {3, 3}}, {600, 600, 75, 75, {4, 4}}, {240, 300, 60, 75, {3, 3}},
      {190, 150, 95, 75, {2, 2}},   {100, 300, 0, 0, {4, 4}},   {300, 600, 75, 150, {3, 3}},
      {300, 900, 0, 0, {4, 4}},
  };
  for (const Case& test : kCases) {
    const auto working = WorkingResolutionOf(test.x_resolution, test.y_resolution);
    EXPECT_EQ(working.has_value(), test.x != 0) << test.x_resolution << ' ' << test.y_resolution;
    if (working) {
      EXPECT_EQ(working->x, test.x);
      EXPECT_EQ(working->y, test.y);
    }
    // Checked for refused pairs too, since zoning has to answer for any page.
    EXPECT_EQ(ZoningReductionShifts(test.x_resolution, test.y_resolution), test.zoning);
  }
}

}  // namespace
}  // namespace dorvane
