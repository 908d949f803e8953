/*
 * Checks the reading order that ZonesFollowPlan gives to the text zones of drawn pages, and where
 * it cuts zones that span things read apart. Each test draws blocks with DrawPage, lays zones over
 * their boxes on a ZonedPage, sets a starting order where that matters, runs the plan, and then
 * reads back kOutputOrder, boxes or the number of text zones. ZonesFollowPlan takes no arguments:
 * zones, rule lines, hooks and status words reach it through free functions, so they must be in
 * place before the call, and what a test sets outside its page it resets at its end.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "engine/document/zone_layout.h"
#include "engine/lines/zone_lines.h"
#include "engine/plan/plan_zones.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"
#include "testkit/prose_lines.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::TextBlock;

// ZoneLayoutInit works on state that no object here holds, so the fixture has no fields and each
// test starts by running it. It doesn't deal with the hooks, the shape form or the rule lines,
// which the tests that use them set and reset themselves.
class PlanOrder : public testing::Test {
 protected:
  void SetUp() override { ZoneLayoutInit(); }
};

// Column and row count from 0. Cards are 150 wide at steps of 200, which leaves 50 of white
// between columns, and they begin every 60 downwards: Card("Eva Lund", 1, 2) stands at left 200,
// top 120.
TextBlock Card(const std::string& name, int column, int row) {
  // The empty line below the name puts white inside the card. It is there so that the plan has to
  // tell this white from the white between two rows of cards.
  return {.runs = {{name + "\n\nHarbour Office\n12 Mill Lane", {.points = 8}}},
          .left = 200.0 * column,
          .top = 60.0 * row,
          .width = 150,
          .alignment = testkit::Alignment::kCentre};
}

// Blocks stand here in the order in which they are to be read.
TEST_F(PlanOrder, WhatStandsSideBySideComesBeforeWhatStandsBelow) {
  // The line breaks are fixed, so the height of a block follows from its text and not from how
  // words wrap. With 12 to a line, as kLine has it further down, these three lines take 36, and
  // the white below a block can be read off the next top.
  const char* const kText =
      "The river had been low\nall summer, and by the\nend of August the ferry";
  // Six lines, twice as many as kText. Mostly drawn at 6 points, it makes columns long enough to
  // stand as the body of an article below a small headline.
  const char* const kLongText =
      "The river had been low\nall summer, and by the\nend of August the ferry\n"
      "lay on the mud, like a\nthing that people had\nlong forgotten there";
  // Longer lines but only four of them, for the lower row of articles whose columns begin at 0,
  // 106 and 212 while those above begin at 0, 90, 180 and 270. The white between columns thus
  // doesn't continue from one row into the other.
  const char* const kWideText =
      "The river had been low all summer\nand by the end of August the ferry\n"
      "lay on the mud, like a thing which\npeople had long forgotten there";
  // Puts the third word of the headline right over the second column: the headline begins at 200 -
  // 107 = 93, so "ferry" begins at 93 + 107 = 200. The white between those words then lines up
  // with the white between the columns, and the headline must still be read whole. The value
  // depends on the size of 32 points and has to change with it.
  constexpr double kTheOld = 107;  // as wide in the headline
  // Several cases differ by little, and the numbers matter. Columns whose second parts begin at
  // 76, right below three lines that start at 40, are read downwards. Cards whose second row
  // begins at 66 have 30 of white above it and are read row by row. With second parts at 64 and 59
  // there is white at a common height too, but the right one begins first, and the columns are
  // read downwards again.
  const struct {
    // Shown by SCOPED_TRACE when the case fails, so it should tell the layouts apart.
    const char* name;
    // The position in this list is the expected place in the reading order. A new case must
    // therefore list its blocks as a reader would take them, not by height or by column.
    std::vector<TextBlock> blocks;
    // The place each block has before the plan runs, counted from 1 and parallel to blocks. In the
    // first case {1, 3, 2} says that the line below was read before the second column. Some cases,
    // such as the letter, start with the right order already and check that the plan doesn't upset
    // it.
    std::vector<int> known_order;
    // Chooses what is expected: if true, the ascending order of the blocks; if false, known_order
    // as it was given.
    bool changes;
  } kCases[] = {
      {"a line below the first of two columns",
       {{.runs = {{kText}}, .width = 150},
        {.runs = {{kText}}, .left = 200, .width = 150},
        {.runs = {{"Next step"}}, .top = 80, .width = 300}},
       {1, 3, 2},
       true},
      {"a heading, and columns in two parts",
       {{.runs = {{"The ferry runs again, as it did in the old days of summer"}}, .width = 350},
        {.runs = {{kText}}, .top = 40, .width = 150},
        {.runs = {{kText}}, .top = 76, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 40, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 76, .width = 150}},
       {5, 1, 3, 2, 4},
       true},
      {"cards in two rows",
       {{.runs = {{kText}}, .width = 150},
        {.runs = {{kText}}, .left = 200, .width = 150},
        {.runs = {{kText}}, .top = 66, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 66, .width = 150}},
       {1, 3, 2, 4},
       true},
      {"columns with white at one height, below which the second one begins first",
       {{.runs = {{kText}}, .width = 150},
        {.runs = {{kText}}, .top = 64, .width = 150},
        {.runs = {{kText}}, .left = 200, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 59, .width = 150}},
       {1, 3, 2, 4},
       true},
      {"the name of a newspaper",
       {{.runs = {{"Heron Mail", {.points = 52}}}, .width = 400},
        {.runs = {{kText}}, .top = 80, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 80, .width = 150}},
       {3, 1, 2},
       true},
      {"a headline whose second word begins above a column",
       {{.runs = {{kText}}, .width = 150},
        {.runs = {{kText}}, .left = 200, .width = 150},
        {.runs = {{"The old ferry", {.points = 32}}},
         .left = 200 - kTheOld,
         .top = 50,
         .width = 200},
        {.runs = {{kText}}, .top = 90, .width = 150},
        {.runs = {{kText}}, .left = 200, .top = 90, .width = 150}},
       {5, 1, 3, 2, 4},
       true},
      {"stories side by side, the second one in two columns",
       {{.runs = {{"A fire", {.points = 16}}}, .width = 120},
        {.runs = {{kText}}, .top = 30, .width = 130},
        {.runs = {{"The ferry runs again", {.points = 20}}}, .left = 225, .width = 190},
        {.runs = {{kLongText}}, .left = 145, .top = 30, .width = 130},
        {.runs = {{kLongText}}, .left = 290, .top = 30, .width = 130}},
       {1, 3, 2, 4, 5},
       true},
      {"a headline within the outer columns, and who wrote what follows",
       {{.runs = {{"The old ferry", {.points = 24}}}, .left = 125, .width = 170},
        {.runs = {{"By Tom Hollis", {.points = 6}}}, .top = 31},
        {.runs = {{kLongText, {.points = 6}}}, .top = 39},
        {.runs = {{kLongText, {.points = 6}}}, .left = 105, .top = 39},
        {.runs = {{kLongText, {.points = 6}}}, .left = 210, .top = 39},
        {.runs = {{kLongText, {.points = 6}}}, .left = 315, .top = 39}},
       {3, 1, 2, 4, 5, 6},
       true},
      {"short articles, and below them others that are wider",
       {{.runs = {{"A fire", {.points = 9}}}, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .top = 15},
        {.runs = {{"A ferry", {.points = 9}}}, .left = 90, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .left = 90, .top = 15},
        {.runs = {{"A storm", {.points = 9}}}, .left = 180, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .left = 180, .top = 15},
        {.runs = {{"A flood", {.points = 9}}}, .left = 270, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .left = 270, .top = 15},
        {.runs = {{"A bridge", {.points = 9}}}, .top = 75, .width = 60},
        {.runs = {{kWideText, {.points = 6}}}, .top = 90},
        {.runs = {{"A harbour", {.points = 9}}}, .left = 106, .top = 75, .width = 60},
        {.runs = {{kWideText, {.points = 6}}}, .left = 106, .top = 90},
        {.runs = {{"A castle", {.points = 9}}}, .left = 212, .top = 75, .width = 60},
        {.runs = {{kWideText, {.points = 6}}}, .left = 212, .top = 90}},
       {1, 2, 9, 3, 4, 11, 5, 6, 13, 7, 8, 10, 12, 14},
       true},
      {"articles of one and of two columns, and below them others at different heights",
       {{.runs = {{"A fire", {.points = 9}}}, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .top = 11},
        {.runs = {{"The ferry runs again", {.points = 13}}}, .left = 90, .width = 160},
        {.runs = {{kLongText, {.points = 6}}}, .left = 90, .top = 16},
        {.runs = {{kLongText, {.points = 6}}}, .left = 180, .top = 16},
        {.runs = {{"A bridge for the harbour", {.points = 13}}}, .top = 66, .width = 160},
        {.runs = {{kLongText, {.points = 6}}}, .top = 82},
        {.runs = {{kLongText, {.points = 6}}}, .left = 90, .top = 82},
        {.runs = {{"A flood", {.points = 9}}}, .left = 180, .top = 111, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .left = 180, .top = 124}},
       {1, 3, 2, 4, 8, 5, 6, 7, 9, 10},
       true},
      {"a headline whose second line is shorter than a column",
       {{.runs = {{"The old ferry runs again", {.points = 18}}}, .left = 50, .width = 280},
        {.runs = {{"on Sunday", {.points = 18}}}, .left = 150, .top = 20, .width = 120},
        {.runs = {{kText, {.points = 9}}}, .top = 46},
        {.runs = {{kText, {.points = 9}}}, .left = 140, .top = 46},
        {.runs = {{kText, {.points = 9}}}, .left = 280, .top = 46}},
       {1, 3, 2, 4, 5},
       true},
      {"the title of short items, beside the midst of a headline",
       {{.runs = {{"In short", {.points = 9}}}, .top = 11, .width = 60},
        {.runs = {{kLongText, {.points = 6}}}, .top = 26},
        {.runs = {{"The old ferry runs", {.points = 16}}}, .left = 90, .width = 160},
        {.runs = {{kLongText, {.points = 6}}}, .left = 90, .top = 26},
        {.runs = {{kLongText, {.points = 6}}}, .left = 180, .top = 26}},
       {2, 3, 1, 4, 5},
       true},
      {"cards on a sheet, with white within them",
       {Card("Ann Berg", 0, 0), Card("Tom Hollis", 1, 0), Card("Piet Aal", 0, 1),
        Card("Ida Moor", 1, 1), Card("Jon Reed", 0, 2), Card("Eva Lund", 1, 2)},
       {1, 3, 2, 4, 5, 6},
       true},
      {"the addresses and the data of a bill",
       {{.runs = {{"Heron and Sons\n3 Quay Street\nNorthquay"}}, .width = 150},
        {.runs = {{"Bill 417\n14 March 1998"}}, .left = 200, .width = 150},
        {.runs = {{"Ann Berg\n12 Mill Lane\nNorthquay"}}, .top = 56, .width = 150},
        {.runs = {{"Tom Hollis\n8 Mill Lane\nNorthquay"}}, .left = 200, .top = 56, .width = 150}},
       {1, 3, 2, 4},
       true},
      {"the address of a letter, and the data beside it",
       {{.runs = {{"Ann Berg\n12 Mill Lane\nNorthquay"}}, .width = 150},
        {.runs = {{"Our ref: 417\nYour ref: none\n14 March 1998"}}, .left = 300, .width = 100},
        {.runs = {{"Dear Ann,"}}, .top = 50, .width = 150},
        {.runs = {{"The old ferry"}}, .top = 70, .width = 150},
        testkit::ProseLines(0, 7, 400, 3)},
       {1, 2, 3, 4, 5},
       true},
      {"a second address below the white between the sender and the data of a bill",
       {{.runs = {{"Heron and Sons\n3 Quay Street\nNorthquay"}}, .width = 100},
        {.runs = {{"Bill\n", {.points = 16}}, {"No. 417\n14 March 1998"}},
         .left = 300,
         .width = 100},
        {.runs = {{"Ann Berg\n12 Mill Lane\nNorthquay"}}, .top = 56, .width = 100},
        {.runs = {{"Tom Hollis\n8 Mill Lane\nNorthquay"}}, .left = 150, .top = 56, .width = 100}},
       {1, 4, 2, 3},
       true},
      {"sections that begin at one height, below others of several lengths",
       {testkit::ProseLines(0, 0, 180, 3), testkit::ProseLines(200, 0, 180, 6),
        testkit::ProseLines(0, 8, 180, 3), testkit::ProseLines(200, 8, 180, 3)},
       {1, 3, 2, 4},
       true},
      {"three columns of tables with their guests, of which one has fewer",
       {{.runs = {{"Table 1\nAnn Berg\nTom Hollis"}}, .width = 100},
        {.runs = {{"Table 2\nIda Moor\nJon Reed\nPiet Aal"}}, .left = 140, .width = 100},
        {.runs = {{"Table 3\nEva Lund\nMay Hill\nLeo Marsh"}}, .left = 280, .width = 100},
        {.runs = {{"Table 4\nAda Wolf\nKit Dale"}}, .top = 62, .width = 100},
        {.runs = {{"Table 5\nRob Penn\nSue Wray"}}, .left = 140, .top = 62, .width = 100},
        {.runs = {{"Table 6\nUna Ross\nGus Lane"}}, .left = 280, .top = 62, .width = 100}},
       {1, 2, 3, 4, 5, 6},
       true},
      {"a side column, and white at one height",
       {{.runs = {{"Skills\n\n\n\nTongues\nDutch\n\n\n\nLikes\nRowing"}}, .top = 5, .width = 60},
        testkit::ProseLines(100, 0, 250, 5),
        testkit::ProseLines(100, 9, 250, 5)},
       {1, 2, 3},
       true},
      {"a side column, and small print below white as wide as its own",
       {{.runs = {{"Skills\n\n\n\nTongues\nDutch\n\n\n\nLikes\nRowing"}}, .top = 5, .width = 60},
        testkit::ProseLines(100, 0, 250, 7),
        {.runs = {{"Heron\nand Sons", {.points = 7}}}, .top = 160},
        {.runs = {{"Harbour Bank\nNo. 417", {.points = 7}}}, .left = 200, .top = 160}},
       {1, 3, 2, 4},
       true},
      {"the last entry of a side column, above small print beside it",
       {{.runs = {{"Skills\nDutch\n\n\n\nTongues\nRowing"}}, .top = 5, .width = 60},
        {.runs = {{"Likes"}}, .top = 125, .width = 60},
        testkit::ProseLines(100, 0, 250, 5),
        {.runs = {{"Printed by the ferryman and sons", {.points = 7}}}, .left = 100, .top = 140}},
       {1, 3, 2, 4},
       true},
      {"a list that goes on below the other one, and a line far below both",
       {{.runs = {{"Table 1\n\nAnn Berg\n\nTom Hollis"}}, .width = 100},
        {.runs = {{"Ada Wolf\n\nKit Dale"}}, .top = 72, .width = 100},
        {.runs = {{"Table 2\nIda Moor\nJon Reed"}}, .left = 140, .top = 24},
        {.runs = {{"The ferry runs again, as it did in the old days"}}, .top = 160, .width = 350}},
       {1, 3, 2, 4},
       true},
      {"the small print of a ticket, beside the end of its stub",
       {{.runs = {{"The old ferry\nto the mill\n\nOn 14 March 1998"}}, .width = 150},
        {.runs = {{"No refunds are given.", {.points = 7}}}, .top = 60, .width = 150},
        {.runs = {{"Row 4\nSeat 12\nNo. 417"}}, .left = 200, .top = 5, .width = 100}},
       {1, 3, 2},
       true},
      {"the stub of a ticket, close beside its largest letters",
       {{.runs = {{"Ann Berg\nFerry", {.points = 9}}}, .width = 200},
        {.runs = {{"OX", {.points = 28}}}, .top = 24, .width = 60},
        {.runs = {{"MY", {.points = 28}}}, .left = 235, .top = 24, .width = 60},
        {.runs = {{"The ferry leaves on 14 March from gate 2, in the morning\nGate 2",
                   {.points = 9}}},
         .top = 62,
         .width = 280},
        {.runs = {{"Ferry 417\n14 March\nRow 4\nNo. 93", {.points = 9}}}, .left = 297, .top = 2}},
       {1, 2, 3, 5, 4},
       true},
      {"headings that stand at nearly one height",
       {testkit::ProseLines(0, 0, 110, 3),
        {.runs = {{"A fire", {.points = 13}}}, .top = 43, .width = 110},
        testkit::ProseLines(0, 5, 110, 4),
        testkit::ProseLines(130, 0, 110, 3),
        {.runs = {{"A flood", {.points = 13}}}, .left = 130, .top = 48, .width = 110},
        testkit::ProseLines(130, 6, 110, 4),
        testkit::ProseLines(260, 0, 110, 10)},
       {1, 2, 3, 4, 5, 6, 7},
       true},
      {"blocks that no blank space parts",
       {{.runs = {{"The river had been low\nall\nsummer"}}, .width = 150},
        {.runs = {{kText}}, .left = 60, .top = 16, .width = 150}},
       {2, 1},
       true},
  };
  // Every case gets its own drawing and its own ZonedPage, both of which end with the turn of the
  // loop, so no case builds on the zones of the one before.
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    // All cases share one page size, so a new block has to fit into 420 by 200. The stub of the
    // ticket, at left 297, and the cards of the third row, at top 120, come near to what the
    // others use.
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 200, .margin = 10, .dpi = 300}, c.blocks);
    const testkit::ZonedPage page(text.image);
    std::vector<int> zones, order;
    // The boxes come from the drawn characters, grouped by their block, and not from the left, top
    // and width asked for. A zone thus fits the ink, and a short line in a wide block gets a
    // narrow zone.
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) {
      zones.push_back(page.AddZone(block));
      // The zone has just been appended, so size() - 1 is the index of its block. The order has to
      // be set before the plan runs, since it is what the plan starts from.
      ZoneSetInt(zones.back(), ZoneProperty::kOutputOrder, c.known_order[zones.size() - 1]);
    }
    ZonesFollowPlan();
    // Read in the order of the blocks, so order[i] is the new place of block i. It isn't the list
    // of blocks as they are read.
    for (const int zone : zones) order.push_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder));
    std::vector<int> expected = c.known_order;
    // Sorting the given places yields the expected ones because known_order holds 1 to n once
    // each: {5, 1, 3, 2, 4} becomes {1, 2, 3, 4, 5}, which says that block i is read as number i +
    // 1. A repeated or skipped number in a case would end up in the expectation.
    if (c.changes) std::sort(expected.begin(), expected.end());
    EXPECT_EQ(order, expected);
  }
}

// A label has no columns, though something on it was taken for a picture.
TEST_F(PlanOrder, ACaptionWithoutColumnsHasItsPlace) {
  // Two single lines, one at the top and one 50 below it, are all there is, so only their heights
  // can decide the order.
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 420, .height = 100, .margin = 10, .dpi = 300},
      {{.runs = {{"Theodore Marsh"}}}, {.runs = {{"9405 5111 0620"}}, .top = 50}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  const int address = page.AddZone(blocks[0]), number = page.AddZone(blocks[1]);
  // The places are given the wrong way round, the lower line first. A plan that passed over the
  // caption, or left the order alone for want of columns, would keep 2 and 1 and fail.
  ZoneSetInt(address, ZoneProperty::kOutputOrder, 2);
  ZoneSetInt(number, ZoneProperty::kOutputOrder, 1);
  // Only the type changes here. The zone keeps its box, and the plan has to place it among the
  // ordinary text.
  ZoneUpdate(number, {{ZoneProperty::kType, ZoneType::kCaption}});
  ZonesFollowPlan();
  EXPECT_EQ(ZoneGetInt(address, ZoneProperty::kOutputOrder), 1);
  EXPECT_EQ(ZoneGetInt(number, ZoneProperty::kOutputOrder), 2);
}

// Layout analysis goes down the columns through a picture that was found in pieces.
TEST_F(PlanOrder, AWidePictureEndsTheColumns) {
  // Wraps within 180, as the text has no line breaks of its own. The blocks that use it are equal
  // in width and height, so they form two even columns above the picture and two below it.
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 260, .margin = 10, .dpi = 300},
                        {{.runs = {{kText}}, .width = 180},
                         {.runs = {{kText}}, .left = 200, .width = 180},
                         {.runs = {{kText}}, .top = 160, .width = 180},
                         {.runs = {{kText}}, .left = 200, .top = 160, .width = 180},
                         {.runs = {{"The ferry"}}, .top = 120}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const struct {
    const char* name;
    // Distance between the two pieces in pixels. Halving is done in integers, so 9 gives edges at
    // 820 - 4 = 816 and 820 + 4 = 824, which are 8 apart, while 40 gives 800 and 840. The first
    // pair counts as one picture across both columns, the second as two pictures.
    int32_t gap;
    // Places by block, with the caption last. {1, 2, 4, 5, 3} reads both upper columns, then the
    // caption, then both lower columns. {1, 3, 4, 5, 2} reads the caption right after the upper
    // left column, before the upper right one.
    std::vector<int> order;
  } kCases[] = {{"one picture in two pieces", 9, {1, 2, 4, 5, 3}},
                {"two pictures", 40, {1, 3, 4, 5, 2}}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const testkit::ZonedPage page(text.image);
    std::vector<int> zones, order;
    // The starting order goes down the left column before it turns to the right one: the lower
    // left block has place 2 and the upper right one place 3. Both cases begin with it, so what
    // differs in the result comes from the gap alone.
    for (const int place : {1, 3, 2, 4, 5}) {
      // The size is taken before the new zone is appended, so it is the index of the next block,
      // from 0 to 4.
      zones.push_back(page.AddZone(blocks[zones.size()]));
      ZoneSetInt(zones.back(), ZoneProperty::kOutputOrder, place);
    }
    ZoneUpdate(zones[4], {{ZoneProperty::kType, ZoneType::kCaption}});
    // The pictures fill the height between the upper left column and the caption, 40 pixels below
    // the one and 10 above the other, so they touch no text. The value of middle lies in the white
    // between the columns, which puts one piece below each column.
    const int32_t top = blocks[0].bottom + 40, middle = 820, bottom = blocks[4].top - 10;
    for (const Rect& piece :
         {Rect{50, top, middle - c.gap / 2, bottom}, Rect{middle + c.gap / 2, top, 1600, bottom}}) {
      // The pieces aren't added to zones, so their own places aren't compared; they matter only
      // for what they do to the text around them.
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList{piece});
    }
    ZonesFollowPlan();
    for (const int zone : zones) order.push_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder));
    EXPECT_EQ(order, c.order);
  }
}

// The zone of the text around it goes on past the picture.
TEST_F(PlanOrder, ACaptionIsReadBetweenTheLinesAroundIt) {
  // Both settings come before any zone is made, because this test builds a zone from several boxes
  // and expects the plan to cut it. The hook calls LineBuildParamsInvalidate when outlines change,
  // so that nothing derived from the old outline is used for the new one.
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 220, .margin = 10, .dpi = 300},
                        {{.runs = {{kText}}, .width = 380},
                         {.runs = {{"The ferry in August"}}, .left = 130, .top = 110},
                         {.runs = {{kText}}, .top = 140, .width = 380}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  const int caption = page.AddZone(blocks[1]);
  ZoneUpdate(caption, {{ZoneProperty::kType, ZoneType::kCaption}});
  // Ten pixels of room on each side of the caption keep the boxes of the surrounding zone off its
  // letters.
  const Rect space = RectGrown(blocks[1], 10, 10);
  // One zone of three boxes: the full width above the caption, the strip to the left of it, and
  // the full width below. The strip joins the upper and lower parts past the caption, so no single
  // place in the order would be right for the zone as long as it is whole.
  const int around =
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}},
                 RectList{{blocks[0].left, blocks[0].top, blocks[0].right, space.top},
                          {blocks[0].left, space.top, space.left, space.bottom},
                          {blocks[2].left, space.bottom, blocks[2].right, blocks[2].bottom}});
  // The result is used as a zone number from here on, so the test stops if none was made.
  ASSERT_GT(around, 0);
  ZonesFollowPlan();
  // Two zones were put in, so a third shows that the surrounding zone was cut. Its old number has
  // to stay with the part above the caption, which is why around is expected at 1 and the caption
  // at 2.
  ASSERT_EQ(ZoneClassCount(ZoneClass::kText), 3);
  EXPECT_EQ(ZoneGetInt(around, ZoneProperty::kOutputOrder), 1);
  EXPECT_EQ(ZoneGetInt(caption, ZoneProperty::kOutputOrder), 2);
  // Neither setting belongs to the page, so both would otherwise stay in force for the tests that
  // run after this one.
  SetZoneHooks({});
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

// The zones of both columns go on past it.
// The second column of an article isn't read behind the one that begins below the first.
TEST_F(PlanOrder, ARuleAcrossAllColumnsEndsThem) {
  const char* const kText =
      "The river had been low\nall summer, and by the\nend of August the ferry";
  // A headline over two columns, and below them two short articles, each with a title at 90 and
  // its text at 112. Left and right match in height throughout, so the rule is what distinguishes
  // the cases.
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 200, .margin = 10, .dpi = 300},
                        {{.runs = {{"The ferry runs again", {.points = 30}}}, .width = 400},
                         {.runs = {{kText}}, .top = 40, .width = 150},
                         {.runs = {{kText}}, .left = 200, .top = 40, .width = 150},
                         {.runs = {{"Low river", {.points = 16}}}, .top = 90, .width = 150},
                         {.runs = {{kText}}, .top = 112, .width = 150},
                         {.runs = {{"Old ferry", {.points = 16}}}, .left = 200, .top = 90},
                         {.runs = {{kText}}, .left = 200, .top = 112, .width = 150}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // Halfway between the end of the upper left text and the title below it, so that the rule
  // touches neither, however the letters come out.
  const int32_t row = (blocks[1].bottom + blocks[3].top) / 2;
  const struct {
    const char* name;
    // Right end of the rule, which begins at the left edge of the first column in both cases. It
    // reaches the end of the second column in the one and stops with the first column in the
    // other.
    int32_t right;
    // With the long rule, both upper columns come before anything below it. With the short one,
    // {1, 2, 5, 3, 4, 6, 7} goes down the whole left side first, so the upper right text moves
    // from place 3 to place 5.
    std::vector<int> order;
  } kCases[] = {{"below both columns", blocks[2].right, {1, 2, 3, 4, 5, 6, 7}},
                {"below the first", blocks[1].right, {1, 2, 5, 3, 4, 6, 7}}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const testkit::ZonedPage page(text.image);
    std::vector<int> zones, order;
    // No starting order is set here, unlike in the first test; the zones are added in the order of
    // the blocks.
    for (const Rect& block : blocks) zones.push_back(page.AddZone(block));
    // Replaces the whole list, so this is the only horizontal rule there is. It must be there
    // before ZonesFollowPlan is called.
    RuleLinesHorizontal() = {{blocks[1].left, row, c.right, row, 2}};
    ZonesFollowPlan();
    for (const int zone : zones) order.push_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder));
    EXPECT_EQ(order, c.order);
    // The rules aren't part of the page, and without this the last one would still be there for
    // the tests that follow.
    RuleLinesFree();
  }
}

// Two zones go in, each reaching from the top of a column to its end, and five must come out: both
// upper texts, the heading, then both lower texts. The heading stands only in the left column, yet
// it must end the right one as well.
TEST_F(PlanOrder, AHeadingBeginsNewColumns) {
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 200, .margin = 10, .dpi = 300},
                        {{.runs = {{kText}}, .width = 180},
                         {.runs = {{kText}}, .left = 200, .width = 180},
                         {.runs = {{"Ferry times", {.points = 16}}}, .top = 60, .width = 180},
                         {.runs = {{kText}}, .top = 86, .width = 180},
                         {.runs = {{kText}}, .left = 200, .top = 86, .width = 180}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  // Copies, because BoxUnion widens its first argument in place, and the boxes in blocks are still
  // needed for the comparison.
  Rect left = blocks[0], right = blocks[1];
  // The heading lies between these two blocks and is no wider than their column, so the left zone
  // covers it without its being named.
  BoxUnion(left, blocks[3]);
  BoxUnion(right, blocks[4]);
  // The starting order reads the left column to its end and then the right one, which would put
  // the upper right text behind the heading and what follows it.
  ZoneSetInt(page.AddZone(left), ZoneProperty::kOutputOrder, 1);
  ZoneSetInt(page.AddZone(right), ZoneProperty::kOutputOrder, 2);
  ZonesFollowPlan();
  std::vector<std::pair<int32_t, Rect>> zones;
  // The cuts make zones whose numbers the test can't know, so it walks all text zones instead of
  // keeping a list.
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    zones.emplace_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder), ZoneGetBox(zone));
  }
  // Sorts by the place alone, through the projection, so boxes needn't be comparable. After this,
  // zones[i] should be the zone of blocks[i].
  std::ranges::sort(zones, {}, &std::pair<int32_t, Rect>::first);
  // Has to stop the test on failure, since the loop below uses one index for both lists.
  ASSERT_EQ(zones.size(), blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) {
    // Overlap is enough, as the cuts fall somewhere in the white and the zones needn't fit the
    // blocks exactly.
    EXPECT_TRUE(RectsOverlap(zones[i].second, blocks[i])) << i;
  }
  SetZoneHooks({});
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

// Those at the left come before it, those at the right behind it. Nothing but the ends of lines
// tells where paragraphs begin.
TEST_F(PlanOrder, NotesAreReadBesideTheirParagraph) {
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  // Each paragraph is meant to fill three lines at the width of 300. A text that wrapped into a
  // fourth would run into the next one, whose top is worked out from kLines.
  constexpr const char* kParagraphs[] = {
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across with their shoes in their hands, and nobody paid.",
      "In the evenings old men came down to the landing and told each other how high the water had "
      "stood when they were boys, and that no summer since had been worth the name of one.",
      "He had painted the boat twice, mended the rope, and learnt the whole timetable of the "
      "railway by heart, though no train had stopped here for eleven years."};
  constexpr const char* kNotes[] = {"A dry\nsummer", "What old\nmen said", "The man\nhimself"};
  // The tops are i * 3 * 12, so 0, 36 and 72, with no extra white between paragraphs. Another size
  // of letters would need another kLine.
  constexpr double kLine = 12, kLines = 3, kWidth = 300;
  // Runs the same texts twice: with the notes at 0 and the paragraphs at 70, then with the
  // paragraphs at 0 and the notes at 300 + 20 = 320.
  for (const bool are_behind : {false, true}) {
    SCOPED_TRACE(are_behind ? "at the right" : "at the left");
    std::vector<TextBlock> blocks;
    for (size_t i = 0; i < std::size(kParagraphs); ++i) {
      const double top = static_cast<double>(i) * kLines * kLine;
      blocks.push_back({.runs = {{kNotes[i]}}, .left = are_behind ? kWidth + 20 : 0, .top = top});
      blocks.push_back(
          {.runs = {{kParagraphs[i]}}, .left = are_behind ? 0.0 : 70, .top = top, .width = kWidth});
      // The note was appended first, which is the reading order for notes at the left. For notes
      // at the right the two change places, so that blocks, and with them places below, always
      // follow the order in which the page is read.
      if (are_behind) std::swap(blocks.back(), blocks[blocks.size() - 2]);
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 140, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    // A single zone over the page holds all six blocks, so every border between them has to be
    // found by the plan.
    page.AddPageZone();
    ZonesFollowPlan();
    std::vector<std::pair<int32_t, Rect>> zones;
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      zones.emplace_back(ZoneGetInt(zone, ZoneProperty::kOutputOrder), ZoneGetBox(zone));
    }
    std::ranges::sort(zones, {}, &std::pair<int32_t, Rect>::first);
    const std::vector<Rect> places = text.Boxes(&testkit::TrueChar::block);
    ASSERT_EQ(zones.size(), places.size());
    for (size_t i = 0; i < places.size(); ++i) {
      const Rect &zone = zones[i].second, &place = places[i];
      // The middle of the block must lie in the zone of the same rank. Mere overlap would prove
      // little here: paragraphs follow each other without white, so a zone cut one line too low
      // would still overlap the right block and its neighbour too.
      EXPECT_TRUE(zone.left <= place.MiddleX() && place.MiddleX() <= zone.right &&
                  zone.top <= place.MiddleY() && place.MiddleY() <= zone.bottom)
          << i;
    }
  }
  SetZoneHooks({});
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

// Their numbers stand on one line, which became one zone.
TEST_F(PlanOrder, FacingPagesAreReadOneAfterTheOther) {
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across.";
  // Each page has a text 160 wide, and 60 of white lies between the two. The numbers stand at the
  // outer edges, at 0 and 360, both at top 140.
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 200, .margin = 20, .dpi = 300},
                        {{.runs = {{kText}}, .width = 160},
                         {.runs = {{"12"}}, .top = 140},
                         {.runs = {{kText}}, .left = 220, .width = 160},
                         {.runs = {{"13"}}, .left = 360, .top = 140}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  // Joins the two numbers into one box that crosses the white between the pages, and with it the
  // border at which the order has to turn.
  Rect numbers = blocks[1];
  BoxUnion(numbers, blocks[3]);
  const int left = page.AddZone(blocks[0]), right = page.AddZone(blocks[2]);
  const int number = page.AddZone(numbers);
  for (const int zone : {left, right, number}) {
    // Starts with both texts first and the numbers at the end, as if the texts were columns of one
    // page and the numbers its last line.
    ZoneSetInt(zone, ZoneProperty::kOutputOrder, zone == left ? 1 : zone == right ? 2 : 3);
  }
  ZonesFollowPlan();
  // Three zones went in; the fourth comes from cutting the numbers apart.
  ASSERT_EQ(ZoneClassCount(ZoneClass::kText), 4);
  EXPECT_EQ(ZoneGetInt(left, ZoneProperty::kOutputOrder), 1);
  // The zone keeps its number for the part on the left page, so "12" is read between the two
  // texts, before the right page begins.
  EXPECT_EQ(ZoneGetInt(number, ZoneProperty::kOutputOrder), 2);
  EXPECT_EQ(ZoneGetInt(right, ZoneProperty::kOutputOrder), 3);
}

// The lines of both pages are at the same heights, and became lines of one zone.
TEST_F(PlanOrder, FacingPagesInOneZoneAreParted) {
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid.";
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 420, .height = 200, .margin = 20, .dpi = 300},
      {{.runs = {{kText}}, .width = 160}, {.runs = {{kText}}, .left = 220, .width = 160}});
  const testkit::ZonedPage page(text.image);
  // The zone covers both pages at once, so the plan can't rely on a border between zones and has
  // to find the white of 60 between the texts itself.
  page.AddPageZone();
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
}

// Its middle column isn't taken for the shadow between two pages, either.
TEST_F(PlanOrder, ATableIsNoPairOfPages) {
  // One number for each of the five names, so each column has as many lines as the first one, and
  // the rows run right across the page.
  const char* const kMinutes = "24\n39\n58\n62\n75";
  std::vector<TextBlock> blocks = {
      {.runs = {{"Harbour Square\nFish Market\nOld Mill\nHospital\nAirport"}}}};
  // The columns begin 54 to 61 apart, and the numbers are narrow, so there is wide white on both
  // sides of each. Taken alone, such a strip could pass for the space between two pages, as in the
  // test before; the zone must stay whole all the same.
  for (const double left : {130, 184, 245, 305, 365}) {
    blocks.push_back({.runs = {{kMinutes}}, .left = left});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 120, .margin = 20, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

// The zone of the first column reaches down to what is read last.
TEST_F(PlanOrder, WhatStandsBelowAllColumnsBelongsToNone) {
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  const struct {
    const char* name;
    // Stands in the left column, below its three lines. Those end at about 36, which leaves about
    // 24 of white above the small print at 60 and about 44 above the date at 80.
    TextBlock last;
  } kCases[] = {
      {"the foot of the page",
       {.runs = {{"Printed by the ferryman and sons", {.points = 7}}}, .top = 60, .width = 150}},
      {"the date of a letter", {.runs = {{"14 March 1998"}}, .top = 80, .width = 150}},
  };
  for (const auto& [name, last] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 420, .height = 200, .margin = 10, .dpi = 300},
        {{.runs = {{"Ann Berg\nHarbour Office\n12 Mill Lane"}}, .width = 150},
         {.runs = {{"Tom Hollis\nThe Old Ferry\n3 Quay Street"}}, .left = 200, .width = 150},
         last});
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    Rect left = blocks[0];
    // The zone of the left column now takes in the last block as well, so giving the zones new
    // places can't bring that block behind the right column; the zone has to be cut.
    BoxUnion(left, blocks[2]);
    const int column = page.AddZone(left), beside = page.AddZone(blocks[1]);
    // The column comes first and its neighbour second, which is right for everything but the last
    // block.
    ZoneSetInt(column, ZoneProperty::kOutputOrder, 1);
    ZoneSetInt(beside, ZoneProperty::kOutputOrder, 2);
    ZonesFollowPlan();
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 3);
    // The old number must stay with the upper part, and that part must end above the last block.
    // The neighbour keeps place 2, so the part cut off hasn't been put between the two columns.
    EXPECT_LT(ZoneGetBox(column).bottom, blocks[2].top);
    EXPECT_EQ(ZoneGetInt(beside, ZoneProperty::kOutputOrder), 2);
  }
  SetZoneHooks({});
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

}  // namespace
}  // namespace dorvane
