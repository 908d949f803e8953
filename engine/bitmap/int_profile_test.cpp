/*
 * Checks the peak search on a fixed profile, and the two passes of the valley depths against a
 * direct walk from each value. The random profiles come from a fixed seed, so a failure repeats.
 */
#include "engine/bitmap/int_profile.h"

#include <gtest/gtest.h>

#include <random>

namespace dorvane {
namespace {

TEST(IntProfile, FindsTheFirstOfEqualPeaks) {
  // The larger values at both ends lie outside the range searched, so a search that ignored its
  // limits would fail.
  const IntProfile profile = {9, 2, 7, 1, 7, 1, 8};
  EXPECT_EQ(IntProfileFindPeak(profile, 1, 5, PeakKind::kGreatest), 2u);
  EXPECT_EQ(IntProfileFindPeak(profile, 1, 5, PeakKind::kLeast), 3u);
  EXPECT_EQ(IntProfileFindPeak(profile, 6, 6, PeakKind::kLeast), 6u);
  EXPECT_EQ(IntProfileFindPeak(profile, 5, 4, PeakKind::kLeast), 5u);
}

TEST(IntProfile, ValleyDepthsAgreeWithWalkingFromEachValue) {
  // From 10 the step to 12 is allowed, since 96 is at most 100, and 5 lies behind it.
  EXPECT_EQ(ProfileValleyDepths(IntProfile{10, 12, 5}), (IntProfile{5, 7, 0}));
  EXPECT_TRUE(ProfileValleyDepths({}).empty());

  std::mt19937 random(1);
  for (int i = 0; i < 2000; ++i) {
    IntProfile profile(1 + random() % 19);
    for (int32_t& value : profile) value = static_cast<int32_t>(random() % 30);
    const IntProfile depths = ProfileValleyDepths(profile);
    for (int at = 0; at < static_cast<int>(profile.size()); ++at) {
      int32_t lowest = profile[static_cast<size_t>(at)];
      for (const int step : {-1, 1}) {
        for (int x = at + step; x >= 0 && x < static_cast<int>(profile.size()); x += step) {
          const int32_t value = profile[static_cast<size_t>(x)];
          // The same limit as in the code tested, but each step is measured from the value just
          // left, not from the start.
          if (value * 8 > profile[static_cast<size_t>(x - step)] * 10) break;
          lowest = std::min(lowest, value);
        }
      }
      ASSERT_EQ(depths[static_cast<size_t>(at)], profile[static_cast<size_t>(at)] - lowest);
    }
  }
}

}  // namespace
}  // namespace dorvane
