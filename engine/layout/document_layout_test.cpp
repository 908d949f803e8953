/*
 * Tells pages word by word through a ToldPage, runs the layout over them, and checks the zone
 * order, the line counts and the pairs that come out. The fixture works on the one current
 * document, so its settings are reset before a test and its page is renewed after it. Boxes are
 * written as left, top, right, bottom.
 */
#include "engine/layout/document_layout.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/zone_metrics.h"
#include "engine/layout/document_backend.h"
#include "engine/layout/zone_graph.h"
#include "engine/layout/zone_shape_stats.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class DocumentLayout : public testing::Test {
 protected:
  void SetUp() override {
    // Settings outlive a test: without this, the kKeepZoneLayout that one test sets would still
    // hold in the next.
    SettingsDefaults();
    SettingSet(Setting::kPlainLayout, 0);
  }
  void TearDown() override { PageDocumentNewPage(); }

  static DocPage& Page() { return CurrentDocument().page; }

  // Fills a zone with lines of words, as many as fit.
  static void Fill(ToldPage& page, int id, const Rect& box, int words_per_line) {
    constexpr int kLine = 45;
    page.Zone(id, box);
    // A box from 500 to 700 gets lines at 545, 590, 635 and 680; one only 50 high gets a single
    // line.
    for (int y = box.top + kLine; y <= box.bottom; y += kLine) {
      page.Line(id, y);
      for (int i = 0; i < words_per_line; ++i) {
        if (i > 0) page.Gap();
        page.Word("word");
      }
      page.EndLine();
    }
  }

  static std::vector<int> Order() {
    std::vector<int> ids;
    for (const DocZone& zone : Page().zones) ids.push_back(zone.id);
    return ids;
  }
};

// The right column was told first.
TEST_F(DocumentLayout, ZonesComeIntoReadingOrder) {
  for (const DocLayout what : {DocLayout::kOrder, DocLayout::kFull}) {
    SettingSet(Setting::kDocumentLayout, 1);
    ToldPage page;
    Fill(page, 1, {1100, 500, 1900, 2500}, 5);
    Fill(page, 2, {200, 500, 1000, 2500}, 5);
    Fill(page, 3, {200, 200, 1900, 300}, 9);
    page.End();
    RunDocumentLayout(Page(), what);
    // Zone 3 spans the page above the others, then the left column goes before the right one.
    EXPECT_EQ(Order(), (std::vector{3, 2, 1}));
    // Both modes sort the zones, but only the full one marks where a group starts.
    EXPECT_EQ(Page().zones.first->HasLayoutFlags(kGroupStart), what == DocLayout::kFull);
    EXPECT_NE(Page().flags & kLayoutMatters, 0U);
  }
}

TEST_F(DocumentLayout, ZonesMayKeepTheirLayout) {
  SettingSet(Setting::kKeepZoneLayout, 1);
  ToldPage page;
  Fill(page, 1, {1100, 500, 1900, 2500}, 5);
  Fill(page, 2, {200, 500, 1000, 2500}, 5);
  page.End();
  RunDocumentLayout(Page(), DocLayout::kFull);
  // The right column stays first, as it was told.
  EXPECT_EQ(Order(), (std::vector{1, 2}));
}

TEST_F(DocumentLayout, ZonesAreSplitThroughTheTable) {
  ToldPage page;
  Fill(page, 1, {200, 500, 1000, 700}, 5);
  Fill(page, 2, {200, 900, 1000, 1100}, 5);
  page.End();
  LaDocumentPage table(Page());
  // The new zone gets the next free id, 3, and comes right after the zone it was cut from.
  EXPECT_EQ(table.ZoneTextPass(1, ZoneSplitMode::kAtY, 600), 3);
  // No zone has the id 7, which is answered with -1.
  EXPECT_EQ(table.ZoneTextPass(7, ZoneSplitMode::kAtY, 600), -1);
  EXPECT_EQ(Order(), (std::vector{1, 3, 2}));
  // Of the lines at 545, 590, 635 and 680, two lie on each side of the cut at 600.
  EXPECT_EQ(table.ZoneLineCount(1), 2);
  EXPECT_EQ(table.ZoneLineCount(3), 2);
}

TEST_F(DocumentLayout, FragmentsOfOneBlockArePaired) {
  using Pairs = std::vector<std::pair<int, int>>;
  struct Piece {
    Rect box;
    int words;
  };
  const struct {
    const char* what;
    std::vector<Piece> pieces;
    Pairs expected;
  } cases[] = {
      {"words of one row", {{{200, 200, 330, 250}, 1}, {{400, 200, 530, 250}, 1}}, {{1, 2}}},
      {"columns of text", {{{200, 200, 1000, 900}, 8}, {{1100, 200, 1900, 900}, 8}}, {}},
      {"rows of a list", {{{200, 200, 330, 250}, 1}, {{200, 300, 330, 350}, 1}}, {{1, 2}}},
      {"a line below a row, beside a column of text",
       {{{200, 300, 330, 350}, 1},
        {{800, 300, 1900, 900}, 8},
        {{200, 200, 330, 250}, 1},
        {{600, 200, 730, 250}, 1}},
       {{3, 4}}},
      {"far below", {{{200, 200, 330, 250}, 1}, {{200, 900, 330, 950}, 1}}, {}},
      {"one within the other", {{{200, 200, 330, 350}, 1}, {{210, 240, 330, 290}, 1}}, {}},
  };
  for (const auto& [what, pieces, expected] : cases) {
    SCOPED_TRACE(what);
    ToldPage page;
    int id = 0;
    // Ids count from 1 in the order of the pieces, which is what the expected pairs refer to.
    for (const Piece& piece : pieces) Fill(page, ++id, piece.box, piece.words);
    page.End();
    // The metrics are taken from the lines before the zones are paired.
    DocZoneMetricsFromLines(Page(), true);
    Pairs pairs;
    for (const ZonePair& pair : ZoneGraphMerge(Page())) {
      pairs.emplace_back(pair.first->id, pair.second->id);
    }
    EXPECT_EQ(pairs, expected);
  }
}

TEST(ZoneShape, Variance) {
  // A list without values has no variance, and -1 tells that apart from the 0 of a single value.
  EXPECT_EQ(StatVariance({}), -1);
  EXPECT_EQ(StatVariance(EngineVector<int32_t>{7}), 0);
  EXPECT_EQ(StatVariance(EngineVector<int32_t>{1, 3, 5}), 4);  // 17 - 13
}

}  // namespace
}  // namespace dorvane
