/*
 * Lays out zones on a blank page as if traced from masks, runs the joins and compares the zones
 * and labels that are left. Trace sets up both the zones and the label map, Resolve runs the
 * passes with the masks a test names, and Found reads the zones back in cells. Tests can call
 * Trace again for a fresh start within one page.
 */
#include "engine/prep/zone_joins.h"

#include <gtest/gtest.h>

#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using enum ZoneClass;

// The page is 2400 / 8 = 300 cells wide and high, which is also the size of the masks.
constexpr int kSide = 2400, kCell = 8;

// A zone as it's traced from the masks, or as it's expected afterwards. Boxes are given in cells.
struct Traced {
  // Both ends of a box belong to it, so cells 10 to 14 are five cells.
  ZoneClass zone_class;
  Rect cells;
  ZoneType type = ZoneType::kPlain;

  // The type is compared too, so a join that gives the right box but the wrong type fails.
  friend bool operator==(const Traced&, const Traced&) = default;
};
using Zones = std::vector<Traced>;

void PrintTo(const Traced& zone, std::ostream* out) {
  const Rect& box = zone.cells;
  *out << static_cast<int>(zone.zone_class) << "/" << static_cast<int>(zone.type) << " {"
       << box.left << ", " << box.top << ", " << box.right << ", " << box.bottom << "}";
}

// Null for masks that haven't been made.
struct Masks {
  // A null pointer becomes an empty bitmap in Resolve, which differs from a blank mask that has a
  // size but no ink.
  const Bitmap *text = nullptr, *solid = nullptr, *picture = nullptr, *h_rules = nullptr,
               *v_rules = nullptr;
};

// A blank page of 300 dots per inch with traced zones in its label map.
class ZoneJoins : public testing::Test {
 protected:
  ZoneJoins() : page_(Bitmap(kSide, kSide)), blank_(kSide / kCell, kSide / kCell) {
    EXPECT_EQ(ZoningLabelTableReset(), 0);
  }
  // The table is freed in the body, before the members and with them the page go.
  ~ZoneJoins() override { ZoningLabelTableFree(); }

  void Trace(const Zones& zones) {
    // Zones of an earlier case are removed and the labels cleared, so that cases can't affect each
    // other.
    ZonesRemoveAll();
    LabelEquivTable& table = *ZoningLabelTable();
    LabelEquivReset(table, 0);
    // Something to tell by how far the page's text reaches.
    table.text = {10, 10, 289, 289};
    for (const Traced& traced : zones) {
      const Rect& cells = traced.cells;
      // The last cell is taken to its last pixel: cells 10 to 14 become pixels 80 to 119, and
      // Found gets 14 back from 119 / 8.
      const Rect box = {cells.left * kCell, cells.top * kCell, cells.right * kCell + kCell - 1,
                        cells.bottom * kCell + kCell - 1};
      const int zone = ZoneUpdate(kNewZone, {{ZoneProperty::kClass, traced.zone_class}},
                                  EngineVector<Point>{{box.left, box.top},
                                                      {box.right, box.top},
                                                      {box.right, box.bottom},
                                                      {box.left, box.bottom}});
      BoxUnion(table.labelled, cells);
      for (int y = cells.top; y <= cells.bottom; ++y) {
        // A zone's number is its label. Where boxes overlap, the zone traced later owns the cells.
        std::fill(table.map.Row(y) + cells.left, table.map.Row(y) + cells.right + 1,
                  static_cast<uint16_t>(zone));
      }
    }
  }

  static Zones Found() {
    Zones zones;
    // Zones come in the order of the walk, so the expected lists must have that order as well.
    for (const int zone : ZoneWalk(kEveryZone)) {
      const Rect box = ZoneGetBox(zone);
      zones.push_back({ZoneGetClass(zone),
                       {box.left / kCell, box.top / kCell, box.right / kCell, box.bottom / kCell},
                       ZoneGetType(zone)});
    }
    return zones;
  }

  static int LabelAt(int x, int y) { return ZoningLabelTable()->map.Row(y)[x]; }

  static void Resolve(const Masks& masks = {}) {
    const Bitmap none;
    const auto or_none = [&none](const Bitmap* mask) -> const Bitmap& {
      return mask != nullptr ? *mask : none;
    };
    ZoneOverlapResolve({.text = or_none(masks.text),
                        .solid = or_none(masks.solid),
                        .picture = or_none(masks.picture),
                        .h_rules = or_none(masks.h_rules),
                        .v_rules = or_none(masks.v_rules)});
  }

  Bitmap MaskOf(const Rect& cells) const {
    Bitmap mask = BitmapClone(blank_);
    RowsFillBox(mask, cells);
    return mask;
  }

  testkit::ZonedPage page_;
  Bitmap blank_;
};

// The cases come in pairs around a limit. A piece of a picture with 16 of its 20 columns inside is
// joined, one with 6 of 20 is not. Words six cells high join over gaps of one and two cells, 8 and
// 16 pixels, but headings with three cells between them, 24 pixels, stay apart. Two texts side by
// side between rules make a framed zone, a single one stays text between two rules, and upright
// rules make it a table.
TEST_F(ZoneJoins, WhatBelongsTogetherIsOneZone) {
  const struct {
    const char* name;
    Zones traced, joined;
  } kCases[] = {{"columns stay apart",
                 {{kText, {10, 10, 100, 200}}, {kText, {105, 10, 200, 200}}},
                 {{kText, {10, 10, 100, 200}}, {kText, {105, 10, 200, 200}}}},
                {"a piece of a picture that lies mostly in it",
                 {{kPicture, {20, 20, 99, 99}}, {kPicture, {84, 40, 103, 60}}},
                 {{kPicture, {20, 20, 103, 99}}}},
                {"a picture beside it",
                 {{kPicture, {20, 20, 99, 99}}, {kPicture, {94, 40, 113, 60}}},
                 {{kPicture, {20, 20, 99, 99}}, {kPicture, {94, 40, 113, 60}}}},
                {"text in text",
                 {{kText, {10, 10, 150, 100}}, {kText, {50, 50, 70, 55}}},
                 {{kText, {10, 10, 150, 100}}}},
                {"words of a heading",
                 {{kText, {10, 10, 40, 15}}, {kText, {42, 10, 90, 15}}, {kText, {93, 10, 130, 15}}},
                 {{kText, {10, 10, 130, 15}}}},
                {"headings of two columns",
                 {{kText, {10, 10, 60, 15}}, {kText, {64, 10, 130, 15}}},
                 {{kText, {10, 10, 60, 15}}, {kText, {64, 10, 130, 15}}}},
                {"the first word of a paragraph",
                 {{kText, {10, 10, 14, 14}}, {kText, {17, 8, 130, 100}}},
                 {{kText, {10, 8, 130, 100}}}},
                {"a framed list in two columns",
                 {{kHorizontalRule, {20, 20, 120, 20}},
                  {kText, {22, 25, 60, 30}},
                  {kText, {75, 25, 115, 30}},
                  {kHorizontalRule, {20, 40, 120, 40}},
                  {kText, {20, 60, 200, 200}}},
                 {{kText, {20, 20, 120, 40}, ZoneType::kFramed}, {kText, {20, 60, 200, 200}}}},
                {"lines of a column between two rules",
                 {{kHorizontalRule, {20, 20, 120, 20}},
                  {kText, {20, 25, 120, 30}},
                  {kHorizontalRule, {20, 40, 120, 40}}},
                 {{kHorizontalRule, {20, 20, 120, 20}},
                  {kText, {20, 25, 120, 30}},
                  {kHorizontalRule, {20, 40, 120, 40}}}},
                {"a ruled table",
                 {{kHorizontalRule, {20, 20, 120, 20}},
                  {kVerticalRule, {20, 20, 20, 40}},
                  {kText, {22, 25, 60, 30}},
                  {kVerticalRule, {68, 20, 68, 40}},
                  {kText, {75, 25, 115, 30}},
                  {kVerticalRule, {120, 20, 120, 40}},
                  {kHorizontalRule, {20, 40, 120, 40}}},
                 {{kText, {20, 20, 120, 40}, ZoneType::kTable}}}};
  for (const auto& c : kCases) {
    Trace(c.traced);
    // No masks are given, so the pass that needs a mask of horizontal rules doesn't run, and the
    // joins here come from the zones alone.
    Resolve();
    EXPECT_EQ(Found(), c.joined) << c.name;
  }
}

TEST_F(ZoneJoins, TheLabelMapFollows) {
  Trace({{kPicture, {20, 20, 99, 99}},
         {kPicture, {84, 40, 103, 60}},
         {kText, {200, 200, 200, 201}},
         {kText, {20, 220, 100, 260}}});
  Resolve();
  // Cell (103, 50) lay in the second picture alone, so an equal label shows that the map follows
  // the join.
  EXPECT_EQ(LabelAt(103, 50), LabelAt(20, 20));
  EXPECT_EQ(LabelAt(200, 200), 0);  // a speck
  // The text was traced fourth and joined nothing, so it keeps its own number.
  EXPECT_EQ(LabelAt(30, 240), 4);
}

TEST_F(ZoneJoins, ARuleRightUnderTextBelongsToIt) {
  const Zones traced = {{kText, {20, 20, 120, 25}}, {kHorizontalRule, {22, 26, 118, 26}}};
  // The rule must be in the mask as well as among the zones, since ZonesJoinVertical runs just
  // when this mask has ink.
  const Bitmap rules = MaskOf({22, 26, 118, 26});
  Trace(traced);
  Resolve({.h_rules = &rules});
  EXPECT_EQ(Found(), (Zones{{kText, {20, 20, 120, 26}}}));
  EXPECT_EQ(LabelAt(30, 22), LabelAt(30, 26));
  // Two cells without a label would be equal too, so the label must also differ from 0.
  EXPECT_NE(LabelAt(30, 22), 0);
}

TEST_F(ZoneJoins, SmallTextStaysOnItsSideOfARule) {
  const Zones traced = {{kText, {10, 20, 14, 24}}, {kText, {20, 8, 130, 100}}};
  // The rule at column 17 stands in the gap of five cells between the small text, which ends at
  // 14, and the large one, which begins at 20.
  const Bitmap rule = MaskOf({17, 0, 17, 150});
  Trace(traced);
  Resolve({.v_rules = &rule});
  EXPECT_EQ(Found(), traced);
  // The first run changed nothing, so the same zones can be used again, now without the rule to
  // keep them apart.
  Resolve();
  EXPECT_EQ(Found(), (Zones{{kText, {10, 8, 130, 100}}}));
}

TEST_F(ZoneJoins, LabelsOfADrawingBelongToIt) {
  const Zones traced = {{kPicture, {20, 20, 149, 149}}, {kText, {40, 40, 70, 44}}};
  // The solid mask fills the picture's whole box, label included.
  const Bitmap solid = MaskOf({20, 20, 149, 149});
  Trace(traced);
  Resolve({.solid = &solid});
  EXPECT_EQ(Found(), (Zones{{kPicture, {20, 20, 149, 149}}}));
  // The lines of a chart have white between them, with a legend.
  const Bitmap lines = MaskOf({20, 90, 149, 149});
  Trace(traced);
  Resolve({.solid = &solid, .picture = &lines});
  EXPECT_EQ(Found(), traced);
  // A frame around text is no drawing.
  const Bitmap text = MaskOf({40, 40, 120, 120});
  Trace(traced);
  Resolve({.text = &text, .solid = &solid});
  EXPECT_EQ(Found(), traced);
}

}  // namespace
}  // namespace dorvane
