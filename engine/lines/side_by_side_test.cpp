#include "engine/lines/side_by_side.h"

#include <gtest/gtest.h>

#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

void AddRow(FragmentList& letters, const Rect& row, int32_t width) {
  for (int32_t x = row.left; x + width <= row.right; x += width + 4) {
    letters.push_back(testkit::Solid({x, row.top, x + width, row.bottom}));
  }
}

// A large word beside two lines of small ones, close below a line of figures and above another.
TEST(SideBySide, LeavesFullStopsToTheLineAbove) {
  FragmentList letters;
  AddRow(letters, {100, 100, 900, 130}, 20);
  AddRow(letters, {100, 133, 300, 200}, 50);
  AddRow(letters, {600, 133, 900, 158}, 16);
  AddRow(letters, {600, 172, 900, 200}, 16);
  AddRow(letters, {100, 204, 900, 234}, 20);
  const EngineVector<SideBySide> found = FindSidesBySide(letters, LineBuildParamsFor(300, 300));
  ASSERT_EQ(found.size(), 1u);
  constexpr int32_t kMiddleOfComma = 131;
  EXPECT_GT(found[0].rows.top, kMiddleOfComma);
  EXPECT_LE(found[0].rows.top, 133);
  EXPECT_GE(found[0].rows.bottom, 200);
  EXPECT_LT(found[0].rows.bottom, 204);
}

// The large word ends just below the top of the second small line, which leaves no white row.
TEST(SideBySide, LargeTypeNeedsLittleOfTheSecondLine) {
  FragmentList letters;
  AddRow(letters, {100, 186, 500, 251}, 50);
  AddRow(letters, {800, 194, 1100, 227}, 16);
  AddRow(letters, {800, 244, 1100, 276}, 16);
  EXPECT_EQ(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).size(), 1u);
}

// The name of a row stands beside the middle of two amounts, and reaches little into either.
TEST(SideBySide, ALineMayStandBetweenTwoOthers) {
  FragmentList letters;
  AddRow(letters, {100, 125, 400, 159}, 20);
  AddRow(letters, {800, 100, 1100, 132}, 20);
  AddRow(letters, {800, 152, 1100, 184}, 20);
  EXPECT_EQ(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).size(), 1u);
}

// The gap is no wider than a blank of the large type, but no blank of the small one. An initial
// stands nearer, and the dots of a colon are no lines.
TEST(SideBySide, SmallTypeMayStandNearLargeType) {
  const auto find = [](int32_t gap, int32_t small_letters) {
    FragmentList letters;
    AddRow(letters, {100, 100, 160, 200}, 50);
    const int32_t left = 150 + gap, right = left + 20 * small_letters;
    AddRow(letters, {left, 110, right, 135}, 16);
    AddRow(letters, {left, 160, right, 185}, 16);
    return FindSidesBySide(letters, LineBuildParamsFor(300, 300)).size();
  };
  EXPECT_EQ(find(40, 10), 1u);
  EXPECT_EQ(find(12, 10), 0u);
  EXPECT_EQ(find(40, 1), 0u);
}

// The widest gap is one between the fields of a form, whose rows go on behind it.
TEST(SideBySide, StandAtAnyGap) {
  FragmentList letters;
  AddRow(letters, {100, 100, 300, 130}, 20);
  AddRow(letters, {900, 100, 1100, 130}, 20);
  AddRow(letters, {100, 140, 300, 190}, 30);
  AddRow(letters, {900, 140, 1100, 190}, 30);
  for (const int32_t top : {100, 125, 150, 175}) {
    AddRow(letters, {1300, top, 1500, top + 20}, 14);
  }
  const EngineVector<SideBySide> found = FindSidesBySide(letters, LineBuildParamsFor(300, 300));
  ASSERT_EQ(found.size(), 1u);
  EXPECT_GT(found[0].column, 1100);
  EXPECT_LT(found[0].column, 1300);
}

// So do the tails of a table's left column, but its rows go on at the right.
TEST(SideBySide, TailsThatReachTheNextRowPartNoTable) {
  FragmentList letters;
  AddRow(letters, {100, 100, 400, 140}, 20);
  AddRow(letters, {800, 100, 1100, 130}, 20);
  AddRow(letters, {100, 145, 400, 175}, 20);
  AddRow(letters, {800, 135, 1100, 175}, 20);
  EXPECT_TRUE(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).empty());
}

// A line that begins with "jury," and goes on with letters as high as the dot.
TEST(SideBySide, DotsOverLettersAreNoLine) {
  FragmentList letters;
  letters.push_back(testkit::Solid({100, 100, 112, 114}));
  AddRow(letters, {100, 122, 240, 180}, 30);
  AddRow(letters, {400, 100, 1100, 160}, 30);
  EXPECT_TRUE(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).empty());
}

// A worn 2 whose foot has come off, in a cell of its own. Two figures leave more white.
TEST(SideBySide, ABrokenFigureIsOneLine) {
  for (const int32_t white : {2, 12}) {
    FragmentList letters;
    AddRow(letters, {100, 100, 400, 150}, 20);
    letters.push_back(testkit::Solid({700, 100, 726, 137 - white}));
    letters.push_back(testkit::Solid({698, 138, 727, 150}));
    EXPECT_EQ(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).size(), white == 2 ? 0u : 1u);
  }
}

TEST(SideBySide, PiecesOfRulesJoinNoLines) {
  FragmentList letters;
  AddRow(letters, {100, 100, 400, 130}, 20);
  AddRow(letters, {100, 150, 400, 180}, 20);
  letters.push_back(testkit::Solid({700, 100, 702, 180}));
  EXPECT_TRUE(FindSidesBySide(letters, LineBuildParamsFor(300, 300)).empty());
}

}  // namespace
}  // namespace dorvane
