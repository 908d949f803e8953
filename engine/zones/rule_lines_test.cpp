/*
 * Fills the store of rule lines by hand and checks crossings, marks and the half turn at their
 * limits. Lines and page record are shared by the whole process, so the fixture empties both after
 * each test.
 */
#include "engine/zones/rule_lines.h"

#include <gtest/gtest.h>

#include <array>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

class RuleLinesTest : public testing::Test {
 protected:
  ~RuleLinesTest() override {
    RuleLinesFree();
    CurrentPage() = {};
  }
};

TEST_F(RuleLinesTest, VerticalLinesCrossTheRowsBetweenTheirEnds) {
  EXPECT_TRUE(VRuleCrossings(0, 100).empty());
  RuleLinesVertical() = {{40, 10, 41, 20, 2}, {7, 0, 7, 15, 1}};
  // The row is 14, which both lines cross. The answer is sorted, though the line at 41 was stored
  // first.
  EXPECT_EQ(VRuleCrossings(14, 15), (EngineVector<int32_t>{7, 41}));
  // Row 15 is where the line at 7 ends, and row 10 below is where the other begins; neither counts
  // as a crossing.
  EXPECT_EQ(VRuleCrossings(15, 15), (EngineVector<int32_t>{41}));
  EXPECT_TRUE(VRuleCrossings(20, 20).empty());
  EXPECT_EQ(VRuleCrossings(10, 10), (EngineVector<int32_t>{7}));
}

TEST_F(RuleLinesTest, AnUnderlineMarksTheFirstLineNearIt) {
  // This makes the reach 2 + 1 + 160 / 16 = 13 rows, so underlines at 62 and 63 lie on either side
  // of the limit.
  CurrentPage() = {.y_resolution = 160};
  const RuleLine kLine = {100, 50, 200, 50, 2};
  const struct {
    RuleLine underline;
    bool is_near;
  } kCases[] = {{{150, 62, 160, 62, 1}, true},
                {{150, 63, 160, 63, 1}, false},
                {{200, 50, 260, 50, 1}, false},  // they only touch
                {{199, 50, 260, 50, 1}, true}};
  for (const auto& c : kCases) {
    // Marks stay once set, so every case starts with fresh lines. The second is the same as the
    // first and must still go unmarked.
    RuleLinesHorizontal() = {kLine, kLine};
    RuleLinesMarkNear({&c.underline, 1});
    EXPECT_EQ(RuleLinesHorizontal()[0].underlines_word, c.is_near) << c.underline.y0;
    EXPECT_FALSE(RuleLinesHorizontal()[1].underlines_word);
  }
}

TEST_F(RuleLinesTest, LinesTurnWithThePage) {
  CurrentPage() = {.width = 100, .height = 50};
  RuleLinesHorizontal() = {{10, 5, 30, 6, 2}};
  RuleLinesRotate180();
  const RuleLine& line = RuleLinesHorizontal()[0];
  // 99 - 30 = 69 and 49 - 6 = 43: the old right end is the new left one.
  EXPECT_EQ((std::array{line.x0, line.y0, line.x1, line.y1}), (std::array{69, 43, 89, 44}));
}

}  // namespace
}  // namespace dorvane
