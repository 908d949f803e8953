/*
 * Draws pages of text blocks and checks which of their cells are taken for a table across columns,
 * and whether the columns go on below it. Each case is drawn at 300 dpi, and the boxes of its
 * blocks become zones of the page. FindTextCells takes no arguments and walks these zones, so they
 * must be added before it is called. The cells then go to FindTablesAcross with their median size
 * as the measure, and one table with a known number of cells is expected, or none.
 */
#include "engine/plan/split_columns.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/prose_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::kProseLine;
using testkit::ProseLines;

// The line counts steps of kProseLine from the top: 4 leaves room for four of them above, and a
// fraction such as 5.1 puts a block between two steps.
testkit::TextBlock Text(const char* text, double left, double line) {
  return {.runs = {{text}}, .left = left, .top = line * kProseLine};
}

// The lines are made at the top and then moved as one block, since the line may be a fraction
// here, such as 5.35.
testkit::TextBlock Prose(double left, double line, double width, int lines) {
  testkit::TextBlock block = ProseLines(left, 0, width, lines);
  block.top = line * kProseLine;
  return block;
}

// In the columns of which the second one begins where others of the page do.
std::vector<testkit::TextBlock> Table(double line) {
  // Each block holds a heading and three entries, so the table has 4 times 4 = 16 cells, the
  // number that the first test expects.
  return {Text("Month\nJuly\nAugust\nMay", 0, line), Text("Cows\n12\n9\n14", 110, line),
          Text("Goats\n31\n28\n17", 200, line), Text("Carts\n6\n11\n8", 310, line)};
}

constexpr char kSentences[] =
    "The river had been low all summer.\nBy the end of August the ferry lay\non the mud like a "
    "forgotten thing.";
// Differs from the sentences above in its last words alone: no stop ends it, so the reader must
// look for the rest elsewhere.
constexpr char kWithinSentence[] =
    "The river had been low all summer.\nBy the end of August the ferry lay\non the mud like a "
    "thing that some";
// Begins within a sentence and ends with a stop, so it can complete the text above from below the
// table as well as from the next column.
constexpr char kRest[] =
    "person had forgotten there, once.\nPeople crossed it with their shoes\nin their hands, and "
    "rather slowly.";

TEST(SplitColumns, TextGoesOnBelowATableOrEndsAboveIt) {
  // Each pair holds the left and the right column. In the last case the left one breaks off, but
  // the right one completes it above the table, so an open end alone doesn't mean that the columns
  // go on below.
  const struct {
    const char* name;
    const char *above[2], *below[2];
    bool go_on;
  } kCases[] = {
      {"sentences that a table splits", {kWithinSentence, kWithinSentence}, {kRest, kRest}, true},
      {"a sentence in the last column", {kSentences, kWithinSentence}, {kSentences, kRest}, true},
      {"the text ends above, in the last column",
       {kWithinSentence, kSentences},
       {kRest, nullptr},
       true},
      {"whole sentences", {kSentences, kSentences}, {kSentences, kSentences}, false},
      {"a sentence from column to column",
       {kWithinSentence, kRest},
       {kWithinSentence, kRest},
       false},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    std::vector<testkit::TextBlock> blocks = Table(4);
    for (const int column : {0, 1}) {
      blocks.push_back(Text(c.above[column], 200 * column, 0));
      // A null pointer stands for a column that has ended above the table: it gets no block.
      if (c.below[column] != nullptr) blocks.push_back(Text(c.below[column], 200 * column, 9));
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 170, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    const TextCells cells = FindTextCells();
    const int32_t size = LetterSize(cells);
    const EngineVector<TextCells> tables = FindTablesAcross(cells, size);
    // Another number ends the test here, since tables[0] is read next; later cases aren't run
    // then.
    ASSERT_EQ(tables.size(), 1u);
    EXPECT_EQ(tables[0].size(), 16u);
    EXPECT_EQ(GoOnBelow(BoundsOf(tables[0]), cells, size), c.go_on);
  }
}

TEST(SplitColumns, AnAddressAndWhatStandsBesideItEndAboveABill) {
  const char* const kAddress = "Mrs Rosa Pryce\nChapel Cottage\nEastgate";
  // The number of cells is that of the bill alone. In the first case 3 articles without a heading,
  // 4 prices and 4 totals make 11; a line of the address taken in would raise it.
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> above, bill;
    size_t cells;
  } kCases[] = {
      {"whose prices stand between both, and whose head lacks a cell",
       {Text(kAddress, 0, 0), Text("Ask us on 555\nor on 556", 260, 0)},
       {Text("Cable\nDrainage\nLight", 0, 5), Text("Each\n12\n9\n14", 170, 4),
        Text("Total\n31\n28\n17", 320, 4)},
       11},
      {"of which two columns stand below the address",
       {Text(kAddress, 0, 0), Text("Interest\nPaid\nDue", 200, 0), Text("31\n28\n17", 320, 0)},
       {Text("Date\nJuly\nMay\nJune", 0, 4), Text("Details\nCable\nLight\nWater", 50, 4),
        Text("Total\n31\n28\n17", 320, 4)},
       12},
      {"of two columns, below a line across and an address",
       {Text("We thank you for all that you ordered in the month of May.", 0, 0),
        Text(kAddress, 0, 1), Text("Rosa Pryce\nFerry Lane\nWestgate", 180, 1)},
       {Text("Article\nCable\nLight\nWater", 0, 5.5), Text("Total\n31\n28\n17", 280, 5.5)},
       8},
      {"whose articles have names of several words",
       {Text(kAddress, 0, 0), Text(kAddress, 200, 0)},
       {Text("Article\nHire of a ferry, one day\nGlass for the front door\nTea and coffee", 0, 4.8),
        Text("Each\n12\n9\n14", 170, 4.8), Text("Total\n31\n28\n17", 320, 4.8)},
       12},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    std::vector<testkit::TextBlock> blocks = c.above;
    // Both parts become one list of blocks, so nothing but their places and letters tells the
    // search where the bill begins.
    blocks.insert(blocks.end(), c.bill.begin(), c.bill.end());
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 170, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    const TextCells cells = FindTextCells();
    const EngineVector<TextCells> tables = FindTablesAcross(cells, LetterSize(cells));
    ASSERT_EQ(tables.size(), 1u);
    EXPECT_EQ(tables[0].size(), c.cells);
  }
}

TEST(SplitColumns, NotAllThatStandsInRowsIsATable) {
  const char* const kItem = "A goat that swam\nthe river is back\nat the landing.";
  // These pages have rows by chance, or a table that doesn't stand across columns. The bill's rows
  // are 1.1 steps apart: from 5.1 to 8.4 they drift from 0.1 to 0.4 below the steps of the column
  // beside it. The last page has the table of the first test, but no text above it.
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> blocks;
  } kCases[] = {
      {"short items below two columns",
       {ProseLines(0, 0, 180, 5), ProseLines(200, 0, 180, 5), Text(kItem, 0, 6),
        Text(kItem, 130, 6), Text(kItem, 260, 6)}},
      {"three columns",
       {ProseLines(0, 0, 115, 9), ProseLines(130, 0, 115, 9), ProseLines(260, 0, 115, 9)}},
      {"articles with headings of their own below a line across two",
       {Text("The Ferryman, Saturday", 270, 0), Text("Letters", 0, 2.5), Text("to us", 0, 3.95),
        Prose(0, 5.35, 95, 7), Prose(108, 2, 95, 10), Text("Lost", 216, 2.5),
        Text("and found", 216, 3.95), Prose(216, 5.3, 95, 2), Text("Births", 324, 2.5),
        Prose(324, 3.95, 95, 8)}},
      {"a bill beside a column, at another distance",
       {ProseLines(0, 0, 180, 5), ProseLines(200, 0, 180, 5), ProseLines(200, 5, 180, 4),
        Text("Stamps", 0, 5.1), Text("350", 120, 5.1), Text("Paper", 0, 6.2), Text("126", 120, 6.2),
        Text("Ink", 0, 7.3), Text("84", 120, 7.3), Text("Cake", 0, 8.4), Text("12", 120, 8.4)}},
      {"a table in one of two columns",
       {ProseLines(0, 0, 180, 5), ProseLines(200, 0, 180, 10), Text("Month\nJuly\nMay\nJune", 0, 6),
        Text("Cows\n12\n9\n14", 70, 6), Text("Carts\n6\n11\n8", 130, 6)}},
      {"a table by itself", Table(0)},
  };
  for (const auto& [name, blocks] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 170, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    const TextCells cells = FindTextCells();
    // No table is read afterwards, so a failure needn't end the test, and the other pages are
    // still tried.
    EXPECT_TRUE(FindTablesAcross(cells, LetterSize(cells)).empty());
  }
}

}  // namespace
}  // namespace dorvane
