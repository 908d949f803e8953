/*
 * Checks the neighbour pass against a plain comparison of all pairs on 60 random pages of 50
 * regions each. Stats and extents are collected before the pass, and its upper neighbours must
 * then match the expected ones in order as well as content. The fixed seed makes a failing round
 * repeatable.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// What the sweep finds is what comparing every pair with all text between them finds.
TEST(LayoutNeighbours, TheSweepAgreesWithEveryPair) {
  std::mt19937 random(1);
  const auto up_to = [&random](int most) { return static_cast<int32_t>(random() % (most + 1)); };
  for (int round = 0; round < 60; ++round) {
    SCOPED_TRACE(round);
    LaPage page(2100, 2970, nullptr);
    const int32_t size = 20 + up_to(900);
    for (uint32_t id = 1; id <= 50; ++id) {
      // There are just 61 possible tops, from 0 to 2700, so regions that start level with each
      // other turn up too.
      const int32_t left = up_to(2000), top = up_to(60) * 45;
      const Rect box = {left, top, left + up_to(size), top + up_to(size)};
      LATextRgn& text = page.regions.texts.New(id, box, LaTextAttributes{.lines = 2});
      text.group = up_to(1);
      // About one region in ten is set apart, to mix other text in with the body text.
      if (up_to(9) == 0) text.SetApart(LaReason::kInset);
      if (text.aux) text.aux->join = up_to(1) == 0;
    }
    LaStatsCollect(page);
    LaExtentsAll(page);
    LaNeighbourPass(page);
    for (LATextRgn& below : page.regions.texts) {
      if (!below.IsBodyText()) continue;
      LaTextList expected;
      for (LATextRgn& above : page.regions.texts) {
        if (above.IsBodyText() && above.group == below.group && LaAbove(page, above, below, true) &&
            LaAbove(page, above, below, false, {.text = true})) {
          expected.push_back(&above);
        }
      }
      EXPECT_EQ(below.place->upper, expected) << below.id;
    }
  }
}

}  // namespace
}  // namespace dorvane
