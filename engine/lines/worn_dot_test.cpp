/*
 * Checks the tests for dots between words and for points between figures on bare boxes, and the
 * ink estimate on whole lines of solid fragments. Within the two tables a case that should fail
 * mostly differs from the passing one in the single property it is named for, so a changed limit
 * shows up under that name. Boxes are given as left, top, right and bottom, the last two included.
 */
#include "engine/lines/worn_dot.h"

#include <gtest/gtest.h>

#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

// Between two words whose letters are 30 high, and stand on row 129.
TEST(WornDot, ADotHalfwayUpPartsWords) {
  const LineReferences line = {
      .is_known = true, .top = 100, .baseline = 129, .x_height = 20, .dot_ink = 24};
  // There are 13 columns from the left word to the middle dot and 14 from there to the right one,
  // and the dot ends 10 rows above the foot.
  const Rect before = {0, 100, 99, 129}, behind = {130, 100, 229, 129};
  const struct {
    const char* what;
    Rect dot;
    int64_t ink;
    bool parts;
  } kCases[] = {
      {"a middle dot", {112, 115, 116, 119}, 21, true},
      {"dust", {112, 115, 113, 116}, 4, false},
      {"a full stop", {112, 125, 116, 129}, 21, false},
      {"an apostrophe", {112, 100, 116, 104}, 21, false},
      {"a bullet", {110, 112, 118, 120}, 70, false},
      {"a hyphen", {109, 116, 118, 118}, 30, false},
      {"close behind a word", {102, 115, 106, 119}, 21, false},
  };
  for (const auto& [what, dot, ink, parts] : kCases) {
    EXPECT_EQ(PartsWords(dot, ink, before, behind, line), parts) << what;
  }
}

// In small and light print, points are smaller than the dots of most letters.
TEST(WornDot, APointPartsFigures) {
  // The next figure begins at 22 in the passing case, which leaves 10 white columns. At 16 it
  // leaves 4, less than a third of the x-height, and at 35 it leaves 23, more than all of it.
  const Rect before = {0, 100, 11, 121};
  const struct {
    const char* what;
    Rect point;
    int64_t ink;
    int32_t behind;  // where the next figure begins
    int32_t dot_ink;
    bool parts;
  } kCases[] = {
      {"a light point", {16, 120, 17, 121}, 4, 22, 14, true},
      {"where few dots are known", {16, 120, 17, 121}, 4, 22, 0, true},
      {"dust", {16, 120, 17, 121}, 4, 22, 30, false},
      {"a single pixel", {16, 121, 16, 121}, 1, 22, 0, false},
      {"between figures that stand as near as others", {13, 120, 14, 121}, 4, 16, 14, false},
      {"in a blank", {16, 120, 17, 121}, 4, 35, 14, false},
      {"above the foot", {16, 112, 17, 113}, 4, 22, 14, false},
  };
  for (const auto& [what, point, ink, behind, dot_ink, parts] : kCases) {
    // Built for each case because dot_ink varies: 4 pixels are more than a quarter of 14, but not
    // of 30.
    const LineReferences line = {
        .is_known = true, .top = 100, .baseline = 121, .x_height = 16, .dot_ink = dot_ink};
    const Rect next = {behind, 100, behind + 11, 121};
    EXPECT_EQ(PartsFigures(point, ink, before, next, line), parts) << what;
  }
}

// In a column of "12.50", whose points have 25 pixels.
TEST(WornDot, DirtHidesNoPointsOfAmounts) {
  constexpr int kAmounts = 24;
  const struct {
    bool has_points;
    int dirty;  // amounts with dirt at the foot of their last figure
    int32_t least_ink;
  } kCases[] = {{true, 0, 12}, {true, 4, 12}, {true, kAmounts, 12}, {false, 4, 0}};
  // The expected 12 is half of 25, rounded down. Dirt on every amount spoils the full stops, but
  // not the points, which are used first. Four bits of dirt alone are too few full stops, and give
  // 0.
  for (const auto& [has_points, dirty, least_ink] : kCases) {
    ZoneLineList lines;
    for (int i = 0; i < kAmounts; ++i) {
      LineRecord& line = lines.emplace_back();
      line.references = {.is_known = true, .top = 100, .baseline = 129, .x_height = 20};
      for (const int32_t left : {0, 20}) {
        // Fragments are added from left to right, since neighbours in the list are taken for
        // neighbours on the line.
        line.main.push_back(testkit::Solid({left, 100, left + 17, 129}));
      }
      if (has_points) line.main.push_back(testkit::Solid({44, 125, 48, 129}));
      for (const int32_t left : {55, 75}) {
        line.main.push_back(testkit::Solid({left, 100, left + 17, 129}));
      }
      // Close enough behind the last figure to count as a full stop. With nothing behind it, it
      // can't count as a point.
      if (i < dirty) line.main.push_back(testkit::Solid({96, 128, 97, 129}));
    }
    EXPECT_EQ(LeastInkOfDots(lines), least_ink) << dirty;
  }
}

}  // namespace
}  // namespace dorvane
