/*
 * Tests JoinZones on a page with two zones side by side, two lines in each. Tell builds the page
 * and takes the zones' measures from the lines; what a case changes afterwards reaches lines,
 * kinds or settings, but doesn't measure the zones again. TextOf shows the result, with a slash
 * after each line and a space for each gap.
 */
#include "engine/document/zone_join.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/line_blocks.h"
#include "engine/document/zone_metrics.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TextOf;
using testkit::ToldPage;

class ZoneJoinTest : public testing::Test {
 protected:
  // Settings and page are shared by all tests, so the settings are reset before each one and the
  // page is emptied after it.
  void SetUp() override { SettingsDefaults(); }
  void TearDown() override { PageDocumentNewPage(); }

  // Two zones side by side; the second one's lines stand `shift` lower.
  static void Tell(int shift) {
    ToldPage page;
    page.Zone(1, {100, 100, 400, 300}).Zone(2, {500, 100, 900, 300});
    page.Token('f', {3, std::string_view("Times"), 'R', 'q', 2000, 'V', 0, 0, 0, 12, 100});
    page.Line(1, 140).Word("a").Gap().Word("b").EndLine();
    page.Line(1, 190).Word("c").EndLine();
    // Font 3 is chosen once, before x; y and z on the next line are expected to have it too.
    page.Line(2, 140 + shift).Token('c', {3}).Word("x").EndLine();
    page.Line(2, 190 + shift).Word("y").Gap().Word("z").EndLine();
    page.End();
    DocZoneMetricsFromLines(CurrentDocument().page, true);
  }
  static DocPage& Page() { return CurrentDocument().page; }
};

TEST_F(ZoneJoinTest, LinesSideBySideBecomeOne) {
  // Up to 14 apart, lines are paired, whichever is higher. At 15 the baselines are 140, 155, 190
  // and 205, so the lines of both zones take turns.
  const struct {
    int shift;
    std::string expected;
  } cases[] = {
      {0, "a b x/c y z/"},
      {14, "a b x/c y z/"},
      {-14, "a b x/c y z/"},
      {15, "a b/x/c/y z/"},
  };
  for (const auto& [shift, expected] : cases) {
    Tell(shift);
    EXPECT_TRUE(JoinZones(1, 2)) << shift;
    const DocZone& zone = *Page().zones.first;
    EXPECT_EQ(zone.next, nullptr);
    EXPECT_EQ(TextOf(zone), expected) << shift;
    EXPECT_EQ(zone.text_box.right, 560);
    // Each character keeps its font.
    for (size_t i = 0; i < zone.characters.size(); ++i) {
      const bool is_second = zone.characters[i].code >= 'x';
      EXPECT_EQ(FontAtPosition(zone, static_cast<int32_t>(i)), is_second ? 3 : 0) << shift << i;
    }
  }
}

// The blocks of columns that were found before name lines of the old zones.
TEST_F(ZoneJoinTest, BlocksOfBothZonesAreForgotten) {
  Tell(0);
  for (DocZone& zone : Page().zones) {
    DocLine& line = *zone.lines.first;
    LineBlock block;
    block.first_line = block.last_line = &line;
    LineBlockListAdd(LineBlocksOf(zone), LineBlockNew(block));
    LineBlocksMarkLines(zone);
  }
  EXPECT_TRUE(JoinZones(1, 2));
  const DocZone& zone = *Page().zones.first;
  EXPECT_EQ(zone.blocks, nullptr);
  // The first line is made of two that were each in a block, and must be active like the other
  // one.
  for (const DocLine& line : zone.lines) EXPECT_TRUE(line.IsActive()) << line.number;
}

TEST_F(ZoneJoinTest, RefusalsChangeNothing) {
  const struct {
    const char* what;
    void (*change)();
    bool is_joined;
  } cases[] = {
      {"a marked zone", [] { Page().zones.last->is_marked = true; }, false},
      {"a line on the other's place",
       [] { Page().zones.last->lines.first->left = Page().zones.first->lines.first->left; }, false},
      {"a list that is kept",
       [] {
         Page().zones.first->kind = DocZoneKind::kList;
         SettingSet(Setting::kKeepListZones, 1);
       },
       false},
      {"a list that may become text", [] { Page().zones.first->kind = DocZoneKind::kList; }, true},
      {"a list that cannot be joined",
       [] {
         Page().zones.first->kind = DocZoneKind::kList;
         // The first lines would still make a pair; the second ones, both at 190, refuse the join.
         // The zone must be a list even then, so its kind may not change before all lines are
         // paired.
         Page().zones.last->lines.last->left = 0;
       },
       false},
      {"deleted lines stay out",
       [] {
         // This case has to stay the last one, as the text checked after the loop is that of the
         // page it leaves: x is gone, and y and z have joined c.
         DocLine& line = *Page().zones.last->lines.first;
         line.first_position = line.last_position = -1;
       },
       true},
  };
  for (const auto& [what, change, is_joined] : cases) {
    // One case sets kKeepListZones; if that stayed, the next one, where a list becomes text, would
    // be refused.
    SettingsDefaults();
    Tell(0);
    change();
    const DocZoneKind kind = Page().zones.first->kind;
    EXPECT_EQ(JoinZones(1, 2), is_joined) << what;
    const DocZone& zone = *Page().zones.first;
    EXPECT_EQ(zone.next == nullptr, is_joined) << what;
    EXPECT_EQ(zone.kind, is_joined ? DocZoneKind::kText : kind) << what;
    if (!is_joined) {
      EXPECT_EQ(TextOf(zone), "a b/c/") << what;
    }
  }
  EXPECT_EQ(TextOf(*Page().zones.first), "a b/c y z/");
  // Neither a zone with itself nor one with a number that the page doesn't have can be joined.
  EXPECT_FALSE(JoinZones(1, 1));
  EXPECT_FALSE(JoinZones(1, 7));
}

}  // namespace
}  // namespace dorvane
