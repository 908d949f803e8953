#include "engine/lines/line_course.h"

#include <gtest/gtest.h>

#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

using testkit::Solid;

// Lines of letters, each letter as many rows below its line's first row as `sag` says of its
// column.
template <typename Sag>
FragmentVector Text(int line_count, int letter_count, Sag sag) {
  FragmentVector fragments;
  for (int line = 0; line < line_count; ++line) {
    for (int i = 0; i < letter_count; ++i) {
      const int32_t left = 100 + 30 * i;
      const auto top = static_cast<int32_t>(500 + 60 * line + sag(left + 10));
      fragments.push_back(Solid({left, top, left + 19, top + 24}));
    }
  }
  return fragments;
}

FragmentVector RisingText(double degrees, int line_count, int letter_count) {
  return Text(line_count, letter_count,
              [slope = TangentOf(degrees)](int32_t column) { return -column * slope; });
}

TEST(LineCourse, IsFoundWhereFragmentsTellIt) {
  struct Case {
    double degrees;
    int lines, letters;
    double expected;
  };
  const Case kCases[] = {
      {0, 10, 50, 0}, {1.5, 10, 50, 1.5},   {-1.5, 10, 50, -1.5},
      {3, 10, 50, 3}, {-0.2, 10, 50, -0.2}, {9, 10, 50, 0},  // nobody scans like that
      {3, 1, 49, 0},                                         // too few to tell
      {3, 2, 50, 0},  {-3, 2, 50, -3},                       // few: only falling text is believed
  };
  for (const Case& test : kCases) {
    const LevelShift course = CourseOfFragments(RisingText(test.degrees, test.lines, test.letters));
    EXPECT_NEAR(course.slope, TangentOf(test.expected), 0.002) << test.degrees << ' ' << test.lines;
    EXPECT_EQ(course.bend, 0);
  }
}

// The lines of an open book hang lower at one end or at both, by more than a line.
TEST(LineCourse, PutsLinesOntoTheirOwnRows) {
  const auto bent = [](double left, double right, double degrees) {
    return [=](int32_t column) {
      const double distance = (column - 1100) / 1000.0;
      return (distance < 0 ? left : right) * distance * distance - column * TangentOf(degrees);
    };
  };
  struct Case {
    const char* what;
    FragmentVector text;
  } const cases[] = {{"rising", RisingText(2, 20, 67)},
                     {"falling", RisingText(-2, 20, 67)},
                     {"both ends low", Text(20, 67, bent(100, 100, 0))},
                     {"both ends high", Text(20, 67, bent(-100, -100, 0))},
                     {"right end low", Text(20, 67, bent(0, 100, 0))},
                     {"both ends low, askew", Text(20, 67, bent(100, 100, 1))}};
  for (const auto& [what, text] : cases) {
    FragmentList fragments(text.begin(), text.end());
    const RowRange rows = DeskewFragments(fragments, CourseOfFragments(text));
    EXPECT_EQ(rows, DeskewedRows(fragments)) << what;
    EXPECT_GE(rows.top, 1) << what;
    EXPECT_LE(rows.Height(), 19 * 60 + 25 + 12) << what << ": some letters left their lines";
  }
}

// On the slope that puts each name beside the figures of the next row, all rows are as full.
TEST(LineCourse, PutsFiguresBesideTheirOwnNames) {
  for (const double degrees : {1.2, -1.2}) {
    FragmentVector text;
    for (int row = 0; row < 13; ++row) {
      for (const int start : {100, 1150}) {
        for (int i = 0; i < 8; ++i) {
          const int32_t left = start + 16 * i;
          const auto top = static_cast<int32_t>(500 + 36 * row - left * TangentOf(degrees));
          text.push_back(Solid({left, top, left + 12, top + 17}));
        }
      }
    }
    EXPECT_NEAR(CourseOfFragments(text).slope, TangentOf(degrees), 0.004) << degrees;
  }
}

// Bent lines would run through both, but the address would stand askew.
TEST(LineCourse, AnAddressBelowALetterheadBendsNoLines) {
  FragmentVector text;
  const auto add_line = [&text](int32_t left, int32_t top, int letters) {
    for (int i = 0; i < letters; ++i, left += 24) {
      text.push_back(Solid({left, top, left + 18, top + 30}));
    }
  };
  for (const int32_t top : {190, 270, 325, 380, 645}) add_line(185, top, 21);
  for (const int32_t top : {455, 510, 565}) add_line(1345, top, 19);
  const LevelShift course = CourseOfFragments(text);
  EXPECT_TRUE(course.IsNone()) << course.slope << ' ' << course.bend << ' ' << course.twist;
}

}  // namespace
}  // namespace dorvane
