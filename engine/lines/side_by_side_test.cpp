#include "engine/lines/side_by_side.h"

#include <gtest/gtest.h>

#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

// A large word beside two lines of small ones, close below a line of figures and above another.
TEST(SideBySide, LeavesFullStopsToTheLineAbove) {
  FragmentList letters;
  const auto add_row = [&letters](const Rect& row, int32_t width) {
    for (int32_t x = row.left; x + width <= row.right; x += width + 4) {
      letters.push_back(testkit::Solid({x, row.top, x + width, row.bottom}));
    }
  };
  add_row({100, 100, 900, 130}, 20);
  add_row({100, 133, 300, 200}, 50);
  add_row({600, 133, 900, 158}, 16);
  add_row({600, 172, 900, 200}, 16);
  add_row({100, 204, 900, 234}, 20);
  const EngineVector<SideBySide> found = FindSidesBySide(letters, LineBuildParamsFor(300, 300));
  ASSERT_EQ(found.size(), 1u);
  constexpr int32_t kMiddleOfComma = 131;
  EXPECT_GT(found[0].rows.top, kMiddleOfComma);
  EXPECT_LE(found[0].rows.top, 133);
  EXPECT_GE(found[0].rows.bottom, 200);
  EXPECT_LT(found[0].rows.bottom, 204);
}

}  // namespace
}  // namespace dorvane
