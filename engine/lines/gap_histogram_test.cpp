#include "engine/lines/gap_histogram.h"

#include <gtest/gtest.h>

#include <vector>

namespace dorvane {
namespace {

struct Gaps {
  int32_t width;
  int32_t times;
};

TEST(GapHistogram, FindsTheBorderBetweenLettersAndWords) {
  struct Case {
    std::vector<Gaps> gaps;
    int32_t least, most;
  };
  const Case kCases[] = {
      {{{2, 9}, {3, 20}, {4, 7}, {5, 3}, {14, 5}, {15, 6}, {17, 2}}, 5, 13},  // 10 points, 300 dpi
      {{{0, 30}, {1, 12}, {2, 4}, {11, 5}, {12, 4}}, 2, 10},                  // tight
      {{{6, 8}, {8, 12}, {10, 6}, {30, 4}, {34, 3}}, 10, 29},                 // a heading
      {{{2, 9}, {3, 20}, {4, 7}}, 5, 5},    // one word: beyond all of its gaps
      {{{50, 1}}, 10, 10},                  // two words of one fragment each
      {{{-3, 4}, {2, 5}, {500, 2}}, 3, 89}  // what is outside counts at the ends
  };
  for (const Case& test : kCases) {
    GapHistogram histogram;
    for (const Gaps& gaps : test.gaps) histogram.Count(gaps.width, gaps.times);
    EXPECT_GE(histogram.Threshold(), test.least) << test.gaps[0].width;
    EXPECT_LE(histogram.Threshold(), test.most) << test.gaps[0].width;
  }
}

}  // namespace
}  // namespace dorvane
