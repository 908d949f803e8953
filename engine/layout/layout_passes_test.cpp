/*
 * Tests the layout analysis on made-up pages of plain boxes. BoxPage stands in for the document:
 * the analysis reads zones, pictures and rules from it and writes kinds, joins and the reading
 * order back into it. Most tests fill a BoxPage, call Analyse and then look at the order or the
 * zones that are left; one builds an LaPage itself to reach a single step.
 */
#include "engine/layout/layout_passes.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>
#include <set>

#include "engine/layout/analysis_run.h"
#include "engine/layout/block_growth.h"
#include "engine/layout/zone_regions.h"

namespace dorvane {
namespace {

// A page as a list of boxes. Zones may be joined when the test says so.
class BoxPage final : public LaCallbackTable {
 public:
  struct Zone {
    Rect box;
    int32_t lines = 1;
    DocZoneKind kind = DocZoneKind::kText;
    int32_t column_count = 0;
    std::set<DocLayoutFlag> flags = {};
  };

  // Texts and pictures draw their ids from one counter, so ids rise in the order of adding. The
  // line count comes from the height: 120 gives 3 lines, and 26 still gives 1.
  uint32_t AddText(const Rect& box) {
    zones[++last_id] = {box, std::max(box.Down() / 40, 1)};
    return last_id;
  }
  uint32_t AddPicture(const Rect& box) {
    pictures.push_back({++last_id, box});
    return last_id;
  }
  void AddRule(const Rect& line) {
    // The longer side decides the direction, and a square counts as vertical. Rules are numbered
    // apart from zones and pictures, from 1.
    const bool horizontal = line.Across() > line.Down();
    rules.push_back({.id = static_cast<uint32_t>(rules.size()) + 1,
                     .horizontal = horizontal,
                     .centre_x = line.MiddleX(),
                     .centre_y = line.MiddleY(),
                     .length = horizontal ? line.Across() : line.Down()});
  }

  Rect PageBox() override { return page_box; }
  EngineVector<LaZone> Zones() override {
    EngineVector<LaZone> all;
    for (const auto& [id, zone] : zones) {
      // Separate zones and lists are reported as such. Other kinds, such as a footer set through
      // SetZoneKind, show up as text here, while ZoneKind gives the real one.
      const bool told = zone.kind == DocZoneKind::kSeparate || zone.kind == DocZoneKind::kList;
      all.push_back({id, told ? zone.kind : DocZoneKind::kText});
    }
    return all;
  }
  EngineVector<LaPicture> Pictures() override { return pictures; }
  EngineVector<LaRuleLine> RuleLines() override { return rules; }
  Rect ZoneBox(uint32_t zone) override { return zones.at(zone).box; }
  LaZoneText ZoneText(uint32_t zone) override {  // single lines are bold
    return {.point_size = 10, .style_a = zones.at(zone).lines == 1 ? 1 : 0};
  }
  int32_t ZoneLineCount(uint32_t zone) override { return zones.at(zone).lines; }
  DocZoneKind ZoneKind(uint32_t zone) override { return zones.at(zone).kind; }
  bool ZoneMark(uint32_t) override { return false; }
  bool ZoneFlag(uint32_t zone, DocLayoutFlag flag) override {
    return zones.at(zone).flags.contains(flag);
  }
  // Refusing a join keeps every zone, which tests comparing ids rely on. Otherwise `zone` takes
  // over the box and lines of `other` before that is erased, and its id is gone from then on.
  bool ZoneJoin(uint32_t zone, uint32_t other) override {
    if (!joins) return false;
    BoxUnion(zones.at(zone).box, zones.at(other).box);
    zones.at(zone).lines += zones.at(other).lines;
    return zones.erase(other) == 1;
  }
  Rect PictureBox(uint32_t) override { return {}; }
  void SetPictureBox(uint32_t, const Rect&) override {}
  // Clearing here means that the order holds the latest output alone, even if it is written more
  // than once.
  void OutputOrderBegin() override { order.clear(); }
  void OutputOrderAppend(uint32_t zone) override { order.push_back(zone); }
  void OutputOrderEnd() override {}
  void SetZoneKind(uint32_t zone, DocZoneKind kind) override { zones.at(zone).kind = kind; }
  void SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) override {
    if (value) zones.at(zone).flags.insert(flag);
    if (!value) zones.at(zone).flags.erase(flag);
  }
  void SetZoneColumnCount(uint32_t zone, int32_t count) override {
    zones.at(zone).column_count = count;
  }
  void SetZoneColumnNumber(uint32_t, int32_t) override {}
  void SetZoneColumnIndex(uint32_t, int32_t) override {}
  void SetZoneCell(const LACellRgn&) override {}

  bool joins = false;
  Rect page_box = {0, 0, 2100, 2970};
  // Sorted by id, which gives Zones() a stable order and lets the random test compare ids
  // directly.
  std::map<uint32_t, Zone> zones;
  EngineVector<LaPicture> pictures;
  EngineVector<LaRuleLine> rules;
  std::vector<uint32_t> order;
  uint32_t last_id = 0;
};

void Analyse(BoxPage& boxes) {
  // The merge mode stays 0, so text is merged up front only where there is a single column. With
  // join_zones off, regions merged across a picture keep their own zones.
  const LaRunOptions run = {
      .regions = {.join_zones = false}, .merge = {.may_merge = true}, .text_mode = true};
  LaPrepass(boxes, run);
  LaRunOnZones(boxes, run);
}

struct KnownOrder {
  const char* name;
  std::vector<Rect> texts;  // in reading order
  std::vector<Rect> pictures = {};
  std::vector<Rect> rules = {};
};

// Joins are off, so each text must come out under its own id. In the last page the caption is
// expected after the right column, although it stands in the left one.
TEST(LayoutOrder, PagesWithAKnownOrder) {
  const KnownOrder pages[] = {
      {"two columns below a title",
       {{200, 200, 1900, 320}, {200, 400, 1000, 2700}, {1100, 400, 1900, 2700}}},
      {"three columns in pieces",
       {{200, 400, 700, 1500},
        {200, 1560, 700, 2700},
        {800, 400, 1300, 2700},
        {1400, 400, 1900, 1000},
        {1400, 1060, 1900, 2700}}},
      {"header, column, footer",
       {{900, 100, 1200, 140}, {200, 300, 1900, 2600}, {1000, 2750, 1100, 2790}}},
      {"sections with columns of their own",
       {{200, 200, 1900, 300},
        {200, 400, 1000, 1200},
        {1100, 400, 1900, 1200},
        {200, 1400, 1900, 1500},
        {200, 1600, 700, 2700},
        {800, 1600, 1300, 2700},
        {1400, 1600, 1900, 2700}}},
      {"wide paragraphs between columns, a line apart",
       {{200, 200, 1900, 500},
        {200, 530, 1000, 1200},
        {1100, 530, 1900, 1180},
        {200, 1230, 1900, 1500},
        {200, 1530, 1000, 2200},
        {1100, 1530, 1900, 2300},
        {200, 2330, 1900, 2700}}},
      {"caption below a picture in a column",
       {{200, 400, 1000, 1300}, {1100, 400, 1900, 2700}, {200, 2130, 1000, 2170}},
       {{200, 1400, 1000, 2100}}},
  };
  for (const KnownOrder& known : pages) {
    SCOPED_TRACE(known.name);
    BoxPage boxes;
    std::vector<uint32_t> expected;
    // Texts go in before pictures, so the expected ids are simply 1, 2, 3 and so on.
    for (const Rect& text : known.texts) expected.push_back(boxes.AddText(text));
    for (const Rect& picture : known.pictures) boxes.AddPicture(picture);
    for (const Rect& rule : known.rules) boxes.AddRule(rule);
    Analyse(boxes);
    EXPECT_EQ(boxes.order, expected);
  }
}

TEST(LayoutMargins, TheOuterRowsOfTablesAreNoHeadersOrFooters) {
  BoxPage boxes;
  const auto add_table = [&boxes](int32_t top) {
    // Five rows of five cells, each 26 high and so a single line. From top 200 the rows start at
    // 200, 250, 300, 350 and 400.
    for (int32_t y = top; y < top + 250; y += 50) {
      for (int32_t x = 200; x < 2000; x += 420) boxes.AddText({x, y, x + 120, y + 26});
    }
  };
  add_table(200);
  boxes.AddText({200, 600, 1000, 1900});
  boxes.AddText({1100, 600, 1900, 1900});
  add_table(2100);
  // Stands alone below the lower table, whose last row ends at 2326, and is the one zone that may
  // become a footer.
  const uint32_t number = boxes.AddText({1020, 2500, 1080, 2526});
  Analyse(boxes);
  for (const auto& [id, zone] : boxes.zones) {
    EXPECT_FALSE(IsHeaderKind(zone.kind)) << id;
    EXPECT_EQ(IsFooterKind(zone.kind), id == number) << id;
  }
}

TEST(LayoutJoins, ParagraphsBelowEachOther) {
  const struct {
    const char* name;
    Rect picture;
    Rect last;
    size_t zones;
  } kCases[] = {{"a column", {1300, 400, 1900, 1000}, {200, 1240, 1000, 1900}, 1},
                {"a picture between them", {200, 700, 1000, 1200}, {200, 1240, 1000, 1900}, 2},
                {"columns", {1300, 400, 1900, 600}, {1100, 700, 1900, 1200}, 2}};
  for (const auto& [name, picture, last, zones] : kCases) {
    SCOPED_TRACE(name);
    BoxPage boxes;
    // Without this ZoneJoin would refuse, and each case would end with two zones.
    boxes.joins = true;
    boxes.AddText({200, 200, 1000, 660});
    boxes.AddText(last);
    boxes.AddPicture(picture);
    Analyse(boxes);
    EXPECT_EQ(boxes.zones.size(), zones);
  }
}

TEST(LayoutBlocks, ColumnsInARowAreATable) {
  BoxPage boxes;
  boxes.joins = true;
  // Four equal columns, 360 wide with gaps of 40.
  for (const int32_t left : {20, 420, 820, 1220}) boxes.AddText({left, 20, left + 360, 2500});
  LaPage page(boxes.page_box.right, boxes.page_box.bottom, &boxes);
  ZoneToLaRegions(page, boxes, true);
  LaTextBlock apart;
  for (LATextRgn& region : page.regions.texts) {
    // Each region is marked as standing apart and put into one block, which is the input that the
    // regrouping is given here instead of a full analysis.
    region.SetApart(LaReason::kPageEdge);
    apart.Add(region);
  }
  LaRegroupPageBlock(page, apart);
  EXPECT_EQ(boxes.zones.size(), 1U);
}

// Whatever a page looks like, each zone that is left is read once.
TEST(LayoutOrder, EveryZoneIsReadOnce) {
  // Setting the variable to anything, even to nothing, selects the long run.
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 10'000 : 60;
  // The fixed seed gives the same pages on every run, so a failing round can be repeated. The
  // plain remainder helps, since the standard distributions may differ between libraries.
  std::mt19937 random(1);
  const auto up_to = [&random](int most) { return static_cast<int32_t>(random() % (most + 1)); };
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    BoxPage boxes;
    boxes.joins = round % 2 == 0;
    // Every twentieth page may be crowded, and a count of 0 tests the empty page.
    const int count = up_to(round % 20 == 0 ? 500 : 60);
    const int32_t size = 20 + up_to(1500);
    for (int i = 0; i < count; ++i) {
      const int32_t left = up_to(2000), top = up_to(2900);
      // Clipped to the page, yet at least 5 wide and high, as left is at most 2000 and top at most
      // 2900.
      const Rect box = {left, top, std::min(left + 5 + up_to(size), 2100),
                        std::min(top + 5 + up_to(size), 2970)};
      // Out of ten values, one gives a picture, two give rules and seven give text.
      const int kind = up_to(9);
      if (kind == 0) {
        boxes.AddPicture(box);
      } else if (kind == 1) {
        // The thickness of 2 is below the least length of 5, so AddRule gets the direction right.
        boxes.AddRule({box.left, box.top, box.right, box.top + 2});
      } else if (kind == 2) {
        boxes.AddRule({box.left, box.top, box.left + 2, box.bottom});
      } else {
        boxes.AddText(box);
      }
    }
    Analyse(boxes);
    std::vector<uint32_t> left;
    for (const auto& [id, zone] : boxes.zones) left.push_back(id);
    // Sorting drops the sequence, which is not tested here. A zone that is missing, read twice or
    // already joined into another still makes the lists differ.
    std::sort(boxes.order.begin(), boxes.order.end());
    EXPECT_EQ(boxes.order, left);
  }
}

}  // namespace
}  // namespace dorvane
