/*
 * Checks how marks in masks at an eighth of the page's scale become rule lines, reserved zones and
 * a larger solid mask. Each test places its marks in page coordinates, runs one step of page
 * preparation and reads the result from the rule-line store, the zones or the masks. Only the test
 * of collecting draws ink as well, since lines are placed by it. The store and the form of zone
 * shapes outlive a test, so the fixture resets both.
 */
#include "engine/prep/page_findings.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int kSide = 1600;
constexpr ReductionShifts kLevel2 = {3, 3};

// A page at 300 dpi with the masks that other passes would find. Boxes are those of the page.
class PageFindings : public testing::Test {
 protected:
  void SetUp() override {
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  }
  void TearDown() override {
    RuleLinesFree();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
  }

  Bitmap Page() const { return PageRows(CurrentPage(), 0, kSide); }

  // Works only because the bitmap from Page() shares its rows with the current page; ink drawn
  // into a copy would be lost on return.
  void Draw(const Rect& box) const {
    Bitmap page = Page();
    RowsFillBox(page, box);
  }
  static void Mark(Bitmap& mask, const Rect& box) {
    // Negative shifts scale down: with 3, page column 103 falls in mask column 12, which stands
    // for columns 96 to 103.
    RectDraw(box, mask, {.x_shift = -kLevel2.x, .y_shift = -kLevel2.y});
  }
  // A rule on the page and in its mask.
  void Rule(Bitmap& mask, const Rect& box) const {
    Draw(box);
    Mark(mask, box);
  }

  // Must stay ahead of bitmaps_, whose initializer already reads CurrentPage().
  testkit::ZonedPage page_{Bitmap(kSide, kSide)};
  PrepBitmaps bitmaps_{CurrentPage(), *WorkingResolutionOf(300, 300)};
};

TEST_F(PageFindings, RuleLinesLieWhereTheirInkIs) {
  Rule(bitmaps_.v_rule_mask, {103, 200, 105, 999});
  // The rule's mark takes mask columns 12 and 13, page columns 96 to 111, so part of this text
  // lies under it and must not shift or thicken the line.
  Draw({108, 400, 130, 410});                        // text beside the rule
  Mark(bitmaps_.v_rule_mask, {800, 200, 815, 999});  // nothing there on the page
  Rule(bitmaps_.h_rule_mask, {200, 1201, 1399, 1204});
  Mark(bitmaps_.h_rule_mask, {200, 1400, 1399, 1407});

  // Counts components, two in each mask, not lines: the horizontal mark without ink yields no
  // line, the vertical one still does.
  EXPECT_EQ(RuleLinesCollect(Page(), bitmaps_, {.horizontal = true, .vertical = true}, kLevel2), 4);
  ASSERT_EQ(RuleLinesVertical().size(), 2);
  const RuleLine& vertical = RuleLinesVertical()[0];
  EXPECT_EQ(vertical.x0, 104);
  EXPECT_EQ(vertical.y0, 200);
  EXPECT_EQ(vertical.x1, 104);
  // Row 999 falls in mask row 124, which starts at 992; the expected end is the middle of that
  // row.
  EXPECT_EQ(vertical.y1, 996);
  EXPECT_EQ(vertical.thickness, 3);
  EXPECT_EQ(RuleLinesVertical()[1].x0, 800);
  EXPECT_EQ(RuleLinesVertical()[1].thickness, 1);
  ASSERT_EQ(RuleLinesHorizontal().size(), 1);
  const RuleLine& horizontal = RuleLinesHorizontal()[0];
  EXPECT_EQ(horizontal.y0, 1203);
  EXPECT_EQ(horizontal.x0, 200);
  EXPECT_EQ(horizontal.x1, 1396);
  EXPECT_EQ(horizontal.thickness, 4);

  // Collecting again starts anew.
  EXPECT_EQ(RuleLinesCollect(Page(), bitmaps_, {.horizontal = true}, kLevel2), 2);
  // The vertical mask still has its marks, but with `vertical` unset they are neither counted nor
  // collected.
  EXPECT_TRUE(RuleLinesVertical().empty());
  EXPECT_EQ(RuleLinesHorizontal().size(), 1);
}

TEST_F(PageFindings, JunctionsOfRulesAreCutOutOfText) {
  const int text = page_.AddZone({0, 0, kSide - 1, kSide - 1});
  const RectList vertical = {{800, 0, 803, kSide - 1}};
  const auto holds = [text](int x, int y) {
    RunShape built;
    return std::ranges::any_of(ZoneGetRunShape(text, built).shape->Row(y),
                               [x](ShapeRun run) { return run.first <= x && x <= run.last; });
  };
  Mark(bitmaps_.v_rule_mask, {800, 0, 803, kSide - 1});
  RuleZoneReserve(bitmaps_, vertical, kLevel2);
  EXPECT_LT(ZoneCheck(kRuleCrossingsZone), 0);
  EXPECT_TRUE(holds(801, 700));

  Mark(bitmaps_.h_rule_mask, {0, 400, kSide - 1, 403});
  RuleZoneReserve(bitmaps_, vertical, kLevel2);
  // Row 700 is far from the junction at row 400: one crossing takes out the whole given box.
  EXPECT_FALSE(holds(801, 700));
  // Near a junction the cut reaches past the rule's box, here by at least five pixels.
  EXPECT_FALSE(holds(795, 401));
  EXPECT_TRUE(holds(700, 401));
  EXPECT_TRUE(holds(795, 700));
}

TEST_F(PageFindings, SolidRegionsAndPlacesForPicturesBecomeZones) {
  const Rect solid = {320, 320, 639, 639};
  Mark(bitmaps_.solid_mask, solid);
  Bitmap candidates = BitmapCloneBlank(bitmaps_.solid_mask);
  Mark(candidates, {800, 800, 863, 863});
  // Columns 864 to 895 between them are four mask columns.
  Mark(candidates, {896, 800, 959, 863});  // near enough to be one
  // The second round meets zones that exist already and must end with the same ones.
  for (int i = 0; i < 2; ++i) {
    ReservedZonesFromMasks(candidates, bitmaps_.solid_mask, kLevel2);
    EXPECT_EQ(RectListBounds(ZoneRectList(kSolidRegionsZone)), solid);
    ASSERT_EQ(ZoneRectList(kPictureTextZone).size(), 1);
    EXPECT_EQ(ZoneRectList(kPictureTextZone)[0], (Rect{800, 800, 959, 863}));
    EXPECT_EQ(ZoneGetClass(kPictureTextZone), ZoneClass::kParked);
  }
}

TEST_F(PageFindings, RulesInsidePicturesAreAbsorbed) {
  Mark(bitmaps_.solid_mask, {320, 320, 639, 639});
  Mark(bitmaps_.v_rule_mask, {400, 400, 403, 600});
  Mark(bitmaps_.v_rule_mask, {500, 400, 503, 1200});  // sticks out
  Mark(bitmaps_.h_rule_mask, {330, 660, 600, 663});   // runs along the edge
  SolidAbsorbRules(bitmaps_);
  EXPECT_EQ(BitmapInkBounds(bitmaps_.v_rule_mask), (Rect{500 / 8, 400 / 8, 503 / 8, 1200 / 8}));
  EXPECT_TRUE(BitmapIsEmpty(bitmaps_.h_rule_mask));
  // The bottom grows from 79 to 82 with the absorbed horizontal rule; the one that sticks out
  // would have taken it to 150.
  EXPECT_EQ(BitmapInkBounds(bitmaps_.solid_mask), (Rect{40, 40, 79, 660 / 8}));
}

}  // namespace
}  // namespace dorvane
