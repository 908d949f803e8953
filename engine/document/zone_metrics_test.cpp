/*
 * Tests the zone metrics on small pages that are told token by token and then read through
 * CurrentDocument. They cover text boxes and extents, lines kept apart, lines beside a picture,
 * and the joining of zones in a column. The expected numbers follow from characters 20 pixels wide
 * and from the left edge of the zone plus the indent of the line.
 */
#include "engine/document/zone_metrics.h"

#include <gtest/gtest.h>

#include "engine/document/document_lifetime.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class ZoneMetricsTest : public testing::Test {
 protected:
  void SetUp() override { SettingsDefaults(); }
  // Page and settings are shared by all tests, so both are reset here, or the layout setting of
  // one would reach the next.
  void TearDown() override {
    PageDocumentNewPage();
    SettingsDefaults();
  }
  static DocPage& Page() { return CurrentDocument().page; }
  // The index must be that of an existing line, as the walk doesn't test for the end.
  static DocLine& Line(int index) {
    DocLine* line = Page().zones.first->lines.first;
    while (index-- > 0) line = line->next;
    return *line;
  }
};

TEST_F(ZoneMetricsTest, LinesStandInTheirZoneAndStayThere) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Zone(2, {100, 600, 900, 700});
  page.Line(1, 140, 30).Word("ab").Gap().Word("c").EndLine();
  page.Line(1, 190, 10).Word("d").EndLine();
  page.End();
  DocZoneMetricsFromLines(Page(), true);
  const DocZone& zone = *Page().zones.first;
  // 10 points: 24 above the baseline, 5 below.
  EXPECT_EQ(zone.text_box, (Rect{110, 116, 210, 195}));
  EXPECT_EQ(zone.box, zone.text_box);
  EXPECT_EQ(zone.next->text_box, (Rect{100, 600, 900, 700})) << "without lines, as it was given";

  DocZonesFinalizeMetrics(CurrentDocument());
  // The first line runs from 130 to 210 with a gap from 170 to 190. Against the corner at 110 and
  // 116 that gives 20, 100, 60 and 80. The second round shows that another call moves nothing.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(Line(0).left, 20);
    EXPECT_EQ(Line(0).right, 100);
    EXPECT_EQ(Line(0).baseline, 24);
    EXPECT_EQ(Line(0).whites.first->start, 60);
    EXPECT_EQ(Line(0).whites.first->end, 80);
    EXPECT_EQ(Line(1).left, 0);
    EXPECT_EQ(Line(1).baseline, 74);
    DocZonesRelativeLines(Page());
  }
  EXPECT_EQ(Page().extents.text, (Rect{100, 116, 900, 700}));
  EXPECT_EQ(Page().extents.body_bottom, 700);
  EXPECT_EQ(Page().extents.footer_bottom, -1);
  EXPECT_EQ(Page().extents.pictures, (Rect{-1, -1, -1, -1}));
  ASSERT_EQ(CurrentDocument().page_extents.size(), 1u);
  EXPECT_EQ(CurrentDocument().page_extents[0].zones_top, 116);
}

TEST_F(ZoneMetricsTest, LinesKeptApartCountOnlyWithoutOthers) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140, 30).Word("a").EndLine();
  page.Line(1, 190, 10).Word("bcd").EndLine();
  page.End();
  Line(1).flags |= kApartLeft;
  DocZoneMetricsFromLines(Page(), true);
  EXPECT_EQ(Page().zones.first->line_left, 130);
  EXPECT_EQ(Page().zones.first->text_box.left, 110);
  // Now both lines are kept apart, so their own sides, 110 and 170, are used.
  Line(0).flags |= kApartRight;
  DocZoneMetricsFromLines(Page(), true);
  EXPECT_EQ(Page().zones.first->line_left, 110);
  EXPECT_EQ(Page().zones.first->line_right, 170);
}

TEST_F(ZoneMetricsTest, LinesGiveWayToPictures) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  // The baselines run from 140 to 390, and the picture reaches from 220 to 260. Only the line at
  // 240 lies beside it; those at 190 and 290 are marked because they are aligned with it.
  const int indents[] = {0, 200, 200, 200, 0, 0};
  for (int i = 0; i < 6; ++i) page.Line(1, 140 + i * 50, indents[i]).Word("abcdefgh").EndLine();
  page.Token('x', {7, 1, 0, 50, 220, 250, 260, std::string_view()});
  page.End();
  DocZoneMetricsFromLines(Page(), true);
  DocZoneObstacleMarks(Page());
  const bool beside[] = {false, true, true, true, false, false};
  for (int i = 0; i < 6; ++i) {
    EXPECT_EQ((Line(i).flags & kObstacleLeft) != 0, beside[i]) << i;
  }
  EXPECT_TRUE((Page().zones.first->state & kZoneObstacleLeft) != 0);
}

// Where the layout of the document matters, zones of a column flow together.
TEST_F(ZoneMetricsTest, ZonesOfAColumnAreJoined) {
  const struct {
    const char* what;
    int column_width;
    bool has_group;
    bool is_joined;
  } cases[] = {
      {"as wide as the column", 200, true, true},
      {"up to 130 percent of it", 154, true, true},
      {"wider", 153, true, false},
      {"without columns", 200, false, false},
  };
  for (const auto& [what, column_width, has_group, is_joined] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 200}).Zone(2, {100, 300, 900, 400});
    page.Line(1, 140).Word("abcdefghij").EndLine();
    page.Line(2, 340).Word("abc").EndLine();
    page.End();
    // Joining needs both this setting and the page flag.
    SettingSet(Setting::kDocumentLayout, 1);
    Page().flags |= kLayoutMatters;
    DocZone& first = *Page().zones.first;
    first.column_index = first.next->column_index = 0;
    if (has_group) {
      // The text is 200 wide. A column of 154 allows just that, one of 153 only 198, and without a
      // group the width stays 0.
      first.layout_flags |= kGroupStart;
      first.columns = {{100, 100 + column_width}};
    }
    DocZoneMetricsFromLines(Page(), true);
    EXPECT_EQ(first.next == nullptr, is_joined) << what;
  }
}

}  // namespace
}  // namespace dorvane
