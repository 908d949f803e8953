/*
 * Runs the whole page pass over pages drawn in memory and checks what it leaves behind. A test
 * hands its bitmap to a testkit::ZonedPage, after which CurrentPage() is that page, then calls
 * PreprocessPage and looks at shared state: the rule lines, the zones' lists of boxes, the zoning
 * mask and the page's own pixels. Of the returned PassResult only the error is read. As such state
 * outlives a test, the fixture sets and clears part of it, and the inversion test frees its mask
 * and label table itself.
 */
#include "engine/prep/page_pass.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Zone shapes are boxes while a test runs and are set to polygons after it. The rule lines are
// freed so that no test finds those of the page before.
class PagePass : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  }
  void TearDown() override {
    RuleLinesFree();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
  }
};

// Text, below it a ruled table of two by two cells with words in them, below that a picture in
// coarse halftone. Lengths are in points.
struct MixedPage {
  explicit MixedPage(int page_dpi) : dpi(page_dpi) {
    constexpr const char* kText =
        "Before a page is read, everything that isn't text is found and kept apart: the rules of "
        "tables, pictures, dark edges. Nothing of the text may be lost on the way.";
    const testkit::TextBlock cell = {.runs = {{"alpha 1 beta 2"}}, .width = 130, .height = 40};
    std::vector<testkit::TextBlock> blocks = {{.runs = {{kText}}, .height = 60}};
    for (const double left : {30, 180}) {
      for (const double top : {90, 150}) {
        blocks.push_back(cell);
        blocks.back().left = left;
        blocks.back().top = top;
      }
    }
    drawn = testkit::DrawPage({.width = 360, .height = 420, .margin = 18, .dpi = dpi}, blocks);
    // A rule is three pixels thick at any resolution, from Pixels(y) to Pixels(y) + 2, so its
    // middle is at Pixels(y) + 1, where the test expects it.
    for (const double y : {100, 160, 220})
      Draw({Pixels(40), Pixels(y), Pixels(340), Pixels(y) + 2});
    for (const double x : {40, 190, 340})
      Draw({Pixels(x), Pixels(100), Pixels(x) + 2, Pixels(220)});
    picture = {Pixels(100), Pixels(280), Pixels(260), Pixels(380)};
    // Only pixels with both coordinates divisible by `dot` are white: one in 4 at 150 dpi, where
    // `dot` is 2, and one in 64 at 600, where it is 8. With a `dot` of 1 there would be no ink at
    // all, hence the lower bound.
    const int dot = std::max(dpi / 75, 2);
    for (int y = picture.top; y <= picture.bottom; ++y) {
      for (int x = picture.left; x <= picture.right; ++x) {
        drawn.image.Set(x, y, x % dot != 0 || y % dot != 0);
      }
    }
  }

  // Cuts off the fraction: 100 points at 150 dpi are 208.33 pixels, so 208. Expected positions go
  // through it too and lose the same fraction.
  int Pixels(double points) const { return static_cast<int>(points * dpi / 72); }
  void Draw(const Rect& box) { drawn.image.Fill(box); }

  int dpi;
  testkit::TextPage drawn;
  Rect picture;
};

TEST_F(PagePass, TellsRulesAndPicturesFromText) {
  for (const int dpi : {150, 200, 300, 400, 600}) {
    SCOPED_TRACE(dpi);
    const MixedPage page(dpi);
    const testkit::ZonedPage zoned(page.drawn.image, dpi);
    const Bitmap image = PageRows(CurrentPage(), 0, CurrentPage().height);
    const Bitmap before = BitmapClone(image);
    ASSERT_EQ(PreprocessPage(CurrentPage(), kRecognitionPass).error, 0);
    EXPECT_TRUE(BitmapEqual(image, before));

    // The ends of a rule may be off by a twentieth of an inch, 15 pixels at 300 dpi, but its place
    // across by only dpi / 75, which is 4.
    const int near = dpi / 20;
    // Takes `points` in ascending order, as the places found are sorted before they are compared.
    // A rule found in two pieces fails by the count, and the failed ASSERT leaves the lambda
    // before `points` is indexed, though not the test.
    const auto expect_rules = [&](const EngineVector<RuleLine>& found, auto place,
                                  std::vector<int> points) {
      std::vector<int> rows;
      for (const RuleLine& line : found) rows.push_back(place(line));
      std::ranges::sort(rows);
      ASSERT_EQ(rows.size(), points.size());
      for (size_t i = 0; i < rows.size(); ++i) {
        EXPECT_NEAR(rows[i], page.Pixels(points[i]) + 1, dpi / 75) << "rule " << i;
      }
    };
    expect_rules(RuleLinesHorizontal(), [](const RuleLine& line) { return line.y0; },
                 {100, 160, 220});
    expect_rules(RuleLinesVertical(), [](const RuleLine& line) { return line.x0; }, {40, 190, 340});
    for (const RuleLine& line : RuleLinesVertical()) {
      EXPECT_NEAR(line.y0, page.Pixels(100), near);
      EXPECT_NEAR(line.y1, page.Pixels(220), near);
    }

    const auto solid = ZoneRectList(kSolidRegionsZone);
    EXPECT_TRUE(RectListContainsPoint(solid, page.picture.MiddleX(), page.picture.MiddleY()));
    // Checked word by word, as a region that holds the picture could still reach up into the text
    // or the table.
    for (const Rect& word : page.drawn.Boxes(&testkit::TrueChar::word)) {
      EXPECT_FALSE(RectListOverlapsRect(solid, word));
      EXPECT_FALSE(RectListOverlapsRect(ZoneRectList(kRuleCrossingsZone), word));
    }
  }
}

TEST_F(PagePass, ManagesOddPages) {
  struct Case {
    int width, height;
    bool is_black;
  };
  for (const int dpi : {100, 200, 300, 600}) {
    // A single pixel, a blank page, a page of nothing but ink, and two strips that are black all
    // over and only 40 pixels wide or high.
    for (const Case& c : {Case{1, 1, true},
                          {640, 700, false},
                          {640, 700, true},
                          {30'000, 40, true},
                          {40, 30'000, true}}) {
      SCOPED_TRACE(testing::Message() << c.width << " x " << c.height << " at " << dpi);
      Bitmap image(c.width, c.height);
      if (c.is_black) RowsFillBox(image, {0, 0, c.width - 1, c.height - 1});
      const testkit::ZonedPage zoned(std::move(image), dpi);
      EXPECT_EQ(PreprocessPage(CurrentPage(), kRecognitionPass).error, 0);
      // Black pages must keep some ink and the blank one must gain none. The height comes from the
      // case because `image` has been moved from.
      EXPECT_EQ(BitmapIsEmpty(PageRows(CurrentPage(), 0, c.height)), !c.is_black);
    }
  }
}

TEST_F(PagePass, KnowsTheDarkBlocksOfInvertedZones) {
  Bitmap image(800, 800);
  RowsFillBox(image, {160, 160, 639, 319});
  RowsClearBox(image, {300, 200, 339, 279});  // a letter
  const testkit::ZonedPage zoned(std::move(image));
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  ASSERT_EQ(PreprocessPage(CurrentPage(), kRecognitionPass).error, 0);
  // Without an inverted zone the same dark block makes no mask.
  EXPECT_EQ(ZoningMaskGet(), nullptr);

  ZoneSetInt(zoned.AddPageZone(), ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  ASSERT_EQ(PreprocessPage(CurrentPage(), kRecognitionPass).error, 0);
  ASSERT_NE(ZoningMaskGet(), nullptr);
  // The numbers fit a mask with one pixel for eight of the page: the block covers 160 / 8 = 20 to
  // 639 / 8 = 79 across and 20 to 39 down, and the mask lies one pixel inside that. The count is
  // that of the full box, so the letter leaves no hole.
  EXPECT_EQ(BitmapInkBounds(*ZoningMaskGet()), (Rect{21, 21, 78, 38}));
  EXPECT_EQ(BitmapCountPixels(*ZoningMaskGet()), 58 * 18);
  ZoningMaskFree();
  ZoningLabelTableFree();
}

TEST_F(PagePass, RefusesResolutionsThatDontGoTogether) {
  const testkit::ZonedPage zoned(Bitmap(100, 100), 300);
  // Makes the resolution down the page 900 against 300 across, three to one.
  CurrentPage().y_resolution = 900;
  EXPECT_EQ(PreprocessPage(CurrentPage(), kRecognitionPass).error,
            Result(EngineError::kPreprocessingRefused));
}

}  // namespace
}  // namespace dorvane
