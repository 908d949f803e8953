/*
 * Draws small pages with known text, lays zones over them and checks the cells, word spaces and
 * columns that come out. FindTextCells takes no page: it reads the zones that are set up at the
 * time, so a ZonedPage has to be built and given its zones before the call. It also has to stay in
 * scope as long as SpacesIn or anything else follows the pointers in the cells. AddPageZone puts
 * the whole page in one zone, while AddZone gives chosen blocks zones of their own. Where exact
 * edges matter, the expected ones come from the boxes of the drawing.
 */
#include "engine/plan/text_cells.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// An entry of an index may have twenty times as many dots as letters.
TEST(TextCells, ALeaderIsOneWithWhatItJoins) {
  std::string entry = "K";
  // One letter, 50 dots and two digits: if the dots had a say in the size of the cell, they would
  // outvote the three real characters.
  for (int dot = 0; dot < 50; ++dot) entry += " .";
  const testkit::ZonedPage page(testkit::DrawText(entry + " 69").image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  // At 300 dots per inch ten points are 10 * 300 / 72 = 41.7 pixels. The tolerance of 6 lets the
  // size be anything from 36 to 48, far above the height of a dot.
  constexpr int32_t kTenPoints = 42;
  EXPECT_NEAR(cells[0].size, kTenPoints, 6);
}

// A sign of money reaches a little above the digits, a capital far above small letters.
TEST(TextCells, ACapitalIsNoSignOfMoney) {
  const struct {
    const char* text;
    bool is_figure;
  } kCases[] = {{"Bus", false}, {"Error", false}, {"$46.80", true}};
  // In small type the heights of a capital and a small letter are only a few pixels apart, as are
  // those of a sign of money and a digit, so the distinction has to hold at each of the five
  // sizes.
  for (const double points : {8, 9, 10, 11, 12}) {
    for (const auto& [text, is_figure] : kCases) {
      const testkit::ZonedPage page(testkit::DrawText(text, {.points = points}, 200).image);
      page.AddPageZone();
      const TextCells cells = FindTextCells();
      ASSERT_EQ(cells.size(), 1u) << text;
      EXPECT_EQ(cells[0].is_figure, is_figure) << text << " of " << points << " points";
    }
  }
}

// Its other end became a line of its own.
TEST(TextCells, ALeaderWithoutAnEndBelongsToNone) {
  // The page is gone when this returns, so the copied cell is good only for its plain values, such
  // as the box, the words and the flags. Its pointers to the line and the first letter must not be
  // followed.
  const auto cell_of = [](const std::string& entry) {
    const testkit::ZonedPage page(testkit::DrawText(entry).image);
    page.AddPageZone();
    const TextCells cells = FindTextCells();
    // Any other number of cells yields a default cell with an empty box and no words, so the check
    // for two words below fails instead of an element being read that isn't there.
    return cells.size() == 1 ? cells[0] : TextCell();
  };
  // The full stops come after the number here, so the cell has to end at "12" as if they weren't
  // there: the same width, still two words, and still a reference.
  const TextCell entry = cell_of("York, 12"), with_leader = cell_of("York, 12 . . . . . . .");
  EXPECT_EQ(with_leader.box.Width(), entry.box.Width());
  EXPECT_EQ(with_leader.words, 2);
  EXPECT_TRUE(with_leader.ends_in_reference);
}

// As a line that was struck out may have, whose letters are no longer on one baseline.
TEST(TextCells, ALineWithARaisedEndTellsNothingOfItsSlope) {
  // The last two blocks make up one line whose right part is 3 higher than the left one, 41
  // against 44. A slope fitted through both would seem to climb.
  const testkit::TextPage text =
      testkit::DrawPage({.width = 300, .height = 80, .margin = 10},
                        {{.runs = {{"Chairs and tables for a garden party"}}},
                         {.runs = {{"Hundreds of"}}, .top = 44},
                         {.runs = {{"raised ends"}}, .left = 56, .top = 41}});
  const testkit::ZonedPage page(text.image);
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  page.AddZone(blocks[0]);
  // Both halves go into one zone. The slope is that of a zone's text, and this zone has no other
  // line that could outweigh the step.
  Rect line = blocks[1];
  BoxUnion(line, blocks[2]);
  page.AddZone(line);
  // At most one row in a hundred columns.
  for (const TextCell& cell : FindTextCells()) EXPECT_NEAR(cell.slope, 0, 0.01);
}

// By how much the size and the baseline of a cell differ from those of the amount before it.
std::pair<int32_t, int32_t> DifferenceFromAmount(const char* text) {
  // The amount is the first block and the text in question starts further right on the same line,
  // so cells[0] is the amount and back() the other.
  const testkit::ZonedPage page(
      testkit::DrawPage({.width = 160, .height = 40, .margin = 10},
                        {{.runs = {{"318.40"}}}, {.runs = {{text}}, .left = 60}})
          .image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  // ASSERT_EQ can't be used here, as it returns from the function without a value.
  EXPECT_EQ(cells.size(), 2u) << text;
  return {cells.back().size - cells[0].size, cells.back().baseline - cells[0].baseline};
}

// By its own height a dash would be tiny. Its size has to come from the figures beside it.
TEST(TextCells, ADashIsAsLargeAsTheFiguresOfItsRow) {
  EXPECT_NEAR(DifferenceFromAmount("–").first, 0, 4);
}

// The raised 2 ends well above the line on which the m stands. If its lower edge counted, the
// baseline of the cell would move up from that of the amount.
TEST(TextCells, ARaisedFigureStandsOnNoBaseline) {
  EXPECT_NEAR(DifferenceFromAmount("m²").second, 0, 2);
}

// Dirt between two columns may stand on the baseline. A full stop keeps close to its word.
TEST(TextCells, ADotByItselfIsNoMark) {
  const testkit::TextPage text = testkit::DrawPage({.width = 120, .height = 40, .margin = 10},
                                                   {{.runs = {{"crates of"}}},
                                                    {.runs = {{"."}}, .left = 38},
                                                    {.runs = {{"twice. Yet"}}, .left = 44}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  const EngineVector<WordSpace> spaces = SpacesIn(cells[0]);
  const auto is_in_space = [&spaces](const testkit::TrueChar& dot) {
    return std::ranges::any_of(spaces, [&dot](const WordSpace& space) {
      // Strictly inside: the gap has to go on past the dot on both sides, so a dot that merely
      // touches the edge of a space doesn't count.
      return space.gap.left < dot.box.left && space.gap.right > dot.box.right;
    });
  };
  std::vector<bool> dots;
  for (const testkit::TrueChar& letter : text.chars) {
    if (letter.code == U'.') dots.push_back(is_in_space(letter));
  }
  // In the order of drawing: the lone dot lies within a space, the one after "twice" belongs to
  // its word.
  EXPECT_EQ(dots, (std::vector<bool>{true, false}));
}

// However short it is.
TEST(TextCells, AHyphenEndsItsWord) {
  const testkit::TextPage text =
      testkit::DrawPage({.width = 120, .height = 40, .margin = 10},
                        {{.runs = {{"newspa-"}}}, {.runs = {{"wind"}}, .left = 42}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  const EngineVector<WordSpace> spaces = SpacesIn(cells[0]);
  // A hyphen taken for dirt would become part of the space, which would then begin at the "a"
  // before it. The right edge of the first block is that of the hyphen.
  ASSERT_EQ(spaces.size(), 1u);
  EXPECT_EQ(spaces[0].gap.left, text.Boxes(&testkit::TrueChar::block)[0].right);
}

// In small print only the white between columns may look like a space.
TEST(TextCells, LinesThroughSeveralColumnsHaveAllTheirWords) {
  constexpr double kColumn = 130;
  std::vector<testkit::TextBlock> columns;
  for (const char* const text :
       {"the cows had gone home", "and by the end of May", "all the mud lay bare there"}) {
    // The size is read before the block is added, so the columns start at 0, 130 and 260.
    columns.push_back({.runs = {{text}}, .left = kColumn * static_cast<double>(columns.size())});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 40, .margin = 10, .dpi = 150}, columns);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  std::vector<int32_t> words;
  for (const TextCell& cell : FindTextCells()) words.push_back(cell.words);
  // One cell for each column, from left to right, with the words of the three texts as counted by
  // hand. A space missed within a column would make its number smaller.
  EXPECT_EQ(words, (std::vector<int32_t>{5, 6, 6}));
}

// Two headings with a rule between them may have become one line.
TEST(TextCells, ARuleBetweenColumnsIsNoLetter) {
  testkit::TextPage text =
      testkit::DrawPage({.width = 120, .height = 40, .margin = 10, .dpi = 300},
                        {{.runs = {{"Ferry"}}}, {.runs = {{"Harbour"}}, .left = 38}});
  const std::vector<Rect> headings = text.Boxes(&testkit::TrueChar::block);
  const int32_t rule = (headings[0].right + headings[1].left) / 2;
  // Halfway between the headings, and 4 pixels past them above and below, so it's taller than the
  // letters beside it.
  text.image.Fill({rule, headings[0].top - 4, rule + 1, headings[0].bottom + 4});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  const EngineVector<WordSpace> spaces = SpacesIn(cells[0]);
  ASSERT_EQ(spaces.size(), 1u);
  // The gap is as wide as if there were no rule: it's neither cut in two nor does it end at the
  // rule.
  EXPECT_EQ(spaces[0].gap.left, headings[0].right);
  EXPECT_EQ(spaces[0].gap.right, headings[1].left);
}

// Where a rule was removed, pieces may stay between the rows of its table.
TEST(TextCells, WhatIsLeftOfARuleIsNoText) {
  constexpr double kSpacing = 1.45;
  testkit::TextPage text = testkit::DrawPage(
      {.width = 200, .height = 80, .margin = 10, .dpi = 300},
      {{.runs = {{"Petrol\nDentist\nRent"}}, .line_spacing = kSpacing},
       {.runs = {{"91.44\n197.93\n234.64"}}, .left = 140, .line_spacing = kSpacing}});
  const std::vector<Rect> columns = text.Boxes(&testkit::TrueChar::block);
  // A third of the height of three rows is about one pitch less a part of the white, and 6 more
  // leads to the white below the first row. Column 400 lies between the labels and the amounts.
  const int32_t row = columns[0].top + columns[0].Height() / 3 + 6, middle = 400;
  // One flat piece, then an upright one that reaches down beside the second row, where it could
  // pass for a thin letter.
  text.image.Fill({middle, row, middle + 40, row});
  text.image.Fill({middle + 120, row, middle + 122, row + 40});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // Three labels and three amounts: the pieces neither add a cell nor join a label to its amount.
  EXPECT_EQ(FindTextCells().size(), 6u);
}

// A drawing may be as large, but belongs to no headline.
TEST(TextCells, AHeadlineMayEndInAShortLine) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more. In the "
      "evenings "
      "he sat on the landing and told them how high the water had stood when he was a boy.";
  constexpr double kLarge = 52;
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 220, .margin = 10, .dpi = 300},
                        {{.runs = {{"The old ferry", {.points = kLarge}}}},
                         {.runs = {{"today", {.points = kLarge}}}, .top = 1.1 * kLarge},
                         {.runs = {{kProse}}, .top = 130, .width = 180},
                         {.runs = {{"O", {.points = 90}}}, .left = 300, .top = 110}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  // Each block is a zone by itself, so "today" is the only line of its zone and nothing there
  // shows that it is text. What speaks for it is the line of the same size above it, which the "O"
  // doesn't have.
  for (const Rect& block : blocks) page.AddZone(block);
  const TextCells cells = FindTextCells();
  EXPECT_EQ(std::ranges::count(cells, blocks[1], &TextCell::box), 1);
  EXPECT_EQ(std::ranges::count(cells, blocks[3], &TextCell::box), 0);
}

// The rule between them is gone.
TEST(TextCells, HeadingsOfOtherSizesAreApart) {
  // The small heading starts 17.7 down and is 17.5 points high, so it ends at about 35, within the
  // 43 points of the large one. Their rows overlap, and only the difference in size tells them
  // apart.
  const testkit::TextPage text =
      testkit::DrawPage({.width = 520, .height = 90, .margin = 10, .dpi = 300},
                        {{.runs = {{"Fog shuts two", {.points = 17.5}}}, .top = 17.7},
                         {.runs = {{"Shops ready", {.points = 43}}}, .left = 107}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  EXPECT_EQ(FindTextCells().size(), 2u);
}

// The bar stands 10 pixels to the left of the entry and reaches 22 past it above and below. The
// box has to equal that of the entry exactly, since a bar taken in would move its left edge.
TEST(TextCells, PiecesOfRulesBelongToNoCell) {
  testkit::TextPage text =
      testkit::DrawPage({.width = 120, .height = 60, .margin = 20}, {{.runs = {{"30 minutes"}}}});
  const Rect entry = text.Boxes(&testkit::TrueChar::block)[0];
  text.image.Fill({entry.left - 14, entry.top - 22, entry.left - 10, entry.bottom + 22});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const TextCells cells = FindTextCells();
  ASSERT_EQ(cells.size(), 1u);
  EXPECT_EQ(cells[0].box, entry);
}

// A label of several lines stands beside them.
TEST(TextCells, RowsHalfALineApartAreTwo) {
  // Ten-point lines with this spacing are 11 apart, so at 5.5 the years stand midway between the
  // first two lines of the label.
  constexpr double kSpacing = 1.1, kHalfALine = 5.5;
  const testkit::ZonedPage page(
      testkit::DrawPage({.width = 300, .height = 80, .margin = 10, .dpi = 150},
                        {{.runs = {{"Estimated travel from\ntax-paid gasoline as\nper cent"}},
                          .line_spacing = kSpacing},
                         {.runs = {{"1926"}}, .left = 160, .top = kHalfALine},
                         {.runs = {{"1927"}}, .left = 200, .top = kHalfALine}})
          .image);
  page.AddPageZone();
  std::map<int32_t, int> cells_in_line;
  for (const TextCell& cell : FindTextCells()) ++cells_in_line[cell.line];
  std::vector<int> counts;
  for (const auto& [line, count] : cells_in_line) counts.push_back(count);
  // The map is ordered by line numbers, which say nothing about the counts, so these are sorted
  // before they are compared.
  std::ranges::sort(counts);
  // Three lines of the label, and the two years on a line of their own. Had they joined a line of
  // the label, the counts would be 1, 1 and 3.
  EXPECT_EQ(counts, (std::vector<int>{1, 1, 1, 2}));
}

// Those of a table stand below one another. What a gap parts may be in zones of its own.
TEST(TextCells, JustifiedProseHasWideGaps) {
  const struct {
    const char* name;
    std::vector<std::pair<const char*, const char*>> lines;  // up to a gap, and after it
    bool is_running;
  } kCases[] = {{"prose",
                 {{"The old ferry", "came from Northquay"},
                  {"with a few barrels of", "salt and"},
                  {"a goat", "that belonged to nobody,"},
                  {"so the ferryman took it", "home to"},
                  {"his wife,", "who did not like any goats."},
                  {"Nobody asked them.", "Years later"}},
                 true},
                {"a table",
                 {{"The old ferry", "of the Northquay line"},
                  {"The new ferry", "of the Whitby line"},
                  {"A small boat", "of nobody, as it seems"},
                  {"Another boat", "of the miller in York"}},
                 false}};
  constexpr double kWidth = 165;
  for (const auto& [name, lines, is_running] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const auto& [start, end] : lines) {
      // Two blocks are added for each line, so the halved size is the number of the line: with 4
      // blocks there, the third line starts at 24. It has to be worked out before the first of the
      // two is added.
      const double top = 12 * static_cast<double>(blocks.size() / 2);
      blocks.push_back({.runs = {{start}}, .top = top, .width = kWidth});
      // The end is set against the right edge, so the gap takes up whatever the words leave. In
      // the prose it shifts from line to line, as "a goat" is much shorter than "with a few
      // barrels of"; in the table the starts are about equally long and the gaps line up.
      blocks.push_back(
          {.runs = {{end}}, .top = top, .width = kWidth, .alignment = testkit::Alignment::kRight});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 200, .height = 100, .margin = 10, .dpi = 300}, blocks);
    // The answer may not depend on the zones: the halves of a line have to be put together again
    // even if they come from different ones.
    for (const bool are_apart : {false, true}) {
      const testkit::ZonedPage page(text.image);
      if (are_apart) {
        for (const Rect& part : text.Boxes(&testkit::TrueChar::block)) page.AddZone(part);
      } else {
        page.AddPageZone();
      }
      EXPECT_EQ(TextColumn(FindTextCells()).is_running, is_running)
          << name << (are_apart ? ", in parts" : "");
    }
  }
}

// However short they are. Names may all be about as long as one another.
TEST(TextCells, LinesOfProseAreFullOrEndInAStop) {
  // Counted in letters, the longest line of the prose has 18. "had paid for." would have room for
  // "It", with 16, but ends in a stop. The names leave no room either: "Tom Hollis" with "Martha"
  // would take 17 of 14. So full lines alone don't make prose, and none of the names ends in a
  // stop.
  const struct {
    const char* text;
    bool is_running;
  } kCases[] = {
      {"The old ferry was\nfull of salt and\ncrates that nobody\nhad paid for.\nIt never left.",
       true},
      {"Theodore Marsh\nAnn Wetherby\nTom Hollis\nMartha Berg\nJohn Winter", false}};
  for (const auto& [text, is_running] : kCases) {
    const testkit::ZonedPage page(testkit::DrawText(text).image);
    page.AddPageZone();
    EXPECT_EQ(TextColumn(FindTextCells()).is_running, is_running) << text;
  }
}

}  // namespace
}  // namespace dorvane
