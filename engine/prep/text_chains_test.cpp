/*
 * Sets equal boxes in a row that climbs or falls by a given slope and expects ChainLineFit to take
 * either all of them as letters or none.
 */
#include "engine/prep/text_chains.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Where lines of an open book are steep, whole words are. A few steep pieces are anything.
TEST(TextChains, LinesMayBeSteepWhereTheyAreLong) {
  struct Case {
    int letters;
    double slope;
    bool is_line;
  };
  // Twelve letters may reach a slope of 0.25, so 0.2 passes and 0.4 fails. For four the limit is
  // 0.125.
  const Case cases[] = {{12, 0, true},    {12, 0.2, true}, {12, -0.2, true},
                        {12, 0.4, false}, {4, 0, true},    {4, 0.2, false}};
  for (const auto& [letters, slope, is_line] : cases) {
    std::vector<CcrObject> boxes;
    for (int i = 0; i < letters; ++i) {
      const int32_t left = 500 + 28 * i, top = 500 + static_cast<int32_t>(slope * 28 * i);
      CcrObject& letter = boxes.emplace_back();
      letter.box = {left, top, left + 19, top + 24};
      // Two runs in each of 25 rows, far from the 200 above which a piece counts as frayed.
      letter.run_count = 50;
    }
    PageRecord page;
    page.x_resolution = page.y_resolution = 300;
    const auto groups = ChainLineFit(boxes, page);
    ASSERT_TRUE(groups);
    EXPECT_EQ(std::ssize(groups->fitted), is_line ? letters : 0) << letters << ' ' << slope;
  }
}

}  // namespace
}  // namespace dorvane
