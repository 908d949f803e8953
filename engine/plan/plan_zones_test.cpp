/*
 * Draws pages of known text, lays zones on them and checks what ZonesFollowPlan() or PlanPage()
 * makes of them. A test draws a TextPage, hands its image to a ZonedPage, adds zones (one over the
 * whole page, or one for a block, a line or a frame), runs the step and mostly counts the zones of
 * text left. Rule lines and text boxes are set through free functions, not through the page, so
 * tests that fill them empty them again at their end. DrawRows(), AddRulesBetween() and
 * ZonesOfRuledRows() serve tests whose text is given as rows of cells.
 */
#include "engine/plan/plan_zones.h"

#include <gtest/gtest.h>

#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/document/zone_layout.h"
#include "engine/lines/zone_lines.h"
#include "engine/plan/page_plan.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::Alignment;
using testkit::TextPage;

// Has no line breaks of its own: its lines come from the width of the column it is drawn in, so a
// change of width or type size changes how many there are.
constexpr char kProse[] =
    "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
    "thing forgotten. People walked across with their shoes in their hands. Nobody paid.";
// Four short lines, so that each has a neighbour when four prices such as 2.50, 13.95, 1.75 and
// 24.00 are drawn beside them.
constexpr char kGoods[] = "Coffee\nBrown bread\nTea\nSoup of the day";

// Two texts side by side.
TextPage Draw(const char* left, const char* right, double line_spacing = 1.2,
              Alignment right_alignment = Alignment::kLeft) {
  // The columns begin at 0 and 220 points and are 200 wide, which leaves a gutter of 20 points
  // between full lines. The left text is justified in all cases; only the right one can be aligned
  // otherwise. Both share one line spacing, so their lines are level from top to bottom.
  return testkit::DrawPage({.width = 440, .height = 220, .margin = 10, .dpi = 300},
                           {{.runs = {{left}},
                             .width = 200,
                             .line_spacing = line_spacing,
                             .alignment = Alignment::kJustified},
                            {.runs = {{right}},
                             .left = 220,
                             .width = 200,
                             .line_spacing = line_spacing,
                             .alignment = right_alignment}});
}

// Holds no data. What it prepares lives outside the object, in a status word and in the zone
// hooks, so whatever SetUp() changes there has to be put back by TearDown(), or it would reach
// tests that run later in the same program.
class PlanZones : public testing::Test {
 protected:
  // Runs before each test body, so zones can be added there without further preparation.
  void SetUp() override {
    ZoneLayoutInit();
    // Zones take the form of boxes here, which is what lets a test compare a whole zone with one
    // rectangle through ZoneGetBox().
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    // Cutting and joining zones changes their outlines. The hook drops the parameters for building
    // lines at such a change, so that those worked out for the former outlines are not used for
    // the new ones.
    SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  }
  // Undoes the two settings of SetUp(). It doesn't touch rule lines or text boxes: a test that
  // sets these has to clear them itself.
  void TearDown() override {
    SetZoneHooks({});
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }
};

// The two texts of a case get a zone each, and the pass has to decide from the text alone whether
// they belong together: no case has rules or frames. Many pairs differ in a single respect, such
// as short entries that answer each other in their rows against entries that merely stand level.
TEST_F(PlanZones, RowsOfATableBecomeOneZoneAndColumnsStayApart) {
  // Takes the place of the default spacing of 1.2, so the rows stand well apart and each line
  // looks more like a row of its own.
  constexpr double kLoose = 2;
  const struct {
    const char* name;
    TextPage text;
    // True stands for one zone in the end, also where a case has three columns. False stands for
    // two, which works because the cases that are no tables are all made by Draw() and so have
    // exactly two texts.
    bool is_table;
  } kCases[] = {
      {"prices", Draw(kGoods, "2.50\n13.95\n1.75\n24.00", 1.2, Alignment::kRight), true},
      {"labels", Draw("Name:\nStreet:\nTown:\nNotes:", "Ann Berg\nMill Lane\nYork\nnone"), true},
      {"labels, the last beside two lines",
       Draw("Guest\nPayment\nHotel",
            "Ann Berg\nBy card when the guests leave\nThe Old Ferry House\n12 Mill Lane, York"),
       true},
      {"rows of words set loosely",
       Draw("Ann Berg\nTom Hollis\nJoan Reed\nIvan Marsh", "Kitchen\nPress office\nSales\nLegal",
            kLoose),
       true},
      {"kinds at the right edge",
       Draw("to cast off (line)\nto row (oar, side)\nto moor (boat)",
            "[Verb in Boats]\n[Verb in Boats]\n[Verb in Boats]", 1.2, Alignment::kRight),
       true},
      {"rows of words",
       Draw("the house\nto arrive\nthe neighbour\nyesterday\ncheap\nto forget\nthe bridge",
            "la casa\narrivare\nil vicino\nieri\na buon mercato\ndimenticare\nil ponte"),
       true},
      {"addresses",
       Draw("Ann Berg\nHarbour Office\n12 Mill Lane\nYork\nEngland",
            "Tom Hollis\nThe Old Ferry\n3 Quay Street\nWhitby\nEngland"),
       false},
      {"a list that goes on in its order",
       Draw("Adams, Ann\nAllen, Tom\nBaker, Joan\nBell, Ivan\nBerg, Peter\nCole, Ruth\nCole, Tom",
            "Cox, Henry\nDale, Nora\nDean, Alice\nFrost, Simon\nHale, Victor\nHart, Clara\nHart, "
            "Simon"),
       false},
      {"an index",
       Draw("Wells, 12\nYork, grammar school in, 3, 88-91\nAnglers, 140\nDeal, 7\nCork, 33\nLille, "
            "9, 17\nTrams, 81",
            "Kent, 5\nOban, 77\nRipon, letters from the bishop of, 16\nEly, 29\nHull, 46\nQuays, "
            "114\nBoats, 3, 8"),
       false},
      {"a list with lines that go on",
       Draw("Adams, Ann\n   mayor\nAllen, Tom\nAldous, Ida\n   clerk\nAbbot, Ruth\n   cook",
            "Adair, Henry\n   baker\nBerg, Peter\nBell, Ivan\n   miller\nBaker, Joan\n   "
            "carter"),
       false},
      {"entries and their parts",
       Draw("Ropes\n   long\n   short\nSails\n   main\nBoathook\n   broken",
            "Tools\n   saw\nNails\n   iron\n   brass\nWhite paint\n   half full"),
       false},
      {"terms and what they mean",
       Draw("Anchor\nBow\nCleat\n\nDeck\nGalley",
            "a heavy iron that keeps a ship where it is\nthe front of a ship\n"
            "a fitting on deck or quay to which the ropes are made fast\n"
            "the floor of a ship, of wood or iron\nthe kitchen on board"),
       true},
      {"names and remarks",
       testkit::DrawPage({.width = 480, .height = 220, .margin = 10, .dpi = 300},
                         {{.runs = {{"Anchor\nStern line\nOars\nHook\nLamp\nBucket"}}},
                          {.runs = {{"sold to the harbour master on the last day of August\n"
                                     "mended twice, but it lets in water whenever it rains\n"
                                     "one of the three is broken\n"
                                     "lent to the ferryman at Northquay\n"
                                     "needs a new wick and some good lamp oil\n"
                                     "kept under the bench of the larger boat"}},
                           .left = 100}}),
       true},
      {"years beside their entries",
       testkit::DrawPage(
           {.width = 480, .height = 220, .margin = 10, .dpi = 300},
           {{.runs = {{"1991\n1992\n1994\n1997\n\n\nDegrees\n1988"}}},
            {.runs = {{"Ferryman, Northquay\n"
                       "Keeper of the keys, York\n"
                       "Night porter, Whitby\n"
                       "Head of the landing, Hull\n"
                       "He trained four young men, and had both of the landings repaired\n"
                       "before the summer. People walked across with their shoes in hand.\n\n"
                       "School of seamen, Hull\n"
                       "He learnt all the ropes and knots, and two of the languages spoken"}},
             .left = 100}}),
       true},
      {"months beside single lines",
       Draw(
           "Nov 1992 to Nov 1993\nMay 1994 to Apr 1995\nApr 1997 to Oct 1998\nJul 1998 to Dec 1999",
           "Night porter, Skipton Council\nFerryman, Rye Hospital\nEditor, Falmouth "
           "Museum\nEditor, Wrexham College"),
       true},
      {"clauses with high brackets",
       testkit::DrawPage(
           {.width = 480, .height = 220, .margin = 10, .dpi = 300},
           {{.runs = {{"(a)\n\n(b)\n\n\n(c)\n\n(d)", {.points = 11.5}}},
             .line_spacing = 1.2 / 1.15},
            {.runs = {{"The tenant keeps the hedge in order and cuts it at least twice\n"
                       "in each year.\n"
                       "The landlord keeps the roof in repair and may come in for this\n"
                       "purpose at any reasonable hour, but not before he has given\n"
                       "notice of two days.\n"
                       "Of all animals one dog may be kept, and no more than six hens\n"
                       "in the yard.\n"
                       "Any notice must be in writing and counts from the second day\n"
                       "after it was posted."}},
             .left = 40}}),
       true},
      {"rows of numbers",
       Draw("Alabama\nFlorida\nKentucky\nOhio",
            "319  361  375  445  459  472  405\n515  425  404  488  563  518  485\n"
            "277  299  342  389  477  514  441\n271  295  348  373  371  412  341"),
       true},
      {"a column with few entries above the names of sums",
       testkit::DrawPage(
           {.width = 480, .height = 220, .margin = 10, .dpi = 300},
           {{.runs = {{"Card payment\nCheque\nRent of the landing\nInterest\nFee\n"
                       "Salary\nRefund\nRopes"}}},
            {.runs = {{"\n626.78\n\n399.87\n\n\n\n\nSubtotal\nBalance"}}, .left = 220},
            {.runs = {{"3010.67\n2276.00\n5980.91\n81.60\n1480.19\n2119.75\n"
                       "4785.86\n4646.89\n5180.00\n6963.97"}},
             .left = 330}}),
       true},
      {"other kinds at the right edge",
       Draw("to cast off (line)\nto row (oar, side)\nto moor (boat)",
            "[Phrase in Boats]\n[Verb in Boats]\n[Verb in Boats]", 1.2, Alignment::kRight),
       true},
      {"a list that goes on", Draw(kGoods, "rope\nan old ferry\noar\nboathook\nan anchor\nbucket"),
       false},
      {"two lists, the first one longer",
       Draw(
           "You need\ntwo eggs\nhalf a pound of flour\na pinch of salt\nmilk\nbutter\nlemon\nsugar",
           "On the table\na large bowl\na whisk\na wooden spoon\nan iron pan\ntwo "
           "plates\nkitchen scales"),
       false},
      {"two lists, the second one longer",
       Draw("Opening hours\nMonday to Friday\nGroups by appointment\nDogs are welcome",
            "Please bring\na bowl\na whisk\nmilk\nsalt"),
       false},
      {"prose", Draw(kProse, kProse), false},
      {"a list beside prose", Draw(kProse, kGoods), false},
  };
  // The cases are independent. Page and zones are made anew in each turn, and the page is
  // destroyed at the end of it, before the next one is built.
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const testkit::ZonedPage page(c.text.image);
    // The boxes are those of the characters as drawn, grouped by their block, so the zones fit the
    // text exactly and no detection of zones has a part in the result.
    for (const Rect& block : c.text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    ZonesFollowPlan();
    // Only the number is checked, not the boxes: 1 means that all columns were joined, 2 that both
    // texts were left apart.
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), c.is_table ? 1 : 2);
  }
}

// Evenly spaced as the columns of a list are.
TEST_F(PlanZones, ShortWordsInWholeRowsAreATable) {
  // Both cases have the same words and differ only in the distance of the columns, so a different
  // result for one of them points to the distances.
  const struct {
    const char* name;
    const char* last_column;
    // Serves both as the step and as the width of a column: 145 puts the columns at 0, 145 and 290
    // points, 90 puts them at 0, 90 and 180.
    double width;  // from one column to the next
    int zones;
  } kCases[] = {
      {"cells far apart", "Town\nNorthquay\nMillbrook\nHarrow End\nEastgate", 145, 1},
      {"cells close together", "Town\nNorthquay\nMillbrook\nHarrow End\nEastgate", 90, 1},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    // Each column has a head and four entries, five lines in all, so no row has an empty cell.
    // That is what sets these columns apart from those of a list, which would end at different
    // heights or hold lines that don't answer each other.
    const TextPage text = testkit::DrawPage(
        {.width = 440, .height = 120, .margin = 10, .dpi = 300},
        {{.runs = {{"Name\nAnna Lind\nPeter Marsh\nRuth Okoro\nTom Field"}}, .width = c.width},
         {.runs = {{"Office\nTreasurer\nKeeper of keys\nSecretary\nNight porter"}},
          .left = c.width,
          .width = c.width},
         {.runs = {{c.last_column}}, .left = 2 * c.width, .width = c.width}});
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    ZonesFollowPlan();
    // Three zones went in, one for each column; a single one has to come out.
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), c.zones);
  }
}

// Neighbouring columns have entries in other rows. The first column has all rows.
TEST_F(PlanZones, ATableMayHaveEmptyCells) {
  // In the first case 46.90, 31.20 and 7.00 stand in rows 1, 3 and 5, while 18.00, 6.50 and 10.75
  // stand in rows 2, 4 and 6. The second and third columns thus never share a row, and what links
  // them is the first column alone. The empty lines in the strings keep the rows level, so none of
  // them may be dropped.
  constexpr const char* kCases[][3] = {
      {"2 May\n3 May\n5 May\n8 May\n9 May\n12 May", "46.90\n\n31.20\n\n7.00\n",
       "\n18.00\n\n6.50\n\n10.75"},
      {"The Heron\nNightingale\nOld Faithful\nSeagull\nAnna\nThe Lark",
       "Quarry\n\nNorth Pier\n\nUpper Town\n", "\nsold\n\nleaks\n\nnew mast"}};
  for (const auto& [days, first, second] : kCases) {
    const TextPage text = testkit::DrawPage({.width = 440, .height = 140, .margin = 10, .dpi = 300},
                                            {{.runs = {{days}}, .width = 90},
                                             {.runs = {{first}}, .left = 150, .width = 60},
                                             {.runs = {{second}}, .left = 300, .width = 60}});
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    ZonesFollowPlan();
    // There is no SCOPED_TRACE here, so the text of the second column is printed to tell which
    // case has failed.
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1) << first;
  }
}

// It's read apart, but the figures below it stay in their rows.
TEST_F(PlanZones, TheLastHeadOfATableMayBeWhiteOnBlack) {
  // Not const, because the ground of the head is turned dark below. Head and figures are separate
  // blocks at the same left edge; the figures begin with an empty line, which puts 10.50 beside
  // the boathook in the second row and not beside the head of the first.
  TextPage text =
      testkit::DrawPage({.width = 440, .height = 140, .margin = 10, .dpi = 300},
                        {{.runs = {{"Item\nBoathook\nRope\nOld lamp\nFishing net"}}, .width = 120},
                         {.runs = {{"Cost"}}, .left = 300, .width = 60},
                         {.runs = {{"\n10.50\n3.95\n1.75\n24.00"}}, .left = 300, .width = 60}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // Grown by a few pixels on its sides, so that a border of dark ground surrounds the letters, as
  // in a printed bar.
  const Rect head = RectGrown(blocks[1], 8, 4);
  // The edges belong to the rectangle, hence <= in both loops. Each pixel is flipped exactly once;
  // flipping one twice would bring back its first colour.
  for (int32_t y = head.top; y <= head.bottom; ++y) {
    for (int32_t x = head.left; x <= head.right; ++x) text.image.Set(x, y, !text.image.Get(x, y));
  }
  // Comes after the flipping, since the page is built from the image as it is at this point.
  const testkit::ZonedPage page(text.image);
  page.AddZone(blocks[0]);
  // The number of the zone is kept, because the test asks for this very zone again after the pass.
  const int inverted = page.AddZone(head);
  // The zone is marked by hand, so the test doesn't depend on whether the dark ground would be
  // recognised.
  ZoneSetInt(inverted, ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  page.AddZone(blocks[2]);
  ZonesFollowPlan();
  // One is the head, the other the two remaining blocks joined to a table. Three would mean that
  // the figures had lost their rows, one that the head had been drawn into the table.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
  // The count alone would not show a head that was cut or had grown, so its box is compared too.
  // The number from before the pass still has to lead to it.
  EXPECT_EQ(ZoneGetBox(inverted), head);
}

// At its right side they stand half a line lower than at its left.
TEST_F(PlanZones, TheRowsOfATableMayFall) {
  // The fall grows with the distance: a skew of 0.9 degrees over the 400 points between the left
  // edges gives about 400 * 0.0157 = 6.3 points, roughly half of a line. A price is then about as
  // near to the next row of names as to its own, so comparing heights alone can't tell the rows.
  const TextPage text =
      Worn(testkit::DrawPage(
               {.width = 500, .height = 140, .margin = 20, .dpi = 300},
               {{.runs = {{"Cut and dry\nRestyle\nHighlights, full head\nUpstyle, wedding"}},
                 .width = 160},
                {.runs = {{"38.00\n46.00\n95.00\n150.00"}}, .left = 400, .width = 50}}),
           {.skew = 0.9}, 1);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

// Such rules are taken for frames: around the rows between two of them, or around nothing.
TEST_F(PlanZones, RulesAboveSumsDoNotPartATable) {
  // Four blocks of figures make two columns, at 180 and 320 points. The lower two start with two
  // empty lines, so that 318 and 402 stand in the third row, below the figures of the upper two
  // and beside the third name.
  const TextPage text =
      testkit::DrawPage({.width = 440, .height = 140, .margin = 10, .dpi = 300},
                        {{.runs = {{"Revenue\nCost of sales\nOther income\nProfit"}}, .width = 120},
                         {.runs = {{"84,512\n51,207"}}, .left = 180, .width = 60},
                         {.runs = {{"79,036\n48,990"}}, .left = 320, .width = 60},
                         {.runs = {{"\n\n318\n33,623"}}, .left = 180, .width = 60},
                         {.runs = {{"\n\n402\n30,448"}}, .left = 320, .width = 60}});
  const testkit::ZonedPage page(text.image);
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // Names and upper figures get ordinary zones. The last two blocks are left out, as the frame
  // made below takes them in.
  for (const Rect& block : std::span(blocks).first(3)) page.AddZone(block);
  // The frame around the sums reaches from the left edge of the one block to the right edge of the
  // other, across the gap between the columns.
  Rect sums = blocks[3];
  BoxUnion(sums, blocks[4]);
  // As wide as the sums and three pixels high, since top and bottom both count: it covers the
  // place of a rule just below the upper figures and holds no text.
  const Rect rule = {sums.left, blocks[1].bottom + 3, sums.right, blocks[1].bottom + 5};
  // These are the two kinds of false frame named above: the first has rows in it, the second
  // nothing.
  for (const Rect& frame : {sums, rule}) {
    ZoneSetInt(page.AddZone(frame), ZoneProperty::kType, ZoneType::kFramed);
  }
  ZonesFollowPlan();
  // Five zones went in, three plain and two framed. The framed ones must neither stay as zones of
  // text nor keep the sums away from their columns.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

// Those between the first and the last rule look like a frame.
TEST_F(PlanZones, HeadAndSumOfATableAreNotPartedFromItsRows) {
  // Two columns of six rows: the head, four entries and the balance. The page is split below into
  // zones that lie across both columns, so this time it is rows that have to be joined and not
  // columns.
  const TextPage text = testkit::DrawPage(
      {.width = 440, .height = 140, .margin = 10, .dpi = 300},
      {{.runs = {{"Entry\nWater\nRent\nRope\nLamp oil\nBalance"}}},
       {.runs = {{"Amount\n72.92\n273.57\n114.14\n969.32\n171.46"}}, .left = 240}});
  // Has to come before CurrentPage() is asked for its box.
  const testkit::ZonedPage page(text.image);
  const std::vector<Rect> lines = text.Boxes(&testkit::TrueChar::line);
  const Rect all = CurrentPage().Box();
  // The cuts lie 4 pixels below the first line and 4 below the fifth. Lines are counted from the
  // top of the left column, so lines[0] is the head and lines[4] the lamp oil, the last entry
  // above the balance.
  const int32_t first = lines[0].bottom + 4, last = lines[4].bottom + 4;
  // The three zones cover the page without gap or overlap. As edges belong to a box, the head ends
  // at first - 1, the frame goes from first to last, and the balance begins at last + 1.
  page.AddZone({all.left, all.top, all.right, first - 1});
  const int frame = page.AddZone({all.left, first, all.right, last});
  ZoneSetInt(frame, ZoneProperty::kType, ZoneType::kFramed);
  page.AddZone({all.left, last + 1, all.right, all.bottom});
  ZonesFollowPlan();
  // The frame in the middle has to give way and join with the zones above and below it.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

// Its last row is that of a table which goes on below.
TEST_F(PlanZones, AFrameThatHoldsOtherTextStaysOne) {
  // Prose above two rows of a table. The rows begin at 40 and 55 points, one line after the other,
  // so the second follows the first as closely as rows of one table do.
  const TextPage text =
      testkit::DrawPage({.width = 440, .height = 140, .margin = 10, .dpi = 300},
                        {{.runs = {{kProse}}, .alignment = Alignment::kJustified},
                         {.runs = {{"2013"}}, .top = 40},
                         {.runs = {{"Keeper of the keys"}}, .left = 100, .top = 40},
                         {.runs = {{"2011"}}, .top = 55},
                         {.runs = {{"Night porter"}}, .left = 100, .top = 55}});
  const testkit::ZonedPage page(text.image);
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // The union of the prose with the third block also takes in 2013, which stands between their
  // outer edges. The frame thus holds the prose and the whole first row.
  Rect frame = blocks[0];
  BoxUnion(frame, blocks[2]);
  ZoneSetInt(page.AddZone(frame), ZoneProperty::kType, ZoneType::kFramed);
  // The cells of 2011 stay outside the frame and get a zone each, which makes three zones before
  // the pass.
  for (const Rect& cell : std::span(blocks).last(2)) page.AddZone(cell);
  ZonesFollowPlan();
  // The frame stays whole, though its last row would fit the table below, and the two cells under
  // it become one zone. A third zone would mean that the frame was cut or the cells were not
  // joined.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
}

// The columns of the last part may have become one.
TEST_F(PlanZones, ATableThatGoesOnBesideItselfIsSeveral) {
  // Names and prices take turns. In the fifth column name and price share one line, as if two
  // columns had run together, so it has no partner beside it and counts as a part by itself.
  constexpr std::pair<const char*, double> kColumns[] = {
      {kGoods, 0},
      {"2.50\n13.95\n1.75\n24.00", 90},
      {"Boathook\nRope\nOld lamp\nFishing net", 200},
      {"10.50\n3.95\n1.75\n24.00", 290},
      {"Kettle 14.50\nTeapot 7.25\nSpade 12.00\nBroom 3.10", 400}};
  // The first four columns make two complete parts; the fifth adds the one that has become a
  // single column.
  for (const size_t columns : {4u, 5u}) {
    std::vector<testkit::TextBlock> blocks;
    for (const auto& [text, left] : std::span(kColumns).first(columns)) {
      // The width of 85 stays below the 90 points from names to prices, so neighbouring blocks
      // can't overlap.
      blocks.push_back({.runs = {{text}}, .left = left, .width = 85});
    }
    const TextPage text =
        testkit::DrawPage({.width = 540, .height = 120, .margin = 10, .dpi = 300}, blocks);
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
    ZonesFollowPlan();
    // Four columns give two zones: 0 with 90, and 200 with 290. With the fifth there are three.
    // One zone would mean that a row was read on into the next part.
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), columns == 4 ? 2 : 3);
  }
}

// All columns hold numbers, as those of cheques do: distances tell where the table begins again.
TEST_F(PlanZones, ATableOfNumbersBesideItselfIsCutBetweenItsParts) {
  // Within a part the columns begin 45 points apart: 0, 45, 90 and 180, 225, 270. From the third
  // to the fourth it is 90, twice as far. Since both parts hold the same kinds of numbers in the
  // same order, this step is the sign to go by.
  const std::vector<std::pair<const char*, double>> columns = {
      {"2205\n2212*\n2213\n2214\n2216*", 0},
      {"06/25\n06/27\n02/18\n04/02\n06/14", 45},
      {"715.58\n855.62\n215.45\n757.34\n461.37", 90},
      {"2227*\n2231*\n2232\n2234*\n2235", 180},
      {"04/08\n06/08\n03/28\n05/26\n05/04", 225},
      {"207.56\n748.82\n499.98\n693.71\n330.52", 270}};
  std::vector<testkit::TextBlock> blocks;
  for (const auto& [text, left] : columns) blocks.push_back({.runs = {{text}}, .left = left});
  const TextPage text =
      testkit::DrawPage({.width = 400, .height = 120, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  for (const Rect& block : text.Boxes(&testkit::TrueChar::block)) page.AddZone(block);
  // The plan is read directly here, because it also shows how many cells a part has, which a count
  // of zones would not.
  const PagePlan& plan = PlanPage();
  // An assertion that ends the test, since cells can't be judged while the parts themselves are
  // wrong.
  ASSERT_EQ(plan.parts.size(), 2u);
  // Five rows of three columns give 15 cells for each part. Another number would show a cut in the
  // wrong place or cells that were run together.
  for (const PlanPart& part : plan.parts) EXPECT_EQ(part.cells.size(), 15u);
}

// The reverse of the cases above: one zone covers both columns of prose from the start, so the two
// can only come about by cutting.
TEST_F(PlanZones, AZoneOverTwoColumnsIsCut) {
  const TextPage text = Draw(kProse, kProse);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
}

// Neither line heights nor gaps of one agree with the other's.
TEST_F(PlanZones, PanelsArePartedAndTheirRowsAreNot) {
  // Old-style figures differ in height and some reach below the line, as letters do, so a row of
  // them has less even edges than one of ordinary figures. Only the case with the accounts of two
  // years uses this style.
  const testkit::TextStyle old_style = {.font = testkit::InstalledFont("CMU Serif"),
                                        .old_style = true};
  // The cases mix both mistakes that are possible: panels that must be parted though their lines
  // nearly agree, and single tables or texts that must stay whole in spite of wide gaps or uneven
  // rows.
  const struct {
    const char* name;
    std::vector<testkit::TextBlock> blocks;
    // What counts is independent panels, not columns: a list of calls with eight columns gives 2,
    // as it is one list of four columns set twice. The title above two lists is a zone of its own,
    // hence 3 there.
    int zones;
  } kCases[] = {
      {"a menu beside a message",
       {{.runs = {{"Inbox\nStarred\nSent\nDrafts\nSpam\nBin"}}, .top = 2, .line_spacing = 1.6},
        {.runs = {{"14\n\n\n2"}}, .left = 80, .top = 2, .line_spacing = 1.6},
        {.runs = {{"Re: Our boat\nHi Martin,\nThe ferry leaves on Monday.\nDon't wait for me.\n"
                   "It has been a long summer.\nThe key is under the mat.\nKind regards,\n"
                   "Claudia"}},
         .left = 110}},
       2},
      {"two receipts",
       {{.runs = {{"Harbour Stores\nCoffee\nBrown bread\nTea\nSoup of the day\nThank you"}}},
        {.runs = {{"\n2.50\n13.95\n1.75\n24.00"}}, .left = 100},
        {.runs = {{"Harbour Stores\nCoffee\nBrown bread\nTea\nSoup of the day\nThank you"}},
         .left = 200,
         .top = 6},
        {.runs = {{"\n2.50\n13.95\n1.75\n24.00"}}, .left = 300, .top = 6}},
       2},
      {"calls whose list goes on beside itself, with figures at both ends",
       {{.runs = {{"24/11\n19/11\n25/11\n20/11\n16/11\n22/11"}}},
        {.runs = {{"22:41:54\n01:41:45\n03:06:04\n00:00:34\n16:15:35\n20:26:05"}}, .left = 36},
        {.runs = {{"07187 678290\n07231 756904\n07637 711205\n07571 392137\n01129 531814\n"
                   "07333 799772"}},
         .left = 86},
        {.runs = {{"0.503\n1.750\n0.894\n3.535\n0.487\n0.907"}}, .left = 160},
        {.runs = {{"02/11\n24/11\n25/11\n02/11\n23/11\n07/11"}}, .left = 220},
        {.runs = {{"22:21:45\n16:04:13\n09:06:39\n19:09:59\n01:11:25\n05:41:59"}}, .left = 256},
        {.runs = {{"07471 815723\n07305 426857\n07724 296412\n07155 323293\n07829 429462\n"
                   "07132 426974"}},
         .left = 306},
        {.runs = {{"3.188\n0.886\n3.642\n1.662\n0.663\n3.940"}}, .left = 380}},
       2},
      {"two receipts in capitals",
       {{.runs = {{"COFFEE\nBROWN BREAD\nTEA\nSOUP\nTOTAL"}}},
        {.runs = {{"2.50\n13.95\n1.75\n4.00\n22.20"}},
         .left = 100,
         .width = 30,
         .alignment = Alignment::kRight},
        {.runs = {{"ROPE\nBRUSH\nLAMP OIL\nNAILS\nTOTAL"}}, .left = 200},
        {.runs = {{"8.75\n14.45\n7.30\n13.15\n43.65"}},
         .left = 300,
         .width = 30,
         .alignment = Alignment::kRight}},
       2},
      {"items in two columns",
       {{.runs = {{"• Two boats a day\n• Tickets on board\n• Dogs are welcome"}},
         .line_spacing = 2},
        {.runs = {{"– No boat at night\n– Bring your lunch\n– Seats are dry"}},
         .left = 200,
         .line_spacing = 2}},
       2},
      {"an address beside the data of a bill",
       {{.runs = {{"Ann Berg\n12 Mill Lane\nYork"}}},
        {.runs = {{"Customer\nBill date\nDue date"}}, .left = 250},
        {.runs = {{"1487169\n28/03/2023\n10/07/2023"}}, .left = 320}},
       2},
      {"the accounts of two years in old-style figures, far from their labels",
       {{.runs = {{"\nGifts\nSales\nPrinting\nIn hand", old_style}}},
        {.runs = {{"1886\n£147\n£31\n£104\n£63", old_style}},
         .left = 250,
         .width = 40,
         .alignment = Alignment::kRight},
        {.runs = {{"1887\n£159\n£28\n£98\n£131", old_style}},
         .left = 320,
         .width = 40,
         .alignment = Alignment::kRight}},
       1},
      {"two lists of commands below a title",
       {{.runs = {{"All the commands of a small editor for texts of any length"}}},
        {.runs = {{"Moving in the text\nnext line\nlast line\nnext word\nnext page\nnext file"}},
         .top = 24},
        {.runs = {{"\narrow down\nkey of end\narrow right\npage down\ncontrol tab"}},
         .left = 80,
         .top = 24},
        {.runs = {{"Changing the text\ncut a line\ncut a word\npaste it\nundo that\nredo that"}},
         .left = 220,
         .top = 30},
        {.runs = {{"\ncontrol K\ncontrol W\ncontrol Y\ncontrol Z\ncontrol R"}},
         .left = 300,
         .top = 30}},
       3},
      {"comments that end in a column of marks",
       {{.runs = {{"int main(void)  /* starts here\n{\n  int count = 0;  /* of all lines\n"
                   "  while (next()) ++count;\n  return count;  /* for the shell\n}"}}},
        {.runs = {{"*/\n\n*/\n\n*/"}}, .left = 300}},
       1},
      {"a table with entries of two lines",
       {{.runs = {{"Desk\nwalnut, black frame\n\nCable tray\nsteel\n\nLamp\nfor the desk\n\n"
                   "Chair\nwith arms"}}},
        {.runs = {{"4\n\n\n4\n\n\n1\n\n\n2"}}, .left = 200, .top = 6},
        {.runs = {{"649.00\n\n\n24.50\n\n\n18.00\n\n\n75.20"}}, .left = 300, .top = 6}},
       1},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const TextPage text =
        testkit::DrawPage({.width = 440, .height = 180, .margin = 10, .dpi = 300}, c.blocks);
    const testkit::ZonedPage page(text.image);
    // One zone over the page in every case, so any number above 1 comes from cuts made by the
    // pass. Zones for the single blocks would give the answer away.
    page.AddPageZone();
    ZonesFollowPlan();
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), c.zones);
  }
}

// Justified lines of few words have gaps as wide as those of a table.
TEST_F(PlanZones, NarrowColumnsArePartedToo) {
  // Begins with a space, as it is put directly behind kProse; without it two sentences would run
  // together. The length matters as well: the text has to be long enough to reach the third
  // column.
  const std::string more =
      " In the evenings old men came down to the landing and told each other how high the water "
      "had "
      "stood when they were boys, and that no summer since had been worth the name. The ferryman "
      "said nothing. He had painted the boat twice, mended the rope, and learnt the whole "
      "timetable "
      "of the railway by heart, though no train had stopped here for eleven years.";
  // One text flows through three columns. These share the 420 points between the margins, so none
  // can be wider than 140, and type of 15 points leaves few words for a line. Justified, such
  // lines get wide gaps between words, which can be mistaken for gutters.
  const TextPage text = testkit::DrawPage({.width = 440, .height = 150, .margin = 10, .dpi = 300},
                                          {{.runs = {{kProse + more, {.points = 15}}},
                                            .columns = 3,
                                            .alignment = Alignment::kJustified}});
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  ZonesFollowPlan();
  // A table would give one zone, and gutters seen between words would give more than three.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 3);
}

// A box of a form holds what it asks for and the answer.
TEST_F(PlanZones, TheBoxesOfAFormAreParted) {
  // Both texts have two lines at the same heights, just as a table of two rows would have. The
  // rule between them is what tells that these are boxes.
  const TextPage text = Draw("Name\nAnn Berg", "Town\nYork");
  // Halfway between the end of the left text and the start of the right one, measured on the text
  // as drawn, so the rule touches neither.
  const int rule = (text.Boxes(&testkit::TrueChar::block)[0].right +
                    text.Boxes(&testkit::TrueChar::block)[1].left) /
                   2;
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // Replaces the whole list by one rule, from the top of the page to its last row of pixels.
  RuleLinesVertical() = {{rule, 0, rule, text.image.height - 1, 2}};
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
  // TearDown() doesn't do this. A rule left behind would part the columns of whichever test comes
  // next.
  RuleLinesFree();
}

// What stands in the cells of each row, and where these begin, in points.
using CellRows = std::vector<std::vector<std::pair<const char*, double>>>;
// The width of the page in points, margins included. DrawRows() and AddRulesBetween() both use it,
// so that the rules keep fitting the page.
constexpr double kRowsWidth = 400;

// Each cell becomes a block of its own, row by row and in the order given. All rows get the same
// height, whatever their cells hold, so the caller has to choose one that has room for the tallest
// cell.
TextPage DrawRows(const CellRows& rows, double height) {
  std::vector<testkit::TextBlock> blocks;
  // A row without cells draws nothing but still takes its height, which leaves an empty band on
  // the page.
  for (size_t row = 0; row < rows.size(); ++row) {
    for (const auto& [cell, left] : rows[row]) {
      blocks.push_back({.runs = {{cell}}, .left = left, .top = static_cast<double>(row) * height});
    }
  }
  // The 20 points added to the rows are the margins of 10 above and below: three rows of 34 points
  // give a page 122 points high.
  return testkit::DrawPage({.width = kRowsWidth,
                            .height = 20 + static_cast<double>(rows.size()) * height,
                            .margin = 10,
                            .dpi = 300},
                           blocks);
}

// Fits only pages drawn at 300 dots per inch, as there are 72 points to the inch. Fractions are
// cut off: 8 points are 33.3 pixels and give 33.
int32_t PixelsOf(double points) {
  return static_cast<int32_t>(points * 300 / 72);
}

// Draws one rule more than there are rows, so that the first and the last row are closed off too.
// Of the rows only their number is used, not what is in them. The rules are added to those already
// in the list, and the caller has to free them.
void AddRulesBetween(const CellRows& rows, double height) {
  for (size_t row = 0; row <= rows.size(); ++row) {
    // Text begins at the margin of 10 points, so 8 puts each rule 2 points above its row. Three
    // rows of 34 points get rules at 8, 42, 76 and 110 points, which are pixels 33, 175, 316 and
    // 458.
    const int32_t y = PixelsOf(8 + static_cast<double>(row) * height);
    RuleLinesHorizontal().push_back({PixelsOf(5), y, PixelsOf(kRowsWidth - 5), y, 2});
  }
}

// How many zones of text such rows become.
int ZonesOfRuledRows(const CellRows& rows, double height) {
  // The height must be the same for the drawing and for the rules, or these would run through the
  // text. The page starts as a single zone, so the result tells how far it was cut.
  const TextPage text = DrawRows(rows, height);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  AddRulesBetween(rows, height);
  ZonesFollowPlan();
  // Freed before the count, as the function returns with it. The count needs only the zones.
  RuleLinesFree();
  return ZoneClassCount(ZoneClass::kText);
}

// Though two gutters go down through all of them, beside one rule that parts two rows.
TEST_F(PlanZones, TheRowsOfAFormHaveBoxesOfTheirOwn) {
  // Two, three and two boxes, each with a question above its answer. The boxes of the second row
  // don't all have a neighbour above and below: 150 is missing in the last row and 260 in the
  // first.
  const CellRows kRows = {{{"Name\nAnn Berg", 0}, {"Town\nYork", 150}},
                          {{"Boat\nHeron", 0}, {"Built in\n1988", 150}, {"Length\n27", 260}},
                          {{"Street\nMill Lane", 0}, {"Keeper\nnone", 260}}};
  // 2 + 3 + 2 boxes. Fewer would mean that boxes were read across as the rows of a table.
  EXPECT_EQ(ZonesOfRuledRows(kRows, 34), 7);
}

// Their figures begin elsewhere, but all end at the right.
TEST_F(PlanZones, ABillStaysWholeBetweenItsRules) {
  // The numbers beside the texts are all 0 and play no part: only the texts are drawn from here,
  // and AddRulesBetween() looks at nothing but the number of rows. That is why DrawRows() isn't
  // used, which knows left edges but no alignment.
  const CellRows kRows = {{{"The Heron\nScreen 2\nSaturday", 0}, {"\nRow F 11, 12\n19:45", 0}},
                          {{"Adult\nConcession\nBooking fee", 0}, {"9.80\n7.40\n1.30", 0}},
                          {{"Paid\nReceipt LX7-28459", 0}, {"1,018.50", 0}}};
  constexpr double kHeight = 42;
  std::vector<testkit::TextBlock> blocks;
  for (size_t row = 0; row < kRows.size(); ++row) {
    const double top = static_cast<double>(row) * kHeight;
    blocks.push_back({.runs = {{kRows[row][0].first}}, .top = top});
    // Starts at the same height as the text at the left but is set against the right edge, so 9.80
    // and 1,018.50 end together while they begin at different places.
    blocks.push_back({.runs = {{kRows[row][1].first}}, .top = top, .alignment = Alignment::kRight});
  }
  const TextPage text = testkit::DrawPage(
      {.width = kRowsWidth, .height = 20 + 3 * kHeight, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // Four rules at 8, 50, 92 and 134 points, one above each of the three rows and one below the
  // last.
  AddRulesBetween(kRows, kHeight);
  ZonesFollowPlan();
  // Rules alone don't make boxes of a form: the same kind of rules part the rows there, but here
  // all three have to stay together.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  RuleLinesFree();
}

// Unlike those of a form, most of its rows have one line, whatever cells are empty.
TEST_F(PlanZones, RowsWithANoteBelowStayInTheirRuledTable) {
  // The notes stand in the rows of 02, 03 and 06 March. Cells without a note end in an empty line
  // there, so that their text stays level with the first line. Amounts stand at 200 or at 260
  // points and never at both, so each row has one empty cell.
  const CellRows kRows = {
      {{"02 Mar\n", 0}, {"Water company\nby letter", 60}, {"72.92\n", 200}, {"836.58\n", 330}},
      {{"03 Mar\n", 0}, {"Sale of a boat\nReceipt 12", 60}, {"594.86\n", 260}, {"389.76\n", 330}},
      {{"05 Mar", 0}, {"Rent", 60}, {"273.57", 200}, {"581.77", 330}},
      {{"06 Mar\n", 0}, {"Mill Lane\nReceipt 14", 60}, {"32.06\n", 200}, {"325.38\n", 330}},
      {{"07 Mar", 0}, {"Rope", 60}, {"114.14", 200}, {"275.53", 330}},
      {{"08 Mar", 0}, {"Lamp oil", 60}, {"969.32", 200}, {"171.46", 330}}};
  // Six rows between seven rules stay one zone. At 26 points a row has room for an entry and the
  // note below it.
  EXPECT_EQ(ZonesOfRuledRows(kRows, 26), 1);
}

// The rule below its head is lost with the dark ground that this had.
TEST_F(PlanZones, ADarkHeadIsARowOfItsOwn) {
  // A head and three rows of three cells, each of one line. The rules are first drawn as for a
  // whole table, and the one below the head is then taken away.
  const CellRows kRows = {{{"Date", 0}, {"Text", 90}, {"Amount", 200}},
                          {{"02.01.2024", 0}, {"Opening balance", 90}, {"4,218.77", 200}},
                          {{"05.01.2024", 0}, {"Salary", 90}, {"2,950.00", 200}},
                          {{"08.01.2024", 0}, {"Rent", 90}, {"-1,120.00", 200}}};
  constexpr double kHeight = 14;
  const TextPage text = DrawRows(kRows, kHeight);
  const testkit::ZonedPage page(text.image);
  for (const Rect& cell : text.Boxes(&testkit::TrueChar::block)) page.AddZone(cell);
  AddRulesBetween(kRows, kHeight);
  // One rule before each column and one after the last. They begin at 22 points, below the head,
  // and end at 64 with the last row, so the head has no rules between its cells.
  for (const double left : {5, 85, 195, 395}) {
    const int32_t x = PixelsOf(left);
    RuleLinesVertical().push_back({x, PixelsOf(8 + kHeight), x, PixelsOf(8 + 4 * kHeight), 2});
  }
  // The second rule in the list is the one below the head. This relies on the list having been
  // empty and on AddRulesBetween() adding from top to bottom.
  const auto below_head = RuleLinesHorizontal().begin() + 1;
  // The dark ground becomes a text box from the top of the page down to this rule. It has to be
  // set before the rule is erased, because the iterator isn't valid afterwards.
  TextBoxesSet({{below_head->x0, 0, below_head->x1, below_head->y0}});
  RuleLinesHorizontal().erase(below_head);
  ZonesFollowPlan();
  // Twelve cells went in as twelve zones. The head has to come into the table too, although
  // nothing but the edge of the text box now separates it from the rows.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  // Text boxes outlast the test as rules do, and the fixture clears neither.
  TextBoxesSet({});
  RuleLinesFree();
}

// Cells have one, two or three lines, and in the first row they have 1, 2, 1 and 3. Second and
// third lines therefore stand beside empty space and could pass for rows of their own; the rules
// on all sides show where a row really ends.
TEST_F(PlanZones, ARowOfAGridStaysWholeHoweverManyLinesItsCellsHave) {
  constexpr double kHeight = 40;
  const CellRows kRows = {
      {{"Ann Berg", 0}, {"6 to 14\nTill 1", 100}, {"off", 200}, {"14 to 22\nStock\nroom", 300}},
      {{"Ben Ito", 0},
       {"off", 100},
       {"9 to 17\nTill 2, then\nbakery", 200},
       {"9 to 17\nTill", 300}},
      {{"Cora Hill", 0}, {"14 to 22\nNight\norder", 100}, {"6 to 14\nTill 1", 200}, {"off", 300}}};
  const TextPage text = DrawRows(kRows, kHeight);
  const testkit::ZonedPage page(text.image);
  for (const Rect& cell : text.Boxes(&testkit::TrueChar::block)) page.AddZone(cell);
  AddRulesBetween(kRows, kHeight);
  // One rule at the left of each of the four columns and one at the right edge. They reach from
  // the first horizontal rule, at 8 points, to the last, at 128, which closes every cell.
  for (const double left : {5, 105, 205, 305, 395}) {
    const int32_t x = PixelsOf(left);
    RuleLinesVertical().push_back({x, PixelsOf(8), x, PixelsOf(8 + 3 * kHeight), 2});
  }
  ZonesFollowPlan();
  // The zones of twelve cells become one. A row cut between its lines would leave more.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  RuleLinesFree();
}

// The rules between the columns of a timetable stop at the break.
TEST_F(PlanZones, ARowAcrossAGridPartsNoOtherRows) {
  constexpr double kHeight = 30;
  // The third row has a time and a single further cell, and it is the one across which the columns
  // are not ruled. The rows above and below it have four cells each.
  const CellRows kRows = {{{"8:15", 0}, {"Maths\nMr Ali", 100}, {"Art\nMs Soo", 200}, {"off", 300}},
                          {{"9:05", 0}, {"Music\nMr Ito", 100}, {"off", 200}, {"PE\nHall", 300}},
                          {{"9:50", 0}, {"Break", 200}},
                          {{"10:10", 0}, {"off", 100}, {"PE\nHall", 200}, {"Art\nMs Soo", 300}},
                          {{"11:00", 0}, {"PE\nHall", 100}, {"IT\nMr Ito", 200}, {"off", 300}}};
  const TextPage text = DrawRows(kRows, kHeight);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  AddRulesBetween(kRows, kHeight);
  for (const double left : {5, 95, 195, 295, 395}) {
    const int32_t x = PixelsOf(left);
    // Each vertical rule comes in two pieces: from 8 to 68 points beside the first two rows, and
    // from 98 to 158 beside the last two. The 30 points between them are the row of the break.
    RuleLinesVertical().push_back({x, PixelsOf(8), x, PixelsOf(8 + 2 * kHeight), 2});
    RuleLinesVertical().push_back({x, PixelsOf(8 + 3 * kHeight), x, PixelsOf(8 + 5 * kHeight), 2});
  }
  ZonesFollowPlan();
  // The grid has to stay one zone on both sides of the break, and the break has to stay with it.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  RuleLinesFree();
}

// Without rules, too, as the weeks of a calendar.
TEST_F(PlanZones, AFewCellsOfTwoLinesPartNoRow) {
  constexpr double kHeight = 60;
  // In each week two of the five days have a second line. These lines are level with each other,
  // so they could be taken for a row with three empty cells.
  const CellRows kRows = {
      {{"1", 0}, {"2", 80}, {"3\nDentist", 160}, {"4", 240}, {"5\nLunch", 320}},
      {{"8\nTown hall", 0}, {"9", 80}, {"10", 160}, {"11\nFootball", 240}, {"12", 320}},
      {{"15", 0}, {"16\nPay rent", 80}, {"17", 160}, {"18\nHalf day", 240}, {"19", 320}}};
  const TextPage text = DrawRows(kRows, kHeight);
  const testkit::ZonedPage page(text.image);
  for (const Rect& cell : text.Boxes(&testkit::TrueChar::block)) page.AddZone(cell);
  ZonesFollowPlan();
  // The weeks stand 60 points apart and become a zone each, three from fifteen cells. More would
  // mean that the notes had been parted from their days.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), std::ssize(kRows));
}

// How many lines a cell has, and which letters reach below the others, tells nothing.
TEST_F(PlanZones, RowsStayWholeHoweverFarApartTheyAre) {
  // Cells of two lines stand beside the single line "off", in a different column each time, so no
  // column has the same number of lines throughout.
  const CellRows kLessons = {
      {{"Maths\nMs Soo, room 4", 0}, {"Art\nMr Ali, room 11", 140}, {"off", 280}},
      {{"Art\nMr Ito, room 23", 0}, {"off", 140}, {"French\nDr Otto, lab 5", 280}},
      {{"off", 0}, {"Music\nMr Ives, room 3", 140}, {"PE\nMrs Bell, hall", 280}}};
  // The same pattern with shorter lines. The words at the top of the cells reach below the line in
  // some, as in Physics, and not in others, as in Science, which shifts the lower edges of boxes
  // in one row.
  const CellRows kShortLessons = {
      {{"8A Science\nLab 2", 0}, {"Free", 140}, {"9C Physics\nLab 2", 280}},
      {{"Free", 0}, {"9C Science\nLab 1", 140}, {"8A Physics\nLab 4", 280}},
      {{"7D Science\nLab 1", 0}, {"7D Physics\nLab 3", 140}, {"Free", 280}}};
  // The empty second row makes room for the second line of the address, which would otherwise run
  // into the payments at a row height of 15 points. Three of the seven payments have nothing at
  // 230 points, so their rows have a wide gap.
  const CellRows kPayments = {{{"Ms Grey\nMill Quay", 0}},
                              {},
                              {{"1 Oct", 0}, {"Rent", 90}, {"15.58", 230}, {"318.77", 330}},
                              {{"2 Oct", 0}, {"Paying gym", 90}, {"230.62", 330}},
                              {{"3 Oct", 0}, {"Books", 90}, {"6.60", 230}, {"224.02", 330}},
                              {{"7 Oct", 0}, {"Bakery", 90}, {"74.02", 330}},
                              {{"8 Oct", 0}, {"Cash", 90}, {"11.10", 230}, {"89.60", 330}},
                              {{"9 Oct", 0}, {"Quay fee", 90}, {"93.60", 330}},
                              {{"9 Oct", 0}, {"Tools", 90}, {"8.10", 230}, {"85.50", 330}}};
  const struct {
    const char* name;
    const CellRows& rows;
    // Chosen for the number of lines in a row: lessons of two lines need 36 points or more,
    // payments of one line stand 15 to 19 apart. Each list is drawn once for each height, which
    // makes twelve pages.
    double heights[4];
  } kCases[] = {{"lessons above their teachers", kLessons, {36, 40, 44, 48}},
                {"lessons above short words", kShortLessons, {36, 40, 44, 48}},
                {"payments", kPayments, {15, 16, 17, 19}}};
  for (const auto& c : kCases) {
    for (const double height : c.heights) {
      SCOPED_TRACE(std::string(c.name) + ", " + std::to_string(height) + " points");
      const TextPage text = DrawRows(c.rows, height);
      const testkit::ZonedPage page(text.image);
      for (const Rect& cell : text.Boxes(&testkit::TrueChar::block)) page.AddZone(cell);
      const PagePlan& plan = PlanPage();
      // An upper limit and not an exact number, since rows may well be joined to larger parts.
      // More parts than rows would prove that some row was cut.
      EXPECT_LE(std::ssize(plan.parts), std::ssize(c.rows));
      // Frees the plan before the next page is drawn. The reference above must not be used after
      // this, so the check comes first.
      PagePlanFree();
    }
  }
}

// The page begins as one zone, and the numbers stand in a column of their own, 24 points left of
// the text. Cutting along that gutter would part them from their items.
TEST_F(PlanZones, ItemsOfAListKeepTheirNumbers) {
  std::vector<testkit::TextBlock> blocks;
  for (int item = 0; item < 4; ++item) {
    // Items begin at 0, 40, 80 and 120 points. Two lines of text don't fill 40, so there is a band
    // of white between items as well as the gutter beside the numbers.
    const double top = 40 * item;
    blocks.push_back({.runs = {{std::to_string(item + 1) + '.'}}, .top = top});
    blocks.push_back({.runs = {{"The Tenant keeps the house clean\nand pays for all he needs"}},
                      .left = 24,
                      .top = top});
  }
  const TextPage text =
      testkit::DrawPage({.width = 300, .height = 180, .margin = 10, .dpi = 300}, blocks);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  ZonesFollowPlan();
  // One zone shows both that the numbers were not cut off and that the items were not parted from
  // each other.
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

// A timetable with two lines in each cell, and a bar beside the row that has changed.
TEST_F(PlanZones, RowsBetweenTheRulesOfATableAreNotParted) {
  // One row of three cells. With two lines in each, it might as well be read as a table of two
  // rows, or be cut between them.
  const TextPage text = testkit::DrawPage({.width = 440, .height = 180, .margin = 10, .dpi = 300},
                                          {{.runs = {{"Music\nDr Kim, Rm 184"}}},
                                           {.runs = {{"French\nMr Hale, Rm 218"}}, .left = 150},
                                           {.runs = {{"History\nMrs Boyd, Rm 170"}}, .left = 300}});
  const testkit::ZonedPage page(text.image);
  const std::vector<Rect> cells = text.Boxes(&testkit::TrueChar::block);
  for (const Rect& cell : cells) page.AddZone(cell);
  // Three rules stand 20 pixels left of the cells, and one closes the row at the right. The page
  // is 440 points wide, which is 1833 pixels, so 1800 still lies on it.
  for (const int x : {cells[0].left - 20, cells[1].left - 20, cells[2].left - 20, 1800}) {
    RuleLinesVertical().push_back({x, 0, x, text.image.height - 1, 2});
  }
  // These rules lie 20 pixels above and below the cells and end at 1810, just past the last
  // vertical one.
  for (const int y : {cells[0].top - 20, cells[0].bottom + 20}) {
    RuleLinesHorizontal().push_back({0, y, 1810, y, 2});
  }
  // Beyond the end of the horizontal rules at 1810, so it stands beside the table and bounds no
  // cell. It is also shorter than the rules, as it reaches only 8 pixels above and below the text.
  const int change_bar = 1825;
  RuleLinesVertical().push_back({change_bar, cells[0].top - 8, change_bar, cells[0].bottom + 8, 2});
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  RuleLinesFree();
}

// Its rows stand in groups, and some cells beside the rule are empty.
TEST_F(PlanZones, ARuleDownATablePartsNoRows) {
  constexpr double kHeight = 70;
  // The fourth line of each group has a figure in the last column only: 18.8 and 37.0 stand beside
  // "Frames", with nothing at 90, 130 and 170. So the rows there have empty cells on both sides of
  // the rule.
  const CellRows kRows = {{{"Total\nCastings\nForgings\nFrames", 0},
                           {"69.0\n18.0\n51.0", 90},
                           {"75.0\n19.0\n56.0", 130},
                           {"64.0\n19.0\n45.0", 170},
                           {"99.0\n22.2\n58.0\n18.8", 210}},
                          {{"Total\nCastings\nForgings\nFrames", 0},
                           {"39.3\n18.7\n21.9", 90},
                           {"39.3\n18.7\n21.9", 130},
                           {"40.8\n18.7\n22.0", 170},
                           {"80.7\n31.2\n12.5\n37.0", 210}}};
  const TextPage text = DrawRows(kRows, kHeight);
  const testkit::ZonedPage page(text.image);
  page.AddPageZone();
  // Counted from the edge of the page, not from the margin. The columns at 130 and 170 begin at
  // 140 and 180 points on the page, so the rule falls between them.
  const int32_t x = PixelsOf(162);
  // Runs through both groups in one piece, from 8 to 148 points, and is the only rule on the page.
  RuleLinesVertical() = {{x, PixelsOf(8), x, PixelsOf(8 + 2 * kHeight), 2}};
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
  RuleLinesFree();
}

// Each printed line gets its own zone. Lines of one column have to be joined downwards, while
// those at the same height in the other column must not be joined across the gutter, though each
// has a level neighbour there.
TEST_F(PlanZones, PartsOfAColumnBecomeOneZone) {
  const TextPage text = Draw(kProse, kProse);
  const testkit::ZonedPage page(text.image);
  for (const Rect& line : text.Boxes(&testkit::TrueChar::line)) page.AddZone(line);
  ZonesFollowPlan();
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
}

}  // namespace
}  // namespace dorvane
