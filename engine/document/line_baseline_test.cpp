/*
 * Checks fitted baselines against known rows, first for letters set along a given slope, then for
 * sums too large for 32 bits.
 */
#include "engine/document/line_baseline.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(LineBaseline, FollowsTheFeetOfTheLetters) {
  const Rect line = {300, 1000, 2300, 1060};
  const struct {
    const char* what;
    int letters;
    // Rows grow downwards, so -50 rises by one row in 50 columns. Column 200 lies 100 before the
    // first letter, hence 1050 + 2.
    int slope_divisor;  // 0: level
    int expected;       // at column 200
  } cases[] = {
      {"none", 0, 0, 1060},      {"few", 5, 0, 1050},       {"level", 30, 0, 1050},
      {"rising", 30, -50, 1052}, {"sinking", 30, 50, 1048}, {"long", 300, 100, 1049},
  };
  for (const auto& c : cases) {
    BaselineSamples samples;
    for (int i = 0; i < c.letters; ++i) {
      const int x = 300 + 2000 * i / c.letters;
      const int drop = c.slope_divisor == 0 ? 0 : (x - 300) / c.slope_divisor;
      samples.Add(x, 1050 + drop);
    }
    EXPECT_NEAR(samples.RowAt(200, line), c.expected, 1) << c.what;
  }
}

// Two heaps of letters at the ends of a wide line at 600 dpi.
TEST(LineBaseline, WideLinesDoNotOverflow) {
  // All 17 samples are summed, and n * sum_xx comes to about 2.45 billion, past the range of
  // int32_t.
  BaselineSamples samples;
  for (int i = 0; i < 11; ++i) samples.Add(10 + i, 80);
  for (int i = 0; i < 6; ++i) samples.Add(4900 + i, 80);
  EXPECT_EQ(samples.RowAt(0, {0, 0, 5000, 100}), 80);
}

}  // namespace
}  // namespace dorvane
