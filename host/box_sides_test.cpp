/*
 * Draws strokes on a page image, tells the engine a reading of it, and checks what AddBoxSides
 * makes of both: which rules it adds, which lines it deletes and which underlines it removes. The
 * image has to be loaded before the reading is told, as the strokes come from its pixels.
 */
#include "host/box_sides.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/document/page_document.h"
#include "testkit/engine_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

class BoxSidesTest : public testkit::EngineSessionTest {
 protected:
  // One pixel is 1/10 mm.
  void Load(std::initializer_list<Rect> strokes) {
    Bitmap image(600, 400);
    for (const Rect& stroke : strokes) RowsFillBox(image, stroke);
    ASSERT_EQ(testkit::LoadPage(image, testkit::ToldPage::kResolution), 0);
  }
};

TEST_F(BoxSidesTest, StrokesThatCloseABoxAreRulesAndNoText) {
  Load({
      {100, 100, 220, 102},
      {100, 158, 220, 160},  // a box
      {100, 100, 102, 160},
      {218, 100, 220, 160},  //
      {300, 100, 302, 160},
      {300, 100, 340, 102},
      {300, 158, 340, 160},  // a bracket
      {400, 100, 470, 103},
      {400, 157, 470, 160},  // in a picture
      {400, 100, 403, 160},
      {467, 100, 470, 160},  //
  });
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 590, 390}).Token('e', {1});
  page.Line(1, 160, 100).Token('b', {100, 100, 103, 160, 160, 0}).Token('Y', {100, 100, 103, 160});
  VeldCharAdd('I');
  page.EndLine().Line(1, 250).Word("Is").EndLine().End();

  DocPage& document = CurrentDocument().page;
  // The picture encloses the third group of strokes, so they count as known and add no rules.
  AddBoxSides(document, {{390, 90, 480, 170}});
  struct Place {
    bool is_horizontal;
    int32_t x, y, length;
    bool operator==(const Place&) const = default;
  };
  // The bracket is missing from the expected rules, as its arms end at 340 without meeting
  // anything. For the upper side, the centre is (100 + 220) / 2 = 160 and the length 121, both
  // ends included. The order of the rules is left open.
  std::vector<Place> rules;
  for (const DocRuleLine& rule : document.rule_lines) {
    rules.push_back({rule.is_horizontal, rule.centre_x, rule.centre_y, rule.length});
  }
  const std::vector<Place> expected = {
      {true, 160, 101, 121}, {true, 160, 159, 121}, {false, 101, 130, 61}, {false, 219, 130, 61}};
  EXPECT_TRUE(std::ranges::is_permutation(rules, expected)) << rules.size();
  EXPECT_TRUE(document.zones.first->lines.first->IsDeleted());
  EXPECT_FALSE(document.zones.first->lines.last->IsDeleted());
}

// Below one word stands a rule between rows, below the other its own line.
TEST_F(BoxSidesTest, ALongRuleIsNoUnderline) {
  // An inch is 254 pixels here. The first stroke is longer, so it stays although its ends are
  // free; the second is shorter and is pruned, which leaves its word underlined.
  Load({{20, 205, 420, 207}, {100, 305, 177, 307}});
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 590, 390}).Token('e', {1});
  for (const int baseline : {200, 300}) {
    page.Line(1, baseline, 100).Token('U').Word("Name").Token('U').EndLine();
  }
  page.End();
  DocPage& document = CurrentDocument().page;
  AddBoxSides(document, {});
  EXPECT_TRUE(document.zones.first->lines.first->events.IsEmpty());
  EXPECT_FALSE(document.zones.first->lines.last->events.IsEmpty());
  ASSERT_NE(document.rule_lines.first, nullptr);
  EXPECT_EQ(document.rule_lines.first->length, 401);
  // First and last are the same, so just one rule was added.
  EXPECT_EQ(document.rule_lines.first, document.rule_lines.last);
}

}  // namespace
}  // namespace dorvane
