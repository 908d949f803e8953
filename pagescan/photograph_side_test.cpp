#include "pagescan/photograph_side.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

constexpr int32_t kTolerance = 3;

TEST(PhotographSide, FollowsTheEndsOnOneLine) {
  // A cloud in the second strip, a line of text below the third, and a bend in the last.
  const auto side = SideThrough(
      {{50, {300}}, {150, {270}}, {250, {304, 330}}, {350, {306}}, {450, {}}, {550, {314}}},
      kTolerance);
  ASSERT_TRUE(side);
  EXPECT_EQ(side->At(50), 300);
  EXPECT_EQ(side->At(150), 302);
  EXPECT_EQ(side->At(250), 304);
  EXPECT_EQ(side->At(550), 314);
  EXPECT_EQ(side->At(0), 299);
}

TEST(PhotographSide, NeedsMostStrips) {
  EXPECT_FALSE(SideThrough({{50, {300}}, {150, {280}}, {250, {260}}, {350, {260}}, {450, {280}}},
                           kTolerance));
  EXPECT_FALSE(SideThrough({{50, {300}}, {150, {}}, {250, {}}, {350, {300}}}, kTolerance));
  EXPECT_FALSE(SideThrough({}, kTolerance));
}

}  // namespace
}  // namespace dorvane
