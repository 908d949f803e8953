#include "engine/plan/boxed_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>
#include <vector>

#include "engine/plan/page_plan.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "testkit/prose_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::kProseLine;
using testkit::ProseLines;

constexpr int32_t kMargin = 10, kDpi = 300;

// A table of four rows, as one block for each of its columns.
std::vector<testkit::TextBlock> Table(double names, double prices, int first_line) {
  const auto column = [first_line](const char* text, double left) -> testkit::TextBlock {
    return {.runs = {{text}}, .left = left, .top = first_line * kProseLine};
  };
  return {column("Tea\nCoffee\nSoup\nCake", names), column("£1.20\n£2.40\n£3.10\n£0.90", prices)};
}

std::vector<testkit::TextBlock> Ingredients(double amounts, double names, int first_line) {
  std::vector<testkit::TextBlock> table = Table(amounts, names, first_line);
  table[0].runs = {{"900 g\n2\n150 g\n6"}};
  table[1].runs = {{"leeks\nsour apples\nsmoked bacon\neggs"}};
  return table;
}

int32_t PixelsOf(double points) {
  return static_cast<int32_t>((kMargin + points) * kDpi / 72);
}

void AddLevelRule(const Rect& box, int32_t y) {
  RuleLinesHorizontal().push_back({box.left, y, box.right, y, 2});
}

// As a scan may have lost its lower side.
void AddOpenFrame(const Rect& box) {
  AddLevelRule(box, box.top);
  for (const int32_t x : {box.left, box.right}) {
    RuleLinesVertical().push_back({x, box.top, x, box.bottom, 2});
  }
}

void AddFrame(const Rect& box) {
  AddOpenFrame(box);
  AddLevelRule(box, box.bottom);
}

void AddTint(const Rect& box) {
  TextBoxesSet({box});
}

// As they stand below the rows of a table from its first one on.
void AddRulesOfRows(const Rect& box) {
  const int32_t pitch = static_cast<int32_t>(kProseLine * kDpi / 72);
  for (int32_t y = box.top + pitch + pitch / 4; y <= box.bottom; y += pitch) {
    AddLevelRule(box, y);
  }
}

void AddRulesBetweenRows(const Rect& box) {
  AddRulesOfRows(box);
  RuleLinesHorizontal().pop_back();
}

enum class Place { kInset, kAcross, kOfItsColumn };

TEST(BoxedText, IsReadTogether) {
  using enum Place;
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> text, table;
    Rect box;  // in points
    Place place;
  } kCases[] = {
      {"between two columns that make way",
       {ProseLines(0, 0, 180, 3), ProseLines(0, 3, 110, 6), ProseLines(0, 9, 180, 3),
        ProseLines(200, 0, 180, 3), ProseLines(270, 3, 110, 6), ProseLines(200, 9, 180, 3)},
       Table(125, 210, 4),
       {118, 44, 262, 102},
       kInset},
      {"over two columns of three",
       {ProseLines(0, 0, 115, 12), ProseLines(130, 0, 115, 3), ProseLines(260, 0, 115, 3),
        ProseLines(130, 9, 115, 3), ProseLines(260, 9, 115, 3)},
       Table(140, 300, 4),
       {130, 44, 375, 102},
       kInset},
      {"that takes little of the columns beside it, which end there",
       {ProseLines(0, 0, 115, 3), ProseLines(0, 3, 80, 6), ProseLines(0, 9, 115, 1),
        ProseLines(130, 0, 115, 3), ProseLines(260, 0, 115, 3), ProseLines(300, 3, 75, 6)},
       Ingredients(95, 200, 4),
       {88, 44, 292, 102},
       kInset},
      {"over two narrow columns of three, one of which begins below a picture and its caption",
       {ProseLines(0, 0, 105, 4), ProseLines(120, 1, 105, 3), ProseLines(240, 1, 105, 12),
        ProseLines(0, 10, 105, 3), ProseLines(120, 10, 105, 3), ProseLines(120, 0, 225, 1)},
       Table(10, 150, 5),
       {0, 56, 226, 114},
       kInset},
      {"over all columns, which end above it",
       {ProseLines(0, 0, 180, 3),
        ProseLines(200, 0, 180, 2),
        {.runs = {{"and he counted all of them."}}, .left = 200, .top = 2 * kProseLine},
        ProseLines(0, 9, 180, 3),
        ProseLines(200, 9, 180, 3)},
       Table(10, 300, 4),
       {0, 44, 380, 102},
       kAcross},
      {"over all columns, within a sentence of the last one",
       {ProseLines(0, 0, 180, 3), ProseLines(200, 0, 180, 3), ProseLines(0, 9, 180, 3),
        ProseLines(200, 9, 180, 3)},
       Table(10, 300, 4),
       {0, 44, 380, 102},
       kInset},
      {"below narrow columns that end apart",
       {ProseLines(0, 0, 90, 7), ProseLines(105, 0, 90, 6)},
       Table(10, 140, 8),
       {0, 92, 195, 150},
       kAcross},
      {"beside columns, with a line below all",
       {ProseLines(0, 4, 110, 4), ProseLines(130, 4, 110, 4), ProseLines(0, 10, 380, 1)},
       Table(270, 340, 4),
       {262, 44, 380, 102},
       kOfItsColumn},
      {"in a column",
       {ProseLines(0, 0, 180, 12), ProseLines(200, 0, 180, 3), ProseLines(200, 9, 180, 3)},
       Table(210, 320, 4),
       {200, 44, 380, 102},
       kOfItsColumn},
  };
  const struct {
    const char* name;
    void (*add)(const Rect& box);
  } kKinds[] = {{"with a frame", AddFrame},
                {"with three sides of one", AddOpenFrame},
                {"on a tint", AddTint},
                {"with rules below its rows", AddRulesOfRows},
                {"with rules between its rows", AddRulesBetweenRows}};
  for (const auto& [name, text, table, area, place] : kCases) {
    const Rect box = {PixelsOf(area.left), PixelsOf(area.top), PixelsOf(area.right),
                      PixelsOf(area.bottom)};
    for (const auto& [kind, add] : kKinds) {
      SCOPED_TRACE(std::string(name) + ", " + kind);
      std::vector<testkit::TextBlock> blocks = text;
      blocks.insert(blocks.end(), table.begin(), table.end());
      const testkit::TextPage drawn =
          testkit::DrawPage({.width = 420, .height = 170, .margin = kMargin, .dpi = kDpi}, blocks);
      const testkit::ZonedPage page(drawn.image);
      for (const Rect& block : drawn.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
      add(box);
      TextCells cells = FindTextCells();
      const TextApart found = TakeBoxedText(cells, FindTextBoxes(LetterSize(cells)), true);
      EXPECT_EQ(found.insets.size(), place == kInset ? 1u : 0u);
      EXPECT_EQ(found.across.size(), place == kAcross ? 1u : 0u);
      const PagePlan& plan = PlanPage();
      const auto is_table = [&box](const PlanPart& part) {
        return RectIntersection(BoundsOf(part.cells), box) == BoundsOf(part.cells);
      };
      if (place != kOfItsColumn) {
        const auto part = std::ranges::find_if(plan.parts, is_table);
        ASSERT_NE(part, plan.parts.end());
        EXPECT_EQ(part->cells.size(), 8u);  // row by row
        EXPECT_EQ(part - plan.parts.begin(), place == kInset ? std::ssize(plan.parts) - 1 : 2);
      }
      PagePlanFree();
      RuleLinesFree();
      TextBoxesSet({});
    }
  }
}

// All times are as wide as one another, as if they were lines of prose.
TEST(BoxedText, RowsGoOnWithTheTimesBesideThem) {
  const testkit::TextPage drawn = testkit::DrawPage(
      {.width = 420, .height = 220, .margin = kMargin, .dpi = kDpi},
      {{.runs = {{"Friday 25 October, at the school"}}},
       {.runs = {{"08:30 – 08:50\n\n08:50 – 09:20\n\n\n09:20 – 10:35\n\n10:35 – 10:55\n\n\n"
                  "10:55 – 12:10"}},
        .top = 2 * kProseLine},
       {.runs = {{"Coffee and cake\n\nReading aloud\nLouisa Trent, York\n\nBreak\n\nWorkshops\n"
                  "Sums without fear\n\nLunch"}},
        .left = 90,
        .top = 2 * kProseLine},
       {.runs = {{"The car park behind the school is closed."}}, .top = 14 * kProseLine}});
  const testkit::ZonedPage page(drawn.image);
  for (const Rect& block : drawn.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  AddTint({PixelsOf(85), PixelsOf(2 * kProseLine - 2), PixelsOf(380), PixelsOf(13 * kProseLine)});
  TextCells cells = FindTextCells();
  EXPECT_TRUE(TakeBoxedText(cells, FindTextBoxes(LetterSize(cells)), true).IsNone());
  TextBoxesSet({});
}

// Old paper may have darkened from some line on, or have a shadow.
TEST(BoxedText, ColumnsGoOnWherePaperIsDarker) {
  const testkit::TextPage drawn =
      testkit::DrawPage({.width = 420, .height = 170, .margin = kMargin, .dpi = kDpi},
                        {ProseLines(0, 0, 180, 10), ProseLines(200, 0, 180, 10)});
  const testkit::ZonedPage page(drawn.image);
  for (const Rect& block : drawn.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  TextCells cells = FindTextCells();
  const int32_t right = drawn.image.width - 1, bottom = drawn.image.height - 1;
  for (const Rect& dark : {Rect{0, PixelsOf(4 * kProseLine), right, bottom},
                           Rect{0, 0, right, PixelsOf(3 * kProseLine)}}) {
    AddTint(dark);
    EXPECT_TRUE(TakeBoxedText(cells, FindTextBoxes(LetterSize(cells)), true).IsNone()) << dark.top;
  }
  TextBoxesSet({});
}

}  // namespace
}  // namespace dorvane
