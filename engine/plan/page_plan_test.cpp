/*
 * Draws small pages from blocks of words set at given places, lays zones over them, has PlanPage
 * plan the page, and compares the result with what a reader would do. Results are read in two
 * ways: by counting the gutters marked as parting columns, or by looking at the parts, their
 * number, their boxes and their order. Zones, rule lines, settings, the hook and the kept plan are
 * shared state of the engine, so a page is set up before it is planned, and what a test has put
 * into that state is taken out again at its end.
 */
#include "engine/plan/page_plan.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/bitmap/rect_list.h"
#include "engine/plan/articles.h"
#include "engine/plan/column_judge.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"
#include "testkit/font.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// How many gutters part columns, with a zone for each block of the page.
ptrdiff_t ColumnsApart(const testkit::TextPage& text) {
  // PlanPage takes no argument and finds the text through the zones in the engine's shared state.
  // The zoned page therefore has to exist, and have its zones, before the plan is made, and it
  // stays in scope until the count is taken.
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  // A plan also lists gutters that were looked at and found to part nothing. The projection
  // compares the flag of each gutter with true, so those are left out of the count. The count is
  // taken before PagePlanFree, since the gutters belong to the kept plan and not to the caller.
  const ptrdiff_t count = std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns);
  PagePlanFree();
  return count;
}

// Two panels stand side by side, each with a heading and one or two columns below it. Where lists
// are expected to be parted the count is 1, although the columns inside the panels have white
// between them too: the keys and their meanings have to stay together in both panels.
TEST(PagePlan, ListsThatStandSideBySideAreParted) {
  constexpr char kHeading[] = "The keys of the editor";
  constexpr char kKeys[] = "C-a\nC-e\nC-k\nC-y\nC-s", kMeanings[] = "back\nend\ncut\npaste\nfind";
  constexpr char kProse[] =
      "The river had been\nlow all summer, and\nby the end of August\nthe ferry";
  const struct {
    const char* name;
    const char *left_column, *right_column;  // below the heading; the right one may be missing
    // In points. With 0 the lines of both panels are level and read as the rows of one table, so
    // no gutter parts them. With 6 the second panel is out of step with the first, and the same
    // words are expected to be parted.
    double drop;                             // of the second panel's lines
    ptrdiff_t gutters;
  } kCases[] = {{"lists", kKeys, kMeanings, 6, 1},
                {"a table with a heading above each half", kKeys, kMeanings, 0, 0},
                {"prose", kProse, nullptr, 6, 1}};
  for (const auto& [name, left_column, right_column, drop, gutters] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const bool is_second : {false, true}) {
      // The second panel begins 200 points to the right of the first. For a drop of 6 its heading
      // stands at 6 and its columns at 26, against 0 and 20 in the first panel.
      const double left = is_second ? 200 : 0, top = is_second ? drop : 0;
      blocks.push_back({.runs = {{kHeading}}, .left = left, .top = top});
      blocks.push_back({.runs = {{left_column}}, .left = left, .top = top + 20});
      // The panels of prose have one column below the heading. Their missing column is a null
      // pointer, so this has to be checked before the text is put into a block.
      if (right_column == nullptr) continue;
      blocks.push_back({.runs = {{right_column}}, .left = left + 60, .top = top + 20});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 150, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), gutters)
        << name;
    PagePlanFree();
  }
}

// Short lines side by side look alike in all of these.
TEST(PagePlan, ListsGoOnInTheNextColumnAndRowsDoNot) {
  const struct {
    const char* what;
    std::vector<const char*> columns;
    double distance;  // from one to the next
    // The number of gutters expected to part columns, not of columns: the four columns of names
    // have three gutters between them, while 0 says that the whole page is read row by row.
    ptrdiff_t columns_apart;
    // Counted from 0, so that 1 sets the second column in bold. The default of -1 sets none, since
    // the number of blocks drawn so far is not negative.
    ptrdiff_t bold_column = -1;
  } kCases[] = {
      {"names in their order",
       {"Abbott\nAdams\nAllen\nArcher\nAtkins\nBailey\nBaker\nBarnes\nBennett",
        "Bishop\nBlake\nBolton\nBrooks\nBurton\nCarter\nChapman\nClarke\nCooper",
        "Cross\nDawson\nDixon\nDoyle\nDrake\nDunn\nEdwards\nEllis\nEvans",
        "Farrell\nFisher\nFletcher\nFoster\nGibson\nGraham\nGrant\nGreen\nHarris"},
       120,
       3},
      {"labels",
       {"Name:\nAddress:\nTown:\nCountry:\nTelephone:\nAccount:",
        "Peter Adams\n14 Mill Lane\nHartwell\nEngland\n01632 960 143\n4471 2290"},
       150,
       0},
      {"the log of two days",
       {"03:00:01\n03:00:14\n03:10:52\n\n03:00:02\n03:00:10",
        "The backup has started\n1,408 files found\nDone without errors\n\nThe disk is nearly "
        "full\nA file can't be written"},
       90,
       0},
      {"a programme with its speakers",
       {"9.00\n10.00\n11.00\n12.00\n13.00\n14.00",
        "Opening\nOld boats and new\nLunch\nThe ferry today\nQuestions\nA song",
        "Mrs Ann Berg, chair of the trust\nDr Tom Hollis, Harbour Office\nMrs Ann Berg, chair of "
        "the "
        "trust\nDr Tom Hollis, Harbour Office\nMrs Ann Berg, chair of the trust\nThe town band "
        "under "
        "Philip Dale"},
       160,
       0},
      {"rows of short words",
       {"Red\nBlue\nWhite\nGreen", "Stone\nIron\nWood\nGlass", "North\nSouth\nEast\nWest"},
       155,
       0},
      {"what the meters of a house say, and what it costs",
       {"E83\nW83\nW79\nW81\nE34\nW75", "39862\n  9665\n80390\n48901\n  9429\n45286",
        "41566\n  9830\n80413\n49984\n  9760\n45644", "1704\n1465\n    23\n1083\n  331\n1358",
        "49.09\n47.34\n21.03\n49.20\n48.03\n16.71",
        "836.49\n693.53\n    4.83\n532.83\n639.27\n  59.82"},
       80,
       0},
      {"what begins when",
       {"Beginners\nEveryone\nLast waltz\nThe way home", "6.30 pm\n7.45 pm\n9.50 pm\n11.15 pm"},
       100,
       0},
      {"facts beside their names",
       {"Location\nBuilt\nHeight\nRange\nOwner", "Norway\n1871\n17 m high\nTwelve miles\nThe town"},
       75,
       0,
       0},
      {"actors beside their parts",
       {"Ruth Hallam\nCaptain Voss\nLena, his sister\nThe pilot\nA customs officer",
        "Penelope Grist\nEdward Sainsby\nYasmin Akhtar\nColm Devlin\nBarnaby Hurst"},
       190,
       0,
       1},
      {"guests",
       {"Ruth Hallam\nJohn Voss\nLena Marsh\nTom Pilling\nAnna Coster\nSimon Hart\nNora Dale",
        "Penelope Grist\nEdward Sainsby\nYasmin Akhtar\nColm Devlin\nBarnaby Hurst"},
       190,
       1}};
  for (const auto& [what, columns, distance, columns_apart, bold_column] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const char* column : columns) {
      // The number of blocks before the new one is added is the index of the column at hand.
      // std::ssize gives it as a signed number, so it can be compared with -1; an unsigned size
      // would turn the -1 into a huge value.
      const char* const style = std::ssize(blocks) == bold_column ? "Bold" : "Regular";
      // The place is worked out from the number of blocks while the argument is built, before the
      // block is added. With a distance of 120 the columns begin at 0, 120, 240 and 360 points.
      blocks.push_back(
          {.runs = {{column,
                     {.font = testkit::InstalledFont("Liberation Serif", style), .points = 11}}},
           .left = distance * static_cast<double>(blocks.size()),
           .line_spacing = 1.45});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 500, .height = 170, .margin = 10, .dpi = 200}, blocks);
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// Entries may be as long as the lines of prose, and all that a page has. White parts their rows.
TEST(PagePlan, LooseRowsStayWhole) {
  const struct {
    const char* what;
    // A multiple of the type size, given to both blocks alike. If they differed, the dates would
    // drift away from the entries they belong to, and the page would no longer have rows.
    double line_spacing;
    ptrdiff_t columns_apart;
  } kCases[] = {{"a programme", 2.4, 0}, {"one with little white", 1.2, 0}};
  for (const auto& [what, line_spacing, columns_apart] : kCases) {
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 500, .height = 200, .margin = 10, .dpi = 200},
        {{.runs = {{"4-5 Jan\n16-17 Jan\n25-26 Jan\n5-6 Feb\n7-8 Feb\n1-2 Mar"}},
          .line_spacing = line_spacing},
         {.runs =
              {{"Rovers and Stourmouth, at home, with a kick-off at three\nTraining camp in the "
                "sports centre, for all who are able to come\nThe first team of the ladies "
                "and Dunster, at half past eleven\nRovers and Thornbury Town, at home, at a "
                "quarter to eight\nRovers and Penrose Athletic, at home, at a quarter to "
                "eight\nThe last game, if we are still among those who play"}},
          .left = 90,
          .line_spacing = line_spacing}});
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// The line between times and what happens then looks like the side of a form's box.
TEST(PagePlan, ALineBesideLooseRowsMakesNoBoxes) {
  const struct {
    const char* what;
    double line_spacing;
    ptrdiff_t columns_apart;
  } kCases[] = {{"times", 2.4, 0}, {"boxes", 1.2, 1}};
  for (const auto& [what, line_spacing, columns_apart] : kCases) {
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 400, .height = 100, .margin = 10, .dpi = 200},
        {{.runs = {{"8.30\n9.00\n10.15"}}, .line_spacing = line_spacing},
         {.runs = {{"Coach to the mountains\nThe old tower\nSwimming in the lake"}},
          .left = 70,
          .line_spacing = line_spacing}});
    // The place of the rule line is taken from the drawn blocks, so the page has to be drawn
    // first. These boxes are in pixels of the image, unlike the places in points that the blocks
    // are given.
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    // Midway between the right side of the times and the left side of the entries, so that the
    // line touches neither, however wide the words turn out in the font.
    const int32_t column = (blocks[0].right + blocks[1].left) / 2;
    // Assigning the list replaces the vertical lines that were there. It has to happen before
    // ColumnsApart, which makes the plan and frees it again. The line has the height of the block
    // of times, so it runs beside all three rows.
    RuleLinesVertical() = {{column, blocks[0].top, column, blocks[0].bottom, 2}};
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
    // The list of lines outlives the page of this turn. If it were left as it is, the line would
    // still be there for the tests that come after and stand somewhere in their text.
    RuleLinesFree();
  }
}

// A contract in two languages, whose articles are short.
TEST(PagePlan, ShortTextsSideBySideAreColumns) {
  const struct {
    const char* what;
    std::vector<const char*> columns;
    double distance;  // from one to the next
  } kCases[] = {{"a contract in two languages",
                 {"Article 1\nThe tenant may use the flat for living only. He must not let\n"
                  "it to others without the written consent of the landlord.\n\n"
                  "Article 2\nThe rent is due on the third working day of each month.",
                  "Article 1\nLe locataire ne peut utiliser l'appartement que pour y\n"
                  "habiter. Il ne doit pas le sous-louer sans l'accord du\npropri\u00E9taire.\n\n"
                  "Article 2\nLe loyer est d\u00FB le premier jour ouvrable de chaque mois."},
                 300},
                {"labels, some without a number",
                 {"Mrs Emil Novak\nChapel Cottage\nHull",
                  "Dr Jill Jarvis\nFlat 6, Old Mill House\nNorthwich BN15 8LL",
                  "Mrs Abel Ellery\n46 Mill Lane\nYork"},
                 175}};
  for (const auto& [what, columns, distance] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const char* column : columns) {
      blocks.push_back({.runs = {{column}}, .left = distance * static_cast<double>(blocks.size())});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 560, .height = 130, .margin = 20, .dpi = 300}, blocks);
    // Between n columns there are n - 1 gutters: 1 for the contract in two languages, 2 for the
    // three labels. Fewer would mean that lines of neighbours are read as one.
    EXPECT_EQ(ColumnsApart(text), std::ssize(columns) - 1) << what;
  }
}

// The dots run on from the names towards the sizes, which begin at 340 points, and the prices
// follow at 375. Names, sizes and prices make rows, so none of the white between them may part
// columns.
TEST(PagePlan, EntriesWithLeadersAreNoAddressBesideData) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 450, .height = 100, .margin = 10, .dpi = 200},
      {{.runs =
            {{"A red wine . . . . . . . .\nAn old white wine . . . .\nCider . . . . . . . . . . .\n"
              "Water of the house . . ."}}},
       {.runs = {{"half\nlarge\nsmall\nhalf"}}, .left = 340},
       {.runs = {{"4.50\n11\n9.25\n17"}}, .left = 375}});
  EXPECT_EQ(ColumnsApart(text), 0);
}

// Of three columns two may stand closer to each other than to the last one.
TEST(PagePlan, AChecklistIsNoAddressBesideData) {
  const struct {
    const char* what;
    const char* middle;
    ptrdiff_t columns_apart;
  } kCases[] = {
      {"a checklist", "Rubber in place\nClean and dry\nWithout dents\nShut on both sides", 0},
      {"an invoice", "SAL014\n30/04/2024\n30 days\n4471 2290", 1}};
  for (const auto& [what, middle, columns_apart] : kCases) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 450, .height = 100, .margin = 10, .dpi = 200},
                          {{.runs = {{"Feet\nRungs\nStiles\nLocks"}}, .line_spacing = 1.6},
                           {.runs = {{middle}}, .left = 50, .line_spacing = 1.6},
                           {.runs = {{"Replace\nWipe it\nTake it out\nDo not climb"}},
                            .left = 300,
                            .line_spacing = 1.6}});
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// The number of a receipt may have its name beside it, unlike the amounts above.
TEST(PagePlan, NamesAndAmountsAreNoAddressBesideData) {
  const testkit::TextPage text =
      testkit::DrawPage({.width = 300, .height = 100, .margin = 10},
                        {{.runs = {{"Summe EUR\nBar\nGegeben\n14.09.2024"}}},
                         {.runs = {{"\n\n\nBon"}}, .left = 180},
                         {.runs = {{"19,05\n20,00\n0,95\n20517"}},
                          .left = 215,
                          .width = 35,
                          .alignment = testkit::Alignment::kRight}});
  EXPECT_EQ(ColumnsApart(text), 0);
}

// In a bill the calls of two telephones stand side by side, below what else is to be paid.
TEST(PagePlan, TablesSideBySideArePartedBelowOtherRows) {
  // What stands above the tables has a shape of its own: names and amounts at the left, four lines
  // of prose at the right. The prose begins at 220 points, as the right table does, and both
  // tables begin further down, at 90.
  std::vector<testkit::TextBlock> blocks = {
      {.runs = {{"Line rental\nVoicemail\nBroadband\nPaper bill"}}},
      {.runs = {{"18.00\n4.71\n21.42\n1.28"}},
       .left = 120,
       .width = 60,
       .alignment = testkit::Alignment::kRight},
      {.runs =
           {{"You have saved money this month\nbecause most of your calls went to\ntwo friends, "
             "and cost nothing. Next\nmonth the price of a letter rises."}},
       .left = 220,
       .line_spacing = 1.2}};
  for (const double left : {0.0, 220.0}) {
    blocks.push_back({.runs = {{"2 Feb\n3 May\n4 Oct\n6 Sep\n7 Nov"}}, .left = left, .top = 90});
    blocks.push_back({.runs = {{"04931 463063\n02381 230129\n03991 140519\n03693 523831\n09982 "
                                "959616"}},
                      .left = left + 45,
                      .top = 90});
    // A width of 60 from 120 on makes the amounts end 180 points from the left side of their
    // table. For the left table this leaves 40 points of white before the right one begins at 220.
    blocks.push_back({.runs = {{"7.72\n1.64\n11.01\n5.02\n8.41"}},
                      .left = left + 120,
                      .top = 90,
                      .width = 60,
                      .alignment = testkit::Alignment::kRight});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 200, .margin = 10, .dpi = 200}, blocks);
  EXPECT_EQ(ColumnsApart(text), 2);
}

// Else the lines of the address would go on with those beside them, or the table would be parted
// below the gutter.
TEST(PagePlan, AnAddressAboveATableIsReadByItself) {
  constexpr double kTableTop = 60;
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 230, .margin = 10, .dpi = 200},
      {{.runs = {{"Mrs J Colebrook\n12 Sackville Road\nHove\nBN3 3WD"}}},
       {.runs = {{"Statement of May\nPage 1 of 2\nAccount 2044 1703"}}, .left = 290},
       {.runs = {{"Name\nAmelia Ford\nSanjay Rao\nPetra Lang\nTom Ellery\nNina Holt\nOwen Pryce"}},
        .top = kTableTop,
        .line_spacing = 1.6},
       {.runs = {{"Since\n1996\n2014\n2021\n2007\n1999\n1989"}},
        .left = 180,
        .top = kTableTop,
        .line_spacing = 1.6},
       {.runs = {{"Paid\n52.26\n70.81\n4.72\n86.94\n80.42\n173.22"}},
        .left = 310,
        .top = kTableTop,
        .width = 60,
        .line_spacing = 1.6,
        .alignment = testkit::Alignment::kRight}});
  const testkit::ZonedPage page(text.image);
  // One zone covers the page here, so the zones say nothing about which lines belong together. The
  // plan has to find the address and the table from the places of the words alone.
  page.AddPageZone();
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const PagePlan& plan = PlanPage();
  // The loop below reads the first three parts by index, so the test has to end here if there are
  // fewer.
  ASSERT_EQ(plan.parts.size(), 3u);
  for (size_t i = 0; i < 3; ++i) {
    // Only the upper left corner is compared. The third part begins where the column of names does
    // but takes in the two columns beside it, so its right side is not that of its first block.
    // One pixel of difference is let pass.
    EXPECT_LE(std::abs(BoundsOf(plan.parts[i].cells).left - blocks[i].left), 1);
    EXPECT_LE(std::abs(BoundsOf(plan.parts[i].cells).top - blocks[i].top), 1);
  }
  PagePlanFree();
}

// Their lines look as full as those of prose.
TEST(PagePlan, ContentsAreReadRowByRow) {
  const std::string dots = " . . . . . . . . . . . . . . . . . .";
  // Blank lines keep the three columns in step. The first title takes two lines, so "1" is
  // followed by a blank line and stands beside its beginning, while the page numbers begin with a
  // blank line, which puts 7 beside its end.
  const std::string titles = "What the river carried, and how the old ferry\nwas built" + dots +
                             dots + "\nThe mills of the valley" + dots + " . . . .\nThe flood" +
                             dots + dots + "\nTowns below the bridge" + dots + " . . . .";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 400, .height = 120, .margin = 10, .dpi = 200},
                        {{.runs = {{"1\n\n1.1\n1.1.1\n2"}}},
                         {.runs = {{titles}}, .left = 30},
                         {.runs = {{"\n7\n12\n19\n123"}}, .left = 310}});
  EXPECT_EQ(ColumnsApart(text), 0);
}

// The figures of a statement stay with their names, however these are set.
TEST(PagePlan, FiguresBelongToTheNamesBesideThem) {
  constexpr char kNames[] = "Salaries\nOffice rent\nInsurance\nPostage\nRepairs";
  constexpr char kCapitals[] =
      "SALARIES 2019\nOFFICE RENT\nINSURANCE PAID\nPOSTAGE 40 KG\nREPAIRS TO ROOF";
  constexpr char kFigures[] = "1,250.40\n310.75\n96.20\n1,418.05\n587.60";
  const struct {
    const char* what;
    const char* names;
    // Both in points. The figures keep their size of 9 but take the distance between lines from
    // the names, so the two columns advance together in spite of different type.
    double size, line;  // of the names
    // Added to a top of 5 points, so that figures set 4 points higher than their names still begin
    // at 1 and not above the margin.
    double drop;        // of the figures
    ptrdiff_t columns_apart;
  } kCases[] = {{"names in large type", kNames, 15, 18, 5, 0},
                {"figures a little higher", kNames, 9, 14, -4, 0},
                {"figures a little lower", kNames, 9, 14, 4, 0},
                {"names in capitals", kCapitals, 9, 14, 4, 0},
                {"two lists that don't agree", kNames, 9, 14, 7.5, 1}};
  for (const auto& [what, names, size, line, drop, columns_apart] : kCases) {
    const std::vector<testkit::TextBlock> blocks = {
        {.runs = {{names, {.points = size}}}, .top = 5, .line_spacing = line / size},
        {.runs = {{kFigures, {.points = 9}}},
         .left = 200,
         .top = 5 + drop,
         .width = 60,
         .line_spacing = line / 9,
         .alignment = testkit::Alignment::kRight}};
    const testkit::TextPage text =
        testkit::DrawPage({.width = 300, .height = 130, .margin = 10, .dpi = 300}, blocks);
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// Those of a history or a programme stand at the left of what they tell about, in whatever type.
TEST(PagePlan, RowsBeginWithLargeNumbers) {
  constexpr double kPitch = 26;
  constexpr char kYears[] = "1764\n1811\n1838\n1859\n1897";
  constexpr char kLong[] =
      "The mill is built by Josiah Crane, who leases the water for 99 years\n"
      "A second floor is added, and forty-two people work here\n"
      "Fire destroys the drying house; the damage is put at a thousand pounds\n"
      "Steam replaces the water, and a chimney is built\n"
      "The family sells the mill to Holroyd and his sons";
  constexpr char kShort[] = "The mill opens\nA second floor\nA fire\nSteam\nThe mill is sold";
  const struct {
    const char* what;
    const char *numbers, *text;
    // With a pitch of 26 the years keep step with the text. With 19 the fifth year stands 4 x 19 =
    // 76 points below the first, but the fifth line of text 4 x 26 = 104 below its own, so years
    // and lines soon have nothing to do with each other.
    double size, drop, pitch;  // of the numbers
    ptrdiff_t columns_apart;
  } kCases[] = {{"years a little lower", kYears, kLong, 14, 0, kPitch, 0},
                {"far larger ones", kYears, kShort, 22, -6, kPitch, 0},
                {"numbers that don't keep step", kYears, kLong, 14, 0, 19, 1}};
  for (const auto& [what, numbers, text, size, drop, pitch, columns_apart] : kCases) {
    const std::vector<testkit::TextBlock> blocks = {
        {.runs = {{numbers, {.points = size}}}, .top = 10 + drop, .line_spacing = pitch / size},
        {.runs = {{text, {.points = 9}}}, .left = 90, .top = 10, .line_spacing = kPitch / 9}};
    const testkit::TextPage page =
        testkit::DrawPage({.width = 420, .height = 170, .margin = 10, .dpi = 300}, blocks);
    EXPECT_EQ(ColumnsApart(page), columns_apart) << what;
  }
}

// Prose has no number before each line.
TEST(PagePlan, WhatARecipeTakesStandsBesideIt) {
  constexpr double kSpacing = 1.4;
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 420, .height = 160, .margin = 10, .dpi = 300},
      {{.runs = {{"700 g potatoes\n3 large leeks\n50 g butter\n150 ml cream\n1 onion"}},
        .line_spacing = kSpacing},
       {.runs = {{"225 g flour\n110 g cold butter\n80 g cheddar\n1 egg yolk"}},
        .top = 70,
        .line_spacing = kSpacing},
       {.runs = {{"Rub the butter into the flour until it looks like\n"
                  "coarse sand. Grate in the cheese, stir in the yolk\n"
                  "and the water, and press the dough together until\n"
                  "it holds. Leave it somewhere cool for half an hour\n"
                  "and slice the potatoes as thick as a pencil. Wash\n"
                  "the leeks well, because grit hides between leaves,\n"
                  "and soften them in the butter with the lid on, but\n"
                  "do not let them brown. Layer potatoes and leeks in\n"
                  "a deep dish, and pour the cream over them."}},
        .left = 150,
        .line_spacing = kSpacing}});
  EXPECT_EQ(ColumnsApart(page), 1);
}

// Their lines are no rows, though most are level with some line of the other slip.
TEST(PagePlan, SlipsSideBySideAreParted) {
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Mono"), .points = 9};
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 200, .margin = 10, .dpi = 300},
      {{.runs = {{"Compost multi 50L\n 3 for 18\nLavender Hidcote\n 4 x 5.99\nTerracotta 25cm\n"
                  "Slug wool 3.5L\nBamboo canes 6ft\nTwine green\nLabels wood\nGloves",
                  style}}},
       {.runs = {{"CAR PARK 5\nPAY HERE\nEXPIRES 15:40\n22 MAR 2026\nPAID 6.50\nFN18 OZB\n"
                  "MACH 0417\n096633",
                  style}},
        .left = 230,
        .top = 4,
        .line_spacing = 1.5}});
  EXPECT_EQ(ColumnsApart(text), 1);
}

// Its amounts needn't be level with their names. A wide page has room for two lists, and so has one
// of a small book.
TEST(PagePlan, TheSlipOfATillHasNoColumns) {
  constexpr char kNames[] =
      "Kopi (B)\nwarm\nCham (B)\nwith milk\nTake away\nlarge\nTotal (4)\npaid in cash";
  // Six amounts stand beside eight lines of names, and they are set with a spacing of 3.1 against
  // 2.5. They can't be paired off one by one with the lines beside them.
  constexpr char kAmounts[] = "2.20 SR\n2.20 SR\n0.40 SR\n4.80 SR\n5.00 RM\n0.20 RM";
  const struct {
    const char* what;
    const char* head;
    double distance;
    ptrdiff_t columns_apart;
  } kCases[] = {
      {"a slip", "Restoran Wan Sheng\n43 Jalan Temenggung\nSelangor\nTax Invoice\n", 110, 0},
      {"a wide page", "Restoran Wan Sheng\n43 Jalan Temenggung\nSelangor\nTax Invoice\n", 300, 1},
      {"a page of lists", "What there is to drink", 110, 1}};
  for (const auto& [what, head, distance, columns_apart] : kCases) {
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 500, .height = 400, .margin = 10, .dpi = 300},
        {{.runs = {{head}}, .width = 150},
         {.runs = {{kNames}}, .top = 80, .line_spacing = 2.5},
         {.runs = {{kAmounts}}, .left = distance, .top = 93, .line_spacing = 3.1}});
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// The first slip and the card have the same six names, set in the same way. Only the entries at
// the right differ, amounts against words, and this alone has to change the answer. The second
// slip has four amounts beside eight lines, so it needn't have one for each line.
TEST(PagePlan, AShortSlipEndsInAmounts) {
  constexpr char kNames[] =
      "2 pork pies\nLamb shoulder\nBack bacon\nBlack pudding\nRange eggs\nThighs";
  const struct {
    const char* what;
    const char* names;
    const char* entries;
    // What the judge is to say of the page as a whole. It is asked directly here, so the case
    // doesn't tell how many gutters there are.
    bool is_slip;
  } kCases[] = {
      {"a slip", kNames, "£19.50\n£17.70\n£14.88\n£12.95\n£12.40\n£16.70", true},
      {"a slip whose rows are as long as prose",
       "38.46 litres at 134.9p\nScreenwash 5 litres\nPeppermints, sugar free\nTo pay by card or "
       "cash\nSite 3308 Launceston\nVAT 871 2260 43, pump 4\nPoints earned today 51\nPoints "
       "balance 1,284",
       "£51.88\n£14.99\n£10.89\n£57.76", true},
      {"a card", kNames, "Monday\nTuesday\nthe bells\nSunday\nin June\nat noon", false}};
  for (const auto& [what, names, entries, is_slip] : kCases) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 220, .height = 300, .margin = 10, .dpi = 300},
                          {{.runs = {{names}}, .line_spacing = 3},
                           {.runs = {{entries}},
                            .left = 130,
                            .width = 55,
                            .line_spacing = 3,
                            .alignment = testkit::Alignment::kRight}});
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    // The judge gets the cells that FindTextCells takes from the zoned page, without a plan. As
    // PlanPage isn't called in this test, there is no plan to free at the end of a turn.
    EXPECT_EQ(ColumnJudge(FindTextCells()).IsOfSlip(), is_slip) << what;
  }
}

// It ends long before the text, unlike the amounts of a slip.
TEST(PagePlan, ASmallSheetMayHaveAPanel) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 250, .height = 280, .margin = 10, .dpi = 300},
      {{.runs = {{"Emergency\nFire 112\nCoastguard\nchannel 16\nHarbour\n496 211"}},
        .line_spacing = 1.5},
       {.runs = {{"Engine\n1. Open the sea cock\n2. Check the oil\n3. Wait ten seconds\n"
                  "4. Look at the exhaust\nSpeed\nThe limit is 4 knots.\nTanks\n"
                  "Diesel lasts 28 hours\nWater lasts 3 days\nReturn\nBe back by 4 pm\n"
                  "with a full tank."}},
        .left = 80,
        .top = 4,
        .line_spacing = 1.8}});
  EXPECT_EQ(ColumnsApart(text), 1);
}

// Though white of the table goes on below that between the addresses.
TEST(PagePlan, ColumnsOfAddressesEndAboveATable) {
  const char* const kAddress = "Bright & Co\nThe Old Forge\nThorley TH2 9XX\nVAT 55 2281 07";
  const std::pair<const char*, double> kTable[] = {
      {"Date\n2 May\n3 May\n4 May\n5 May\n6 May", 5},
      {"Service\nDelivery\nDelivery\nDelivery\nBrass hinge\nTable linen", 98},
      {"Hours\n10.0\n2.0\n10.0\n7.5\n14.5", 228},
      {"Rate\n40.29\n7.64\n72.24\n40.00\n85.05", 306},
      {"Amount\n805.80\n30.56\n1,444.80\n600.00\n2,466.45", 382}};
  std::vector<testkit::TextBlock> blocks;
  for (const double left : {0, 161, 322}) blocks.push_back({.runs = {{kAddress}}, .left = left});
  for (const auto& [column, left] : kTable) {
    blocks.push_back({.runs = {{column}}, .left = left, .top = 80, .line_spacing = 1.5});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 480, .height = 190, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // The three addresses are drawn first, so the block with index 3 is the first column of the
  // table. Its top is where the table begins.
  const int32_t table = text.Boxes(&testkit::TrueChar::block)[3].top;
  for (const PlanGutter& gutter : PlanPage().gutters) {
    // A gutter may reach down into the table as long as it is found to part nothing. Only those
    // that do part columns have to end above it.
    EXPECT_FALSE(gutter.parts_columns && gutter.box.bottom > table);
  }
  // The loop above would also pass if no gutter parted columns at all, so one at least has to be
  // there. LastPagePlan looks at the plan just made and doesn't ask for another.
  EXPECT_TRUE(std::ranges::any_of(LastPagePlan().gutters, &PlanGutter::parts_columns));
  PagePlanFree();
}

// In these pages something near the table invites a wrong cut: an address, a letterhead, totals,
// long entries or marks. The rows are to survive in all of them, so the number of gutters that
// part columns has to be 0 in every case.
TEST(PagePlan, TablesStayWhole) {
  // A column, or a part of one, with its place in points. Where top and width are left out, the
  // text begins at the head of the page and is set flush left.
  struct Part {
    const char* text;
    double left, top = 0, width = 0;  // with a width, its lines end together
  };
  // A blank line in a column stands for an empty entry and keeps the others in their rows. In the
  // first case 18.99 is on the seventh line below "Paid in" counted with its title, and so is
  // "REFUND" below "Details".
  const struct {
    const char* what;
    std::vector<Part> parts;
  } kCases[] = {
      {"below lines that reach over two columns",
       {{"Savings Bank\nIngrid Bergstrom\nAccount 4471 2290", 0, 3},
        {"Statement 11, page 1 of 2\n1 June to 30 June 2019", 330, 0, 130},
        {"Date\n1 June\n3 June\n4 June\n7 June\n11 June\n17 June\n28 June", 0, 50},
        {"Details\nBROUGHT FORWARD\nWATER\nCARD PAYMENT\nRENT\nCASH\nREFUND\nSALARY", 50, 50},
        {"Paid out\n\n31.17\n64.08\n100.00\n50.00", 270, 50, 50},
        {"Paid in\n\n\n\n\n\n18.99\n2,411.15", 340, 50, 50},
        {"Balance\n1,311.07\n1,279.90\n1,215.82\n1,115.82\n1,065.82\n1,084.81\n3,495.96", 410, 50,
         50}}},
      {"of dates and entries as long as lines of prose, below an address",
       {{"35390 Fulda\nBooking\n01.04.\n03.04.\n05.04.\n08.04.\n10.04.\n12.04.", 0},
        {"IBAN DE27 5139 0000 0072 1845 09", 260},
        {"\nDetails\nDirect debit Lahn Valley Water and Sewage\nRent of flat 12 to Reuter and "
         "Daughters\nCard payment Schiffenberg Garden Shop\nRefund of the health insurance for "
         "June\nStanding order Jonas, his pocket money\nCard payment at Church Square Chemist",
         60},
        {"\nAmount\n1,406.31 +\n94.00 –\n712.50 –\n47.83 –\n63.20 +\n25.00 –", 330, 0, 60}}},
      {"of times and events",
       {{"Tuesday, 11:00\nThursday, 16:30\nSaturday, 12:00\nSunday, 10:00", 0},
        {"Roses on a canvas\nHerbs for the kitchen\nPalms and their nuts\nBirds of the garden",
         100}}},
      {"in the midst of a list",
       {{"Grind the beans\nTaste the water\nFroth the milk\nClean the machine\nTuesday 4 June\n"
         "Thursday 13 June\nMonday 24 June\nPrice",
         0},
        {"6.30 to 9 pm\n6.30 to 9 pm\n7 to 9.30 pm", 120, 54}}},
      {"with areas beside amounts",
       {{"Kind of cost\nLand tax of the year\nWater and sewage\nRefuse collection\nSweeping of "
         "streets\nGardener\nLift and its repairs",
         0},
        {"Total\n2,184.60\n3,410.15\n1,296.00\n318.40\n975.80\n1,655.90", 130, 0, 50},
        {"Shared by\nm²\nPersons\nm²\nm²\nm²\nFlats", 192},
        {"Your share\n98.42\n426.27\n162.00\n14.34\n43.96\n103.49", 300, 0, 60}}},
      {"with losses in brackets",
       {{"Post 34\nTax 77\nRent 4\nPhone 28\nWages 96\nTravel 48", 0},
        {"8,507.62\n9,073.49\n220.05\n95.49\n81.36\n5,509.96", 80, 0, 50},
        {"(62.51)\n(8,410.04)\n(87.85)\n5,863.81\n(5,108.02)\n94.60", 160, 0, 50},
        {"929.06\n190,981.86\n9,427.62\n80,884.21\n2,759.47\n106.69", 240, 0, 50}}},
      {"between the lines of a letterhead and its own totals",
       {{"Tamar Water\n\nMr G Trevanion\nChapel Cottage\nLiskeard\n\nFresh water\nSewerage\n"
         "Drainage\nFixed charge",
         0},
        {"Ask us on 0330 555 0148\nor 0330 555 0199", 250},
        {"Price each\n2.1174\n3.6029", 180, 67.5, 80},
        {"Total\n91.05\n147.18\n22.36\n17.60", 320, 67.5, 50},
        {"This bill\nLess what you paid\nYou owe", 180, 150},
        {"278.19\n276.00\n2.19", 320, 150, 50}}},
      {"of marks and entries",
       {{"■\n•\n○\n–\n♦\n*\n◊", 0},
        {"Take out the rubbish\nLock the shed\nLeave the key with Jill\nGround floor: 11 Hill "
         "St\nFirst floor: 17 Hill St\nCall us\nThank you",
         20}}}};
  for (const auto& [what, parts] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const auto& [part, left, top, width] : parts) {
      // Type of 9 points at a spacing of 1.5 makes rows of 13.5 points, and the tops in the cases
      // fit them. A top of 54 is the fifth row, so that "6.30 to 9 pm" stands beside "Tuesday 4
      // June"; 67.5 is the sixth, one above "Fresh water".
      blocks.push_back(
          {.runs = {{part, {.points = 9}}},
           .left = left,
           .top = top,
           .width = width,
           .line_spacing = 1.5,
           .alignment = width > 0 ? testkit::Alignment::kRight : testkit::Alignment::kLeft});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 500, .height = 190, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    // A reference into the kept plan, good until PagePlanFree below. The loop over the gutters
    // therefore has to come before that call.
    const auto& gutters = PlanPage().gutters;
    EXPECT_EQ(std::ranges::count(gutters, true, &PlanGutter::parts_columns), 0) << what;
    for (const PlanGutter& gutter : gutters) {
      // The gutter is compared with the whole list, itself included, so exactly one match means
      // that there is no second one like it. Left and right may differ by a pixel and still count
      // as the same place; top and bottom have to agree.
      const auto is_same = [&gutter](const PlanGutter& other) {
        return std::abs(gutter.box.left - other.box.left) <= 1 &&
               std::abs(gutter.box.right - other.box.right) <= 1 &&
               gutter.box.top == other.box.top && gutter.box.bottom == other.box.bottom;
      };
      EXPECT_EQ(std::ranges::count_if(gutters, is_same), 1) << what;  // it's judged once
    }
    PagePlanFree();
  }
}

// The names at the right begin after four line breaks, on the fifth line, level with "Anna Allan".
// All five are level with a name at the left, and still they are the second half of the list,
// which is read after the whole text at the left.
TEST(PagePlan, NamesMayGoOnBesideTheMidstOfAText) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 300, .height = 150, .margin = 10, .dpi = 300},
      {{.runs = {{"We have elected\nthese members in\nthe old school:\n\nAnna Allan\nRuth Baker\n"
                  "Tom Cole\nIda Dunn\nPeter Evans"}}},
       {.runs = {{"\n\n\n\nJill Ford\nMark Gray\nOlga Hart\nSam Inge\nUna Jones"}}, .left = 130}});
  EXPECT_EQ(ColumnsApart(text), 1);
}

// What they say stands one above the other, however far apart it begins.
TEST(PagePlan, PeopleSpeakInTurn) {
  const char* const kTalks[][2] = {
      {"Eleven turns, not ten, not twelve.\n\n\nAnd?\n\n\nAnd I got a pension.",
       "\n\nTOM\n\n\nIRIS"},
      {"The ferry was late again today.\n\n\n\nPeople walked across the mud.\n\n\n\n"
       "Nobody paid for that, of course.",
       "\n\nDid you wait for it all morning?\n\n\n\nWith their shoes in their hands?\n\n\n\n"
       "Then it should run for nothing."}};
  for (const auto& [left, right] : kTalks) {
    // The binding refers to the array itself, so its address tells which talk is at hand: it
    // equals that of the very first string in the first turn only. With a copy instead of a
    // reference the addresses would differ in both turns. The chat has its right side at 200
    // points, the names of the play stand at 80.
    const bool is_chat = &left != &kTalks[0][0];
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 440, .margin = 10, .dpi = 300},
                          {{.runs = {{left}}}, {.runs = {{right}}, .left = is_chat ? 200.0 : 80}});
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    // A single part means that the talk is read from top to bottom across both sides. Two parts
    // would put all answers after all questions.
    EXPECT_EQ(PlanPage().parts.size(), 1u) << left;
    PagePlanFree();
  }
}

// Else its last column would be read by itself, as text of three words a line may be.
TEST(PagePlan, RowsMayBeginWithNamesOfOneWord) {
  EXPECT_EQ(
      ColumnsApart(testkit::DrawPage(
          {.width = 300, .height = 260, .margin = 10, .dpi = 300},
          {{.runs =
                {{"Archive\nGravel\nMeadow\nLantern\nSummit\nBasket\nVillage\nFurnace\nMarket"}},
            .line_spacing = 1.5},
           {.runs = {{"Winter\nharbour these engines\nmagnet him signal\ncanvas into ladder\n"
                      "copper its pressure\nengine words harbour\npilot just summit\n"
                      "canvas as magnet\nfurnace this ribbon"}},
            .left = 60,
            .line_spacing = 1.5},
           {.runs = {{"Ladder\nmeadow two turbines\ncouncil my archive\nharbour have granite\n"
                      "copper do teacher\nladder could lantern\nsummit people archive\n"
                      "gravel long village\ncopper from ribbon"}},
            .left = 168,
            .line_spacing = 1.5}})),
      0);
}

// Unlike the parts of one that goes on beside itself, which begin alike.
TEST(PagePlan, NamesWithDatesAreNoQuantitiesWithPrices) {
  EXPECT_EQ(
      ColumnsApart(testkit::DrawPage(
          {.width = 400, .height = 440, .margin = 10, .dpi = 300},
          {{.runs = {{"Valve\nFerry\nLadder\nCanvas\nRope"}}},
           {.runs = {{"2017-09-19\n2013-08-09\n2021-01-24\n2014-07-17\n2015-06-11"}}, .left = 50},
           {.runs = {{"298 pcs\n809 m\n267 pcs\n607 kg\n309 kg"}}, .left = 120},
           {.runs = {{"4,260.17\n8,478.08\n1,955.73\n6,259.88\n1,564.36"}}, .left = 165},
           {.runs = {{"724 pcs\n549 kg\n677 kg\n570 m\n237 pcs"}}, .left = 225},
           {.runs = {{"7,236.44\n9,456.58\n3,629.07\n3,998.45\n5,342.61"}}, .left = 270}})),
      0);
}

// The lines of both are at heights of their own.
TEST(PagePlan, TheStubOfATicketIsReadByItself) {
  EXPECT_EQ(
      ColumnsApart(testkit::DrawPage(
          {.width = 400, .height = 440, .margin = 10, .dpi = 300},
          {{.runs = {{"ADMIT ONE"}}},
           {.runs = {{"Winter Concert", {.points = 20}}}, .top = 14},
           {.runs = {{"St Olave's Hall\nSaturday 14 December, 7.30 pm"}}, .top = 40},
           {.runs = {{"Row H\nSeat 22\n12.00\nNo 004518"}}, .left = 300, .line_spacing = 1.3}})),
      1);
}

// Questions are no running text, whatever they end in.
TEST(PagePlan, QuestionsStandBesideTheirAnswers) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 440, .margin = 10, .dpi = 300},
      {{.runs =
            {{"Can I bring my dog?\n\n\n\n\nWhere may I park?\n\n\n\n\nWhat if it rains?\n\n\n\n\n"
              "Is there a bank nearby?"}}},
       {.runs = {{"Historians disagree about the date of\nthe charter, which bears no seal. The\n"
                  "council agreed to repair the bridge.\n\n\n"
                  "The museum keeps over six clocks, of\nwhich about two are wound every week.\n"
                  "Without permission, dogs must wait.\n\n\n"
                  "A quarter of the people still heat with\ncoal, although gas has been available\n"
                  "since then. Trains leave until dusk.\n\n\n"
                  "Use a soft brush to remove loose dirt,\nthen rinse with warm water. His violin\n"
                  "was sold to pay the rent."}},
        .left = 160}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // With one part a question is followed by its own answer. If the gutter parted columns, the four
  // questions would come first and the answers after them.
  EXPECT_EQ(PlanPage().parts.size(), 1u);
  PagePlanFree();
}

// Days and sums stand beside the middle of two lines.
TEST(PagePlan, RowsWithEntriesOfTwoLinesStayWhole) {
  const std::vector<testkit::TextBlock> blocks = {
      {.runs = {{"01 May\n\n\n07 May\n\n\n10 May\n\n13 May"}}, .top = 6, .line_spacing = 0.6},
      {.runs = {{"Mobile phone\nReference 88\nWater and heat\nInvoice of May\nBookshop\nInterest"}},
       .left = 100,
       .line_spacing = 1.2}};
  const testkit::TextPage text =
      testkit::DrawPage({.width = 300, .height = 130, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), 0);
  PagePlanFree();
}

// White inside the lines may be wider than a gutter, and in some cases it lies in the same place
// line after line. Whatever stands behind it still goes on with the same sentence, so the page has
// to stay one part.
TEST(PagePlan, LinesGoOnBehindBlanks) {
  const std::string prose =
      "The river had been low all summer, and by the end of August the ferry lay on the "
      "mud\nforgotten.\n";
  // Thirty blanks make up the wide gap; the last case of the list uses sixteen instead.
  const std::string white(30, ' ');
  // Six lines are the same, so their gaps stand exactly below one another and look like a straight
  // gutter. The long line of prose above them reaches over the gap.
  std::string alike = prose;
  for (int i = 0; i < 6; ++i) alike += "Name of the river" + white + "and of the ferry\n";
  // Puts lines with words of different length around the given blank, below the same prose. Their
  // gaps begin at different places, so the white has ragged sides, and its width is what the two
  // cases that use this change.
  const auto form = [&prose](const std::string& blank) {
    return prose + "Name of the owner" + blank + "of this town\nSigned this" + blank +
           "day of the month\nPaid on the" + blank + "by the owner\nDate of arrival" + blank +
           "and of departure\nBorn in" + blank + "on the day\nLiving at" + blank +
           "in the county of\n";
  };
  const struct {
    const char* what;
    std::string text;
    // Whether a bar is painted into the wide gaps, as on a form where something is to be written.
    bool has_bars;
  } kCases[] = {{"to be filled in",
                 "Town and street" + white + "and house number\nSold to" + white +
                     "for the sum of\nReceived from" + white + "with thanks\nLength in feet" +
                     white + "and in inches\nPassport number" + white + "issued by\n",
                 true},
                {"below a line that reaches over them", alike, false},
                {"of wide white", form(white), false},
                {"of less white", form(std::string(16, ' ')), false}};
  for (const auto& [what, lines, has_bars] : kCases) {
    testkit::TextPage text =
        testkit::DrawPage({.width = 500, .height = 170, .margin = 10, .dpi = 300},
                          {{.runs = {{lines, {.font = testkit::InstalledFont("Liberation Serif")}}},
                            .line_spacing = 1.4}});
    // Goes through neighbouring characters, beginning with the second so that there is one before
    // it; without bars the loop doesn't run at all. The bars are painted into the image before the
    // zoned page is made from it, which is why the text page isn't const here.
    for (size_t i = 1; has_bars && i < text.chars.size(); ++i) {
      const testkit::TrueChar &before = text.chars[i - 1], &next = text.chars[i];
      const int32_t left = before.box.right + 10, row = static_cast<int32_t>(next.baseline) + 2;
      // Only gaps of more than 210 pixels get a bar. It begins 10 pixels behind the last letter
      // and is 130 long, so at least 70 pixels stay white before the next word. Where a line ends,
      // the next character lies further to the left, and the condition fails.
      if (next.box.left > left + 200) text.image.Fill({left, row, left + 130, row + 3});
    }
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    EXPECT_EQ(PlanPage().parts.size(), 1u) << what;
    PagePlanFree();
  }
}

// They stand closer to one another than words of their size may. Those of articles that stand one
// below the other have much white above them.
TEST(PagePlan, ColumnsGoOnBelowLargeHeadingsSideBySide) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  constexpr double kWidth = 180, kGutter = 11;
  const struct {
    const char* name;
    // Added above the headings, in points. The cases use 0, 30 and 70; the last of these makes
    // room for the picture.
    double white;
    bool has_picture = false;  // above both, where the columns end
  } kCases[] = {{"of one article", 0},
                {"of articles below others", 30},
                {"of articles below a picture", 70, true}};
  for (const auto& [name, white, has_picture] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    for (const double left : {0.0, kWidth + kGutter}) {
      const auto add = [&](const char* text, double top, double points) {
        blocks.push_back({.runs = {{text, {.points = points}}},
                          .left = left,
                          .top = top,
                          .width = kWidth,
                          .alignment = testkit::Alignment::kJustified});
      };
      // The prose above begins at 0, the headings at 58, 88 or 128 points, depending on the white,
      // and the prose below them 48 points further down. Both columns get the same places, so
      // their headings are level.
      const double heading = 58 + white;
      add(kProse, 0, 10);
      add("The ferry on the river in August and later", heading, 17);
      add(kProse, heading + 48, 10);
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 260, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    if (has_picture) {
      // These are pixels at 300 dpi, that is 300 / 72 for a point. Rows 308 to 550 are about 74 to
      // 132 points, or 64 to 122 without the margin of 10, just above the headings at 128. From
      // left to right the picture covers both columns, 0 to 371 points.
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
                 RectList{{42, 308, 1587, 550}});
    }
    const auto& gutters = PlanPage().gutters;
    // The picture reaches across both columns and cuts the gutter in two, one above and one below
    // it. Without a picture there has to be a single gutter that runs past the headings. No other
    // gutter may be found.
    ASSERT_EQ(gutters.size(), has_picture ? 2u : 1u) << name;
    Rect all;
    for (const PlanGutter& gutter : gutters) {
      EXPECT_TRUE(gutter.parts_columns) << name;
      BoxUnion(all, gutter.box);
    }
    // Taken together, the gutters have to begin no lower than the first block and end no higher
    // than the foot of the last one, give or take a pixel. A gutter that began below the headings
    // would fail here.
    EXPECT_LE(all.top, text.Boxes(&testkit::TrueChar::block).front().top) << name;
    EXPECT_GE(all.bottom, text.Boxes(&testkit::TrueChar::block).back().bottom - 1) << name;
    PagePlanFree();
  }
}

// The picture in one of them reaches down to the heading, which is closer to its text even so.
TEST(PagePlan, AHeadingOfTextAcrossEndsTheColumnsBelowAPicture) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 150, .margin = 10, .dpi = 300},
      {{.runs = {{kProse}}, .width = 180},
       {.runs = {{"The landing is sold, and the old man, who\ncounts the people all the same, sits "
                  "there\nin the rain. Nobody pays him any more."}},
        .left = 200},
       {.runs = {{"A boat", {.points = 16}}}, .top = 74},
       {.runs = {{kProse}}, .top = 94, .width = 380}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // The picture fills the place below the right column, from 20 pixels under its last line to 10
  // pixels above the heading. It has to be added after the drawing, since its place is taken from
  // the boxes of the blocks.
  ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
             RectList{{blocks[1].left, blocks[1].bottom + 20, 1600, blocks[2].top - 10}});
  const PagePlan& plan = PlanPage();
  // The lines below look at the first gutter, so there has to be one; a second would mean that
  // something under the heading was parted as well.
  ASSERT_EQ(plan.gutters.size(), 1u);
  EXPECT_TRUE(plan.gutters[0].parts_columns);
  // The gutter has to end above the heading. If it ran beside the heading, "A boat" would be read
  // with the left column and the text it stands above would lose it.
  EXPECT_LT(plan.gutters[0].box.bottom, blocks[2].top);
  PagePlanFree();
}

// Their letters are all of one height, like figures, but amounts end below one another.
TEST(PagePlan, NamesInCapitalsRepeatInNoAmounts) {
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Mono"), .points = 9};
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 190, .margin = 10, .dpi = 300},
                        {{.runs = {{"ITEM       DESCRIPTION     ON HAND    COST      VALUE BIN\n"
                                    "001552     BRACKET LH          405   41.50  16,807.50 A69\n"
                                    "001599     BRACKET RH          561   63.24  35,477.64 A13\n"
                                    "001605     GASKET SET          117   13.97   1,634.49 A83\n"
                                    "001617     HOSE 3/4 IN          80   17.53   1,402.40 B17\n"
                                    "001642     O RING 22MM         362   70.24  25,426.88 A77\n"
                                    "001715     SHIM 0.5MM          516   86.22  44,489.52 A82\n"
                                    "001740     FILTER OIL          834   74.91  62,474.94 A44\n"
                                    "001812     BELT A46            765   14.80  11,322.00 B28\n"
                                    "001889     SWITCH 24V          280   22.32   6,249.60 B33",
                                    style}},
                          .line_spacing = 1.6}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), 0);
  PagePlanFree();
}

// They stand closer to one another than large letters are wide, but not as close as their words.
TEST(PagePlan, ColumnsBeginWithHeadingsOfNarrowTypeSideBySide) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  constexpr double kWidth = 180, kGutter = 11;
  std::vector<testkit::TextBlock> blocks;
  for (const double left : {0.0, kWidth + kGutter}) {
    // The left heading is set flush right and the other flush left, so they face each other across
    // the gutter: one ends at 180 points, the other begins at 191. Set in any other way, they
    // would leave more white between them and make the case easier.
    blocks.push_back(
        {.runs = {{"The ferry at night", {.points = 20}}},
         .left = left,
         .width = kWidth,
         .alignment = left == 0 ? testkit::Alignment::kRight : testkit::Alignment::kLeft});
    blocks.push_back({.runs = {{kProse}}, .left = left, .top = 28, .width = kWidth});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 400, .height = 120, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const auto& gutters = PlanPage().gutters;
  ASSERT_EQ(gutters.size(), 1u);
  EXPECT_TRUE(gutters[0].parts_columns);
  // The gutter has to reach up to the top of the headings. If it began at the prose, the two
  // headings would be read as one line.
  EXPECT_LE(gutters[0].box.top, text.Boxes(&testkit::TrueChar::block).front().top);
  PagePlanFree();
}

// Their lines have become one, and there are too few of them to tell by chance alone.
TEST(PagePlan, ShortArticlesHaveNarrowColumns) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more. In the "
      "evenings "
      "he sat on the landing and told them how high the water had stood when he was a boy, and "
      "that "
      "no summer since had been worth the name of one.";
  const struct {
    const char* name;
    int columns;
    const char* font;
    ptrdiff_t columns_apart;
  } kCases[] = {{"four columns", 4, "Liberation Serif", 3},
                {"wide lines", 1, "Liberation Serif", 0},
                {"typed lines", 1, "Liberation Mono", 0}};
  for (const auto& [name, columns, font, columns_apart] : kCases) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 470, .height = 70, .margin = 10, .dpi = 300},
                          {{.runs = {{kProse, {.font = testkit::InstalledFont(font)}}},
                            .columns = columns,
                            .gutter = 9,
                            .alignment = testkit::Alignment::kJustified}});
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns),
              columns_apart)
        << name;
    PagePlanFree();
  }
}

// A few lines may agree with those beside them. Prose between gutters of the page, or below
// headings of its own, isn't read across even so; what stands in rows is.
TEST(PagePlan, ShortItemsAreColumns) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  // Columns of 105 points that begin 115 apart leave a gutter of 10.
  constexpr double kWidth = 105, kNext = 115;
  const struct {
    const char* name;
    bool has_columns_above, has_headings;
    const char *left, *right;
    // Where there are columns of prose above, their own gutter counts as well. For the item beside
    // a list 2 thus means that both pairs are parted, and 1 in the last case that only the prose
    // is and the table below it is not.
    ptrdiff_t columns_apart;
  } kCases[] = {
      {"items with headings", false, true,
       "The parish share goes up by £2.16 a year for a house in band D.",
       "It hangs in the telephone box. Training: 19 May, 10 am.", 1},
      {"an item beside a list", true, true, "The share goes up by two pounds a year for a house.",
       "Litter pick\nMeeting\nPlant sale\nTea at the hall\nQuiz", 2},
      {"a table with headings", false, true, "Litter pick\nMeeting\nPlant sale",
       "14 April\n9 May\n26 May", 0},
      {"a table below columns", true, false, "Litter pick\nMeeting\nPlant sale",
       "14 April\n9 May\n26 May", 1},
  };
  for (const auto& [name, has_columns_above, has_headings, left, right, columns_apart] : kCases) {
    std::vector<testkit::TextBlock> blocks;
    // The size of the type comes before the place. Every block gets the width of one column, in
    // which long sentences are broken into lines.
    const auto add = [&](const char* text, double points, double x, double y) {
      blocks.push_back(
          {.runs = {{text, {.points = points}}}, .left = x, .top = y, .width = kWidth});
    };
    if (has_columns_above) {
      add(kProse, 10, 0, 0);
      add(kProse, 10, kNext, 0);
      add("A heading that goes across", 16, 0, 112);
      // The heading has just been added with the width of one column. Doubling this to 210 points
      // lets it reach over the gutter, so that the columns above it end there.
      blocks.back().width = 2 * kWidth;
    }
    if (has_headings) {
      add("Council", 14, 0, 135);
      add("Dates", 14, kNext, 135);
    }
    add(left, 10, 0, 155);
    add(right, 10, kNext, 155);
    EXPECT_EQ(ColumnsApart(testkit::DrawPage(
                  {.width = 340, .height = 240, .margin = 10, .dpi = 300}, blocks)),
              columns_apart)
        << name;
  }
}

// Their lines may be level with each other, as the rows of a table are.
TEST(PagePlan, PanelsBelowHeadingsAreColumns) {
  const std::string left =
      "Go by the bus from the station\nSit in the sun with a cup of tea\nDo not be late";
  const std::string right =
      "Hot soup is served until three\nBring stout shoes and a coat\nThe tower has no lift";
  const struct {
    const char* what;
    std::string right;
    ptrdiff_t columns_apart;
  } kCases[] = {{"of one length", right, 1},
                {"of two lengths", right + "\nTickets are sold at the gate", 1}};
  for (const auto& [what, lines, columns_apart] : kCases) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 180, .margin = 10, .dpi = 200},
                          {{.runs = {{"Tours", {.points = 14}}}},
                           {.runs = {{"Advice", {.points = 14}}}, .left = 200},
                           {.runs = {{left}}, .top = 25, .line_spacing = 2.2},
                           {.runs = {{lines}}, .left = 200, .top = 25, .line_spacing = 2.2}});
    EXPECT_EQ(ColumnsApart(text), columns_apart) << what;
  }
}

// The gutter beside the first column would go on straight down between two of them.
TEST(PagePlan, ArticlesEndWhereOthersBegin) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across.";
  // All in points. Columns of 125 begin 140 apart, which leaves gutters of 15. The lower articles
  // begin at 120, or at 105 where they are to stand close below those above them, and a second row
  // of short items begins at 195.
  constexpr double kWidth = 125, kNext = 140, kBelow = 120, kClose = 105, kNextItem = 195;
  // The size of the type decides the width: headlines above 20 points get 250, two columns without
  // the gutter between them, and everything else gets one column of 125.
  const auto block = [](const char* words, double points, double left, double top) {
    return testkit::TextBlock{.runs = {{words, {.points = points}}},
                              .left = left,
                              .top = top,
                              .width = points > 20 ? 2 * kWidth : kWidth};
  };
  // Builds the same block with type of 10 points and then changes the font of its only run. The
  // heading differs from the text by its weight and not by its size.
  const auto bold = [&block](const char* words, double left, double top) {
    testkit::TextBlock heading = block(words, 10, left, top);
    heading.runs[0].style.font = testkit::InstalledFont("Liberation Serif", "Bold");
    return heading;
  };
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> below;
    bool is_beside_column = false;  // which goes on to the foot of the page, and is read last
    bool has_picture = false;       // below the second column
  } kCases[] = {
      {"headings",
       {block("Snow in June", 14, 0, kBelow), block(kProse, 10, 0, kBelow + 30),
        block("A boat for the town", 24, kNext, kBelow), block(kProse, 10, kNext, kBelow + 30),
        block(kProse, 10, 2 * kNext, kBelow + 30)}},
      {"a heading, and a title as small as the text",
       {block("A boat for the town", 24, 0, kBelow), block(kProse, 10, 0, kBelow + 30),
        block(kProse, 10, kNext, kBelow + 30), block("In brief", 10, 2 * kNext, kBelow),
        block(kProse, 10, 2 * kNext, kBelow + 30)}},
      {"headings in bold, as small as the text",
       {bold("Snow in June", 0, kClose), block(kProse, 10, 0, kClose + 15),
        bold("A boat for the town", kNext, kClose), block(kProse, 10, kNext, kClose + 15),
        block(kProse, 10, 2 * kNext, kClose + 15)}},
      {"headlines that are shorter than their article is wide",
       {block("The boats of the town", 24, 0, kClose - 6),
        bold("Nobody knows whose", 0, kClose + 22), block(kProse, 10, 0, kClose + 36),
        block(kProse, 10, kNext, kClose + 36), block(kProse, 10, 2 * kNext, kClose + 36)}},
      {"an article of two columns between others",
       {bold("Snow in June", 0, kClose), block(kProse, 10, 0, kClose + 30),
        bold("The landing is sold", kNext, kClose), block(kProse, 10, kNext, kClose + 30),
        block(kProse, 10, 2 * kNext, kClose + 30),
        block("A boat for the town", 24, 3 * kNext, kClose),
        block("It sails in May, and all summer.", 10, 3 * kNext, kClose + 30),
        block("Nobody pays the old man any more.", 10, 4 * kNext, kClose + 30)}},
      {"short items, which stay in their columns",
       {bold("Snow in June", 0, kClose), block(kProse, 10, 0, kClose + 15),
        bold("Rowing", 0, kNextItem), block(kProse, 10, 0, kNextItem + 15),
        bold("A boat sails", kNext, kClose), block(kProse, 10, kNext, kClose + 15),
        bold("Chess", kNext, kNextItem), block(kProse, 10, kNext, kNextItem + 15),
        bold("Rain at last", 2 * kNext, kClose), block(kProse, 10, 2 * kNext, kClose + 15),
        bold("Darts", 2 * kNext, kNextItem), block(kProse, 10, 2 * kNext, kNextItem + 15)}},
      {"headings beside a column that goes on",
       {block("Snow in June", 14, 0, kBelow), block(kProse, 10, 0, kBelow + 30),
        block("Chess", 14, kNext, kBelow), block(kProse, 10, kNext, kBelow + 30),
        block("Rain at last", 14, 2 * kNext, 0), block(kProse, 10, 2 * kNext, 30),
        block(kProse, 10, 2 * kNext, 92), block(kProse, 10, 2 * kNext, 154)},
       true},
      {"a heading beside a picture",
       {block("Snow in June", 14, 0, kClose), block(kProse, 10, 0, kClose + 30),
        block(kProse, 10, 0, kClose + 92), block("A boat sails", 14, kNext, kClose + 80),
        block(kProse, 10, kNext, kClose + 110), block("Chess", 14, 2 * kNext, kClose + 80),
        block(kProse, 10, 2 * kNext, kClose + 110)},
       false,
       true},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    // The upper half is the same in most cases: a headline over two columns, and a third column
    // with an article of its own. They come first in the list, and so in the reading order, and
    // the blocks of the case are added behind them.
    std::vector<testkit::TextBlock> articles = {
        block("The old ferry sails", 24, 0, 0), block(kProse, 10, 0, 30),
        block(kProse, 10, kNext, 30), block("Rain at last", 14, 2 * kNext, 0),
        block(kProse, 10, 2 * kNext, 30)};
    // Here the third column brings its own article and runs down the whole page, so the two shared
    // blocks at its place have to go. Its blocks stand at the end of the case's list because it is
    // read last.
    if (c.is_beside_column) articles.resize(3);
    articles.insert(articles.end(), c.below.begin(), c.below.end());
    const testkit::TextPage text =
        testkit::DrawPage({.width = 720, .height = 320, .margin = 10, .dpi = 300}, articles);
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    for (const Rect& box : blocks) page.AddZone(box);
    if (c.has_picture) {
      // In pixels at 300 dpi. Without the margin this is about 140 to 265 points across, the width
      // of the second column, and 105 to 172 down. The headings of the second and third column
      // follow at 185, while the first column has its heading at 105.
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
                 RectList{{625, 479, 1146, 757}});
    }
    std::vector<ptrdiff_t> order;
    for (const PlanPart& part : PlanPage().parts) {
      for (const TextCell& cell : part.cells) {
        // The first block that the cell overlaps gives its number. A cell that lies on no block
        // would get the number of blocks, one more than the last index.
        const auto block_of_cell = std::ranges::find_if(
            blocks, [&cell](const Rect& box) { return RectsOverlap(box, cell.box); });
        order.push_back(block_of_cell - blocks.begin());
      }
    }
    // Numbers may repeat, since a block has many cells, but they may not fall. If the plan read
    // across two columns, the numbers would go up and down again, for instance 1, 2, 1, and the
    // check would fail.
    EXPECT_TRUE(std::ranges::is_sorted(order));
    PagePlanFree();
  }
}

// Top and bottom of the box are both 20, so the height got by taking one from the other is 0
// although the dash has a row of pixels. FindArticles is called directly, with one row that holds
// nothing else, and has to find no article in it.
TEST(PagePlan, ADashOfOnePixelBeginsNoArticle) {
  TextCell dash;
  dash.box = {.left = 10, .top = 20, .right = 30, .bottom = 20};
  const std::vector<TextCells> rows = {{dash}};
  EXPECT_TRUE(FindArticles(rows, {.letter_size = 24}).empty());
}

// Specks are smaller than the print at the foot of a page.
TEST(PagePlan, ASpeckAboveALineMakesItNoFoot) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 120, .margin = 10, .dpi = 300},
      {{.runs = {{kProse}}, .left = 10, .width = 200},
       {.runs = {{"l", {.points = 7}}}, .top = 56},
       {.runs = {{"The landing was sold in May."}}, .left = 10, .top = 60, .width = 200},
       {.runs = {{"Tickets\nStalls\nBalcony"}}, .left = 260, .line_spacing = 1.5}});
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  EXPECT_EQ(PlanPage().parts.size(), 2u);
  PagePlanFree();
}

// Justified words may stand as far apart as the parts of a menu.
TEST(PagePlan, ALooseLineStaysInItsColumn) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 460, .margin = 10, .dpi = 300},
      {{.runs = {{"The river had been low all summer, and\nby      the      end      of      it\n"
                  "the ferry lay on the mud like a thing\nforgotten. People walked across with\n"
                  "their shoes in their hands, and no one"}}},
       {.runs =
            {{"who came to the landing paid the old\nman.\nHe sat there and counted them all "
              "the\nsame. In September the rain came, and\nit fell for nine days on the town."}},
        .left = 200}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : blocks) page.AddZone(block);
  const EngineVector<PlanPart>& parts = PlanPage().parts;
  // As many parts as blocks, which also keeps the index in the loop below within the list.
  ASSERT_EQ(parts.size(), blocks.size());
  // A part has to have exactly the box of its block. If the loose line were missing, or a line
  // from the other side had come in, the box might still be close but the order or the number of
  // parts would not fit.
  for (size_t i = 0; i < blocks.size(); ++i) EXPECT_EQ(BoundsOf(parts[i].cells), blocks[i]) << i;
  PagePlanFree();
}

// What stands beside the name of a newspaper is smaller, but a rule parts it from the date.
TEST(PagePlan, ANameWithASloganStandsAboveTheDateLine) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 400, .height = 150, .margin = 10, .dpi = 300},
                        {{.runs = {{"All the news"}}, .left = 20, .top = 8},
                         {.runs = {{"Heron Mail", {.points = 20}}}, .left = 230},
                         {.runs = {{"Monday, 14 June 1931"}}, .top = 32},
                         {.runs = {{"Price 2d"}}, .left = 343, .top = 32},
                         {.runs = {{kProse}}, .top = 50, .width = 180},
                         {.runs = {{kProse}}, .left = 200, .top = 50, .width = 180}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : blocks) page.AddZone(block);
  // Five pixels above the date, so the line runs between it and the name. It reaches from the left
  // side of the first column to the right side of the second, as wide as the page's text.
  const int32_t row = blocks[2].top - 5;
  RuleLinesHorizontal() = {{blocks[4].left, row, blocks[5].right, row, 2}};
  const EngineVector<PlanPart>& parts = PlanPage().parts;
  ASSERT_EQ(parts.size(), 3U);
  EXPECT_EQ(BoundsOf(parts[1].cells), blocks[4]);
  EXPECT_EQ(BoundsOf(parts[2].cells), blocks[5]);
  PagePlanFree();
  // Both the plan and the rule lines are kept outside the test, so both are freed. If the line
  // stayed, it would cross the pages of later tests.
  RuleLinesFree();
}

// The white between its words is as wide as that between columns.
TEST(PagePlan, ANameOfSeveralWordsPartsNoDateLine) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more. In the "
      "evenings he sat on the landing and told them how high the water had stood when he was a "
      "boy.";
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 620, .height = 160, .margin = 10, .dpi = 300},
      {{.runs = {{"M O R N I N G", {.points = 40}}}, .left = 60},
       {.runs = {{"H E R O N", {.points = 40}}}, .left = 328},
       {.runs = {{"Monday, 14 June 1931", {.points = 8}}}, .top = 54},
       {.runs = {{"No. 88", {.points = 8}}}, .left = 220, .top = 54},
       {.runs = {{"Fifth year", {.points = 8}}}, .left = 355, .top = 54},
       {.runs = {{"Price 2d", {.points = 8}}}, .left = 565, .top = 54},
       {.runs = {{kProse, {.points = 8}}}, .top = 80, .width = 190},
       {.runs = {{kProse, {.points = 8}}}, .left = 205, .top = 80, .width = 190},
       {.runs = {{kProse, {.points = 8}}}, .left = 410, .top = 80, .width = 190}});
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  // One part for the name with its date line, and one for each of the three columns. More would
  // mean that the date line, whose four pieces stand far apart, had been cut.
  EXPECT_EQ(PlanPage().parts.size(), 4u);
  PagePlanFree();
}

// The page number stands further to the right than any entry.
TEST(PagePlan, ARunningHeadIsReadBeforeAnIndex) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 130, .margin = 10, .dpi = 300},
      {{.runs = {{"Index"}}},
       {.runs = {{"311"}}, .left = 360},
       {.runs = {{"Abbey, 12\nBakers, 31\nBarracks, 155\nBells, 71\nBridges, 9\nCanal, 161"}},
        .top = 22},
       {.runs = {{"Inns, 60\nJewellers, 96\nLibrary, 212\nMills, 10\nMuseum, 245\nRiots, 135"}},
        .left = 190,
        .top = 22}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : blocks) page.AddZone(block);
  const EngineVector<PlanPart>& parts = PlanPage().parts;
  ASSERT_EQ(parts.size(), 3u);
  // The first part holds the word and the number and nothing else. The next one has to be the left
  // list as a whole, so that neither list has been mixed with the line above.
  EXPECT_EQ(parts[0].cells.size(), 2u);
  EXPECT_EQ(BoundsOf(parts[1].cells), blocks[2]);
  PagePlanFree();
}

// There is more white above its text than above the headline.
TEST(PagePlan, ANoticeInAFrameStandsBesideAHeadline) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 160, .margin = 10, .dpi = 300},
                        {{.runs = {{"Winter coats\nPure wool\nThe Parade"}}, .left = 20, .top = 50},
                         {.runs = {{"The old ferry runs again", {.points = 20}}}, .left = 130},
                         {.runs = {{kProse}}, .left = 130, .top = 30, .width = 125},
                         {.runs = {{kProse}}, .left = 270, .top = 30, .width = 125}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : blocks) page.AddZone(block);
  // In pixels. The frame is as tall as the article beside it, from the top of the headline to the
  // foot of the first column, and ends 30 pixels before the headline begins. The words of the
  // notice lie inside it with white all around.
  const Rect frame = {30, blocks[1].top, blocks[1].left - 30, blocks[2].bottom};
  // Two lines across and, below, two lines down make up the four sides. They are added before the
  // plan is made, which takes the lines from the shared lists.
  for (const int32_t y : {frame.top, frame.bottom}) {
    RuleLinesHorizontal().push_back({frame.left, y, frame.right, y, 2});
  }
  for (const int32_t x : {frame.left, frame.right}) {
    RuleLinesVertical().push_back({x, frame.top, x, frame.bottom, 2});
  }
  const EngineVector<PlanPart>& parts = PlanPage().parts;
  ASSERT_EQ(parts.size(), blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) EXPECT_EQ(BoundsOf(parts[i].cells), blocks[i]) << i;
  PagePlanFree();
  RuleLinesFree();
}

// It stands no further above the columns than their own headings do.
TEST(PagePlan, ADateLineIsReadBeforeTheColumns) {
  constexpr char kProse[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across, and nobody paid the old man any more.";
  const struct {
    const char* name;
    const char *left, *right;
    double right_start;
    bool is_date_line;
  } kCases[] = {
      {"a date line", "Monday, 14 June 1931", "Price 2d", 343, true},
      {"headings of the columns", "The ferry on its way", "What people did that day", 200, false}};
  for (const auto& [name, left, right, right_start, is_date_line] : kCases) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 120, .margin = 10, .dpi = 300},
                          {{.runs = {{left}}},
                           {.runs = {{right}}, .left = right_start},
                           {.runs = {{kProse}}, .top = 16, .width = 180},
                           {.runs = {{kProse}}, .left = 200, .top = 16, .width = 180}});
    const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : blocks) page.AddZone(block);
    // What the first part has to cover. With a date line these are the two texts at the top,
    // blocks 0 and 1; with headings it is the left one and the column below it, blocks 0 and 2,
    // and the right heading has to wait for its own column.
    Rect first = blocks[0];
    BoxUnion(first, blocks[is_date_line ? 1 : 2]);
    EXPECT_EQ(BoundsOf(PlanPage().parts.front().cells), first) << name;
    PagePlanFree();
  }
}

// Of a web page. One of its gaps stands above that between the columns, and the list at the side is
// level with lines of the text now and then.
TEST(PagePlan, AMenuIsReadBeforeTheColumns) {
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 430, .height = 150, .margin = 10, .dpi = 300},
      {{.runs = {{"Home       Guides       Downloads       News"}}},
       {.runs = {{"Getting started\nInstallation\nThemes\nBackup"}},
        .top = 20,
        .line_spacing = 1.9},
       {.runs =
            {{"Before you begin\n\nThe archive keeps every letter that a reader sends, unless\n"
              "someone asks for it to be removed.\n\nOlder papers stay in the cellar, where the "
              "air is dry, and no\ncopy is made of them."}},
        .left = 130,
        .top = 24}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  const EngineVector<PlanPart>& parts = PlanPage().parts;
  // Three blocks and three parts, in the order in which they were drawn. A gutter that ran up into
  // the gap of the menu would cut it in two and give more.
  ASSERT_EQ(parts.size(), blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) EXPECT_EQ(BoundsOf(parts[i].cells), blocks[i]) << i;
  PagePlanFree();
}

// The white between the lists of a payslip may lie below some between the fields above them.
TEST(PagePlan, ColumnsEndWhereTheirFrameDoes) {
  const auto right = testkit::Alignment::kRight;
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 420, .height = 160, .margin = 10, .dpi = 300},
      {{.runs = {{"Name\nAnn Berg"}}, .width = 90},
       {.runs = {{"Number\n0316"}}, .left = 100, .width = 90},
       {.runs = {{"Month\nMay"}}, .left = 210, .width = 90},
       {.runs = {{"Tax code\n1257"}}, .left = 310, .width = 90},
       {.runs = {{"Payments\nBasic pay\nOvertime\nNight shift\nTools"}}, .top = 44, .width = 90},
       {.runs = {{"\n2,204.00\n195.75\n64.00\n12.50"}},
        .left = 100,
        .top = 44,
        .width = 90,
        .alignment = right},
       {.runs = {{"Deductions\nIncome tax\nInsurance\nPension\nUnion"}},
        .left = 210,
        .top = 44,
        .width = 90},
       {.runs = {{"\n285.60\n114.26\n123.81\n15.20"}},
        .left = 310,
        .top = 44,
        .width = 90,
        .alignment = right}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // A quarter of the white between the fields and the lists. The lines are drawn one quarter below
  // the fields and one quarter above the lists; with 80 pixels of white they would lie 20 and 60
  // pixels below the fields.
  const int32_t end = blocks[0].bottom, next = blocks[4].top, gap = (next - end) / 4;
  for (const bool has_frames : {false, true}) {
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    if (has_frames) {
      for (const int32_t row : {end + gap, next - gap}) {
        RuleLinesHorizontal().push_back({blocks[0].left, row, blocks[7].right, row, 2});
      }
    }
    // The flag serves as the number expected: no gutter in the first turn, one in the second. The
    // amounts of a list have white before them too, but this must not count.
    EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), has_frames);
    RuleLinesFree();
    PagePlanFree();
  }
}

// The longest task ends close to a name.
TEST(PagePlan, ATableStaysWholeBetweenSentences) {
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Sans"),
                                    .points = 10};
  // Type of 10 points at a spacing of 1.4 puts rows 14 points apart. The five rows begin at 25,
  // the last of them at 81, and the closing sentence follows at 105.
  const auto block = [&](const char* text, double left, double top) {
    return testkit::TextBlock{
        .runs = {{text, style}}, .left = left, .top = top, .line_spacing = 1.4};
  };
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 160, .margin = 10, .dpi = 150},
                        {block("The following table shows what we found.", 0, 0),
                         block("Task\nAsk for offers for the fence\nBook the brass band\n"
                               "Paint the benches and the bus shelter\nNewsletter",
                               0, 25),
                         block("Who\nMs Illingworth\nMr Jolly\nMr O'Neill\nMs Hill", 156.5, 25),
                         block("Until\n30 June\n15 July\n1 August\n7 August", 218, 25),
                         block("All figures are rounded.", 0, 105)});
  EXPECT_EQ(ColumnsApart(text), 0);
}

// Some of them need two lines, and what stands beside them one or several.
TEST(PagePlan, DatesAreReadBeforeWhatBelongsToThem) {
  struct Entry {
    const char *date, *text;
    double top;
    double line_spacing = 1.2;  // of the text
  };
  // One list of entries for each page. Where a title stands above a date, the text beside it
  // begins with as many blank lines, so that its first words are level with the date and not with
  // the title.
  const std::vector<Entry> kLives[] = {
      // Little more white stands between these than between their lines. A heading has none beside
      // it.
      {{"2016 - 2019",
        "Senior ferryman\nHe trained four young men, and had both of the landings repaired.", 0},
       {"2009 - 2016",
        "Ferryman at night\nHe kept the timetable of the upper river, and mended all the ropes.",
        26.6},
       {"2005 - 2009", "Boatman, Northquay", 53.2},
       {"Learning\n\n2001 - 2005",
        "\n\nSchool of seamen\nHe learnt all the ropes and knots, and two of the languages spoken.",
        74}},
      // No more white stands above the third one than between its lines.
      {{"2009", "Senior ferryman\nHe trained four young men.", 0},
       {"2011", "Ferryman at night\nHe kept the timetable.", 30},
       {"2013", "Boatman, Northquay\nHe mended all the ropes.", 54},
       {"2016", "School of seamen\nHe learnt two languages.", 84}},
      // No white at all: their last years tell where they end.
      {{"May 1996-Aug\n1997", "Lock keeper, Ilkley. He trained four young\nmen and their dogs.", 0},
       {"Feb 1999-Apr\n2000",
        "Village constable, Bridport. He kept the\ntimetable of the upper river, and mended "
        "all\nof "
        "the ropes.",
        24},
       {"Nov 2002-Mar\n2003", "Lock keeper, Carlisle. He had both of the\nlandings repaired.", 60},
       {"Learning\nJan 2004-May\n2005", "\nSchool of seamen. He learnt two of the\nlanguages.",
        84}},
      // A panel at the side is read as a whole.
      {{"Skills\nRopes and knots\nTwo languages\nCooking\nRowing\n\nProfile\nA ferryman\nall his "
        "life",
        "The river had been low all summer, and by\nthe end of August the ferry lay on the\nmud "
        "like a thing forgotten.\nPeople walked across.\n\nThen the rain came\nand he went back "
        "to work",
        0, 1.45}}};
  for (const std::vector<Entry>& entries : kLives) {
    SCOPED_TRACE(entries[0].text);
    std::vector<testkit::TextBlock> blocks;
    // Date and text are added in turn, so blocks 0 and 1 are the first entry, 2 and 3 the second,
    // and so on. Their order in the list is the order in which they have to be read.
    for (const auto& [date, text, top, line_spacing] : entries) {
      blocks.push_back({.runs = {{date}}, .top = top});
      blocks.push_back({.runs = {{text}}, .left = 105, .top = top, .line_spacing = line_spacing});
    }
    const testkit::TextPage text =
        testkit::DrawPage({.width = 420, .height = 150, .margin = 10, .dpi = 300}, blocks);
    const std::vector<Rect> places = text.Boxes(&testkit::TrueChar::block);
    const testkit::ZonedPage page(text.image);
    for (const Rect& place : places) page.AddZone(place);
    std::vector<size_t> order, expected;  // of the blocks
    for (const PlanPart& part : PlanPage().parts) {
      for (const TextCell& cell : part.cells) {
        const auto place = std::ranges::find_if(
            places, [&cell](const Rect& block) { return RectsOverlap(block, cell.box); });
        const auto block = static_cast<size_t>(place - places.begin());
        // Cells of the same block that follow one another are noted once. A block that is left and
        // taken up again later is noted twice, so it doesn't get lost here that an entry was
        // broken in two.
        if (order.empty() || order.back() != block) order.push_back(block);
      }
    }
    // The numbers from 0 up, each once: every block has to be read, in one go and in its turn. For
    // two entries this is 0, 1, 2, 3, where reading by columns would give 0, 2, 1, 3.
    for (size_t i = 0; i < places.size(); ++i) expected.push_back(i);
    EXPECT_EQ(order, expected);
    PagePlanFree();
  }
}

// "2016 -" above "2019": each is read in the line beside it.
TEST(PagePlan, DatesOfTwoLinesStayInTheirRows) {
  const testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 150, .margin = 10, .dpi = 300},
                        {{.runs = {{"2016 -\n2019"}}},
                         {.runs = {{"Senior ferryman"}}, .left = 105},
                         {.runs = {{"2009 -\n2016"}}, .top = 30},
                         {.runs = {{"Ferryman at night\nPort Office, Hull\nRepairs of all boats"}},
                          .left = 105,
                          .top = 30},
                         {.runs = {{"2005 - 2009"}}, .top = 72},
                         {.runs = {{"Boatman\nNorthquay"}}, .left = 105, .top = 72},
                         {.runs = {{"2001 -\n2005"}}, .top = 102},
                         {.runs = {{"School of seamen"}}, .left = 105, .top = 102}});
  EXPECT_EQ(ColumnsApart(text), 0);
  const testkit::TextPage months = testkit::DrawPage(
      {.width = 420, .height = 150, .margin = 10, .dpi = 300},
      {{.runs = {{"Mar 2021 - now"}}},
       {.runs = {{"Senior ferryman, Northquay\nTwo boats and a team of five."}}, .left = 105},
       {.runs = {{"Sep 2016 - Feb\n2021"}}, .top = 40},
       {.runs = {{"Ferryman at night, Port Office\nHe mended the ropes of all the boats."}},
        .left = 105,
        .top = 40},
       {.runs = {{"Aug 2013 - Aug\n2016"}}, .top = 80},
       {.runs = {{"Boatman, School of seamen\nRopes, knots and languages."}},
        .left = 105,
        .top = 80}});
  EXPECT_EQ(ColumnsApart(months), 0);
}

// Too few rows for a gutter: each is judged by itself.
TEST(PagePlan, ALargePriceStaysWithWhatItBuys) {
  // Returns how many parts a page has if a single zone covers it. The number is copied before the
  // plan is freed.
  const auto count_parts = [](const std::vector<testkit::TextBlock>& blocks) {
    const testkit::TextPage text =
        testkit::DrawPage({.width = 400, .height = 110, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    page.AddPageZone();
    const size_t count = PlanPage().parts.size();
    PagePlanFree();
    return count;
  };
  // A price in the given size and, 1 point lower, an entry of 9 points at the given distance. The
  // size and the number of lines of the entry are what the cases change.
  const auto with_entry = [](const char* head, double points, double left, const char* entry) {
    return std::vector<testkit::TextBlock>{
        {.runs = {{head, {.points = points}}}},
        {.runs = {{entry, {.points = 9}}}, .left = left, .top = 1}};
  };
  EXPECT_EQ(count_parts(with_entry("£45", 16, 150, "Lamb stew")), 1u);
  // The entry has a second line that stands beside nothing or next to nothing, and it has to stay
  // with the first. The case after this one has the same words and differs only in the size of the
  // price, 26 points instead of 16.
  EXPECT_EQ(count_parts(with_entry("£37", 16, 150, "Roast chicken\nfor two people")), 1u);
  // One that goes on below the first line of the entry would be read after it.
  EXPECT_EQ(count_parts(with_entry("£37", 26, 150, "Roast chicken\nfor two people")), 2u);
}

// Where a single entry of a CV has a second line, nearly all lines are as far apart as entries.
TEST(PagePlan, DatesStayBesideEntriesOfASingleLine) {
  constexpr struct {
    double top;
    const char *date, *text;
  } kLines[] = {{20, "2020 to today", "A levels: English B, Geography B, French C"},
                {32, "", "Lead a team of nine, run rota, payroll and complaints."},
                {52, "2017 to 2020", "Diploma in Business, Exeter College"},
                {80, "2016 to 2017", "Shop assistant, Bluebell Stationers"},
                {100, "2016", "Senior clerk, Exe Vale Medical Centre"},
                {120, "2014", "Practice manager, Littleham Dental Surgery"},
                {140, "2013", "Practice manager, Littleham Dental Surgery"}};
  std::vector<testkit::TextBlock> blocks = {{.runs = {{"Employment"}}}};
  for (const auto& [top, date, text] : kLines) {
    // An empty date means that the line goes on with the entry above. No block is drawn for it, so
    // the place at its left stays white.
    if (*date != 0) blocks.push_back({.runs = {{date}}, .left = 4, .top = top});
    blocks.push_back({.runs = {{text}}, .left = 100, .top = top});
  }
  const testkit::TextPage text =
      testkit::DrawPage({.width = 440, .height = 180, .margin = 10, .dpi = 200}, blocks);
  EXPECT_EQ(ColumnsApart(text), 0);
}

// The short lines of a CV all begin something, so that whatever stands beside them seems to belong
// there.
TEST(PagePlan, ASideColumnIsReadByItself) {
  constexpr const char* kMain =
      "Profile\nCareful planner with a love of detail, who likes to go on learning and to leave\n"
      "things in better order than they were.\n\n"
      "Experience\nAccountant, City Council, 2016 - 2019\n"
      "Kept the books and prepared the yearly accounts of eleven schools\n"
      "Trained nine apprentices, all of whom passed their exams\n\n"
      "Clerk, Port Office, 2012 - 2016\nAnswered letters from customers in three languages\n"
      "Planned the weekly rota for eleven colleagues and two trainees\n\n\n"
      "Education\nDiploma in History, Northquay College, 2008 - 2012";
  constexpr const char* kSide =
      "Agnes\nAshdown\n\nContact\n01677 498748\nLeeds\n\n"
      "Skills\nFirst aid\nStock control\nTyping\n\nLanguages\nPolish";
  for (const bool is_at_left : {true, false}) {
    SCOPED_TRACE(is_at_left ? "at the left" : "at the right");
    // At the left the side column begins at 0 and the text at 110 points; at the right the text
    // begins at 0 and the side column at 360.
    const double side = is_at_left ? 0 : 360, main = is_at_left ? 110 : 0;
    const testkit::TextPage text = testkit::DrawPage(
        {.width = 460, .height = 260, .margin = 10, .dpi = 300},
        {{.runs = {{kSide}}, .left = side, .top = 3}, {.runs = {{kMain}}, .left = main}});
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    // Two parts, one for each block. Rows read across would join lines of both, and a cut at one
    // of the blank lines would give more parts. Which of the two is read first isn't checked here.
    EXPECT_EQ(PlanPage().parts.size(), 2u);
    PagePlanFree();
  }
}

// A blank is as wide as a letter there, and many stand below one another by chance.
TEST(PagePlan, BlanksOfAListingAreNoGutter) {
  const testkit::TextPage text = testkit::DrawText(
      ".ui-calendar .ui-calendar-title select {\n    font-size: 1em;\n    margin: 1px 0;\n}\n"
      ".ui-calendar select.ui-calendar-month,\n.ui-calendar select.ui-calendar-year {\n"
      "    width: 45%;\n}\n",
      {.font = testkit::InstalledFont("Liberation Mono"), .points = 8});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), 0);
  PagePlanFree();
}

// Their sizes end below one another, but what begins with these begins anywhere.
TEST(PagePlan, RowsOfAListingOfFilesStayWhole) {
  const testkit::TextPage text = testkit::DrawText(
      "anna@birch:~/site$ ls -l\ntotal 1148\n"
      "-rw-r--r-- 1 anna staff   18092 Feb  7 11:43 README.md\n"
      "drwxr-xr-x 5 anna staff    4096 Jan 30 09:15 assets\n"
      "-rwxr-xr-x 1 anna staff     763 Nov 21  2023 deploy.sh\n"
      "-rw-r--r-- 1 anna staff 1133568 Feb  8 16:02 photo-01.jpg\n"
      "anna@birch:~/site$ ping -c 3 192.168.17.254\n"
      "PING 192.168.17.254 (192.168.17.254) 56(84) bytes of data.\n",
      {.font = testkit::InstalledFont("DejaVu Sans Mono"), .points = 10});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  EXPECT_EQ(std::ranges::count(PlanPage().gutters, true, &PlanGutter::parts_columns), 0);
  PagePlanFree();
}

// The wide spaces of justified lines may lie below one another in a few of them.
TEST(PagePlan, RiversBetweenWordsAreNoGutters) {
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Courier Prime", "Light"),
                                    .points = 11.4};
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 400, .height = 330, .margin = 10},
      {{.runs = {{"In 1894 the works had 2164 hands, in 2002 only 1714. We have moved to 235 "
                  "Station Road, Oldbury SW3 4QT, and our hours are now 9.15 to 16.30. In 1942 "
                  "the works had 2094 hands, in 1960 only 481. See page 276 and tables 9.8 and "
                  "5.11 of the report of 10 Oct 2016. Please quote reference 85.470.95 when you "
                  "call 03746 946732 between 1334 and 1253. The price rises from 3,04 to 2,00.",
                  style}},
        .width = 380,
        .alignment = testkit::Alignment::kJustified}});
  EXPECT_EQ(ColumnsApart(text), 0);
}

// Gaps between specks lead to thousands of gutters, each within what the last one left.
TEST(PagePlan, DustHasNoColumns) {
  constexpr int kRows = 80, kRowHeight = 40;  // without rows, it would have no lines
  constexpr int kSpeck = 20;
  struct Case {
    int in_row, specks;  // pieces, and the specks of each
  };
  for (const auto& [in_row, specks] : {Case{38, 1}, {28, 5}}) {
    // The room for a piece is four times the specks it has, 80 pixels for one and 400 for five.
    // This makes pages of 38 x 80 = 3040 and 28 x 400 = 11200 pixels.
    const int width = 4 * specks * kSpeck;
    testkit::PageImage image(in_row * width, kRows * kRowHeight);
    // The seed is fixed and the generator is begun anew for each case, so every run draws the same
    // page. A failure can be repeated with the same specks.
    std::mt19937 random(1);
    // Gives a whole number from 0 to end - 1, so end has to be more than 0. It takes the remainder
    // itself, since the distributions of the standard library may differ from one library to
    // another, while this generator may not.
    const auto below = [&random](int end) {
      return static_cast<int>(random() % static_cast<unsigned>(end));
    };
    for (int piece = 0; piece < kRows * in_row; ++piece) {
      // The piece is moved to the right by less than half of its room. It takes up about a
      // quarter, so at least a quarter stays white before the next piece, and the gaps of
      // different rows lie at different places.
      const int left = piece % in_row * width + below(width / 2);
      for (int speck = 0; speck < specks; ++speck) {
        // The row is the number of the piece divided by those in a row. Specks begin up to 5
        // pixels lower and are at most 17 high, so they end 22 pixels below the top of a row of 40
        // at the latest, and rows don't touch.
        const int x = left + speck * kSpeck, top = piece / in_row * kRowHeight + below(6);
        image.Fill({x, top, x + 12 + below(6), top + 12 + below(6)});
      }
    }
    const testkit::ZonedPage page(image);
    page.AddPageZone();
    EXPECT_EQ(PlanPage().parts.size(), 1u) << specks;
    EXPECT_TRUE(PlanPage().gutters.empty()) << specks;
    PagePlanFree();
  }
}

// The gaps of all rows lead to the same gutters. Before it judges one, the host may stop the plan.
TEST(PagePlan, GuttersOfLongColumnsAreJudgedOnceAndCanBeStopped) {
  constexpr int kLines = 40, kPitch = 12;
  std::string lines;
  // Two lines take turns, so the right side of a column is uneven and the gaps of neighbouring
  // lines differ in width, though they belong to the same gutter.
  for (int i = 0; i < kLines; ++i)
    lines += i % 2 == 0 ? "The river had been\n" : "low all summer, and\n";
  std::vector<testkit::TextBlock> columns;
  for (const double left : {0, 110, 220}) columns.push_back({.runs = {{lines}}, .left = left});
  const testkit::TextPage text = testkit::DrawPage(
      {.width = 330, .height = kLines * kPitch * 1.2, .margin = 10, .dpi = 300}, columns);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  // A lambda may use a static variable without capturing it, and only one without captures can
  // turn into a plain function pointer. It is set to 0 on its own line because the value at its
  // declaration is given once, and the test may be run more than once.
  static int steps;
  steps = 0;
  SettingSet(Setting::kReportProgress, 1);
  SetInteractionHook([](TraceStepCode) { ++steps; });
  EXPECT_EQ(PlanPage().parts.size(), 3u);
  EXPECT_GT(steps, 0);
  // Fewer than 20 steps for 80 gaps: if every gap had its gutter judged anew, the count would be
  // well above this. The check before this one makes sure that the hook was called at all, without
  // which a count of 0 would pass.
  EXPECT_LT(steps, kLines / 2);
  // From here on the hook asks for a stop as soon as it is called. PlanPage has to notice the
  // request while it works and leave by throwing EngineStop instead of returning a plan.
  SetInteractionHook([](TraceStepCode) { StateSet(EngineState::kCancelRequested); });
  EXPECT_THROW(PlanPage(), EngineStop);
  // The hook goes first, so that nothing can ask for a stop again after the request has been
  // cleared. A request left standing would stop the plans of later tests, and the setting would go
  // on reporting progress.
  SetInteractionHook(nullptr);
  SettingsDefaults();
  StateClear(EngineState::kCancelRequested);
  PagePlanFree();
}

}  // namespace
}  // namespace dorvane
