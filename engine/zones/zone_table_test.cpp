/*
 * Checks the zone table from the outside: numbering, refused changes, walks, attached records,
 * table chains, the longest outline and the half turn of the page. ZoneTableTest gives each test
 * an empty table and empties it again afterwards, when nothing with page lifetime may be left in
 * the pools. Several tests name zones by plain numbers, which works because an empty table hands
 * out 1, 2, 3 in the order of the calls.
 */
#include "engine/zones/zone_table.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_shape.h"

namespace dorvane {
namespace {

constexpr int kNoZone = Result(EngineError::kNoSuchZone);

using Numbers = std::vector<int>;

// Takes the walk by value because going through it uses it up: begin() already calls Next().
Numbers Walk(ZoneWalk walk) {
  Numbers zones;
  for (const int zone : walk) zones.push_back(zone);
  return zones;
}

class ZoneTableTest : public testing::Test {
 protected:
  ZoneTableTest() {
    StatusInit();
    ZoneTableInit();
  }
  ~ZoneTableTest() override {
    // The zones go first, so that the count below shows only what has outlived them.
    ZonesRemoveAll();
    EXPECT_EQ(PoolsLiveCount(kPageLifetime), 0);
    StatusInit();
  }

  // Passes on what ZoneUpdate returns, so tests can expect either a number or an error from it.
  static int Add(ZoneClass zone_class = ZoneClass::kText) {
    return ZoneSetInt(kNewZone, ZoneProperty::kClass, zone_class);
  }
};

TEST_F(ZoneTableTest, NewZonesTakeTheFirstFreeNumberAndTheDefaults) {
  ZoneUpdate(0, {{ZoneProperty::kLexiconSet, 7}, {ZoneProperty::kName, "field"}});
  for (int zone = 1; zone <= 4; ++zone) EXPECT_EQ(Add(), zone);
  EXPECT_EQ(ZoneRemove(3), 3);
  EXPECT_EQ(ZoneCheck(3), kNoZone);
  // The gap is filled first: 4 is still taken, yet the new zone gets 3 and not 5.
  EXPECT_EQ(Add(), 3);
  EXPECT_EQ(ZoneGetInt(3, ZoneProperty::kLexiconSet), 7);
  EXPECT_STREQ(ZoneGetString(3, ZoneProperty::kName), "field");
  // Zone 0 was given no output order above; the new zone's comes out as its own number.
  EXPECT_EQ(ZoneGetInt(3, ZoneProperty::kOutputOrder), 3);
  EXPECT_EQ(ZoneGetInt(3, static_cast<ZoneProperty>(22)), Result(EngineError::kNoSuchProperty));
  EXPECT_EQ(ZonesDifferInLexiconSet(3, 4), 0);
  EXPECT_EQ(ZonesDifferInLexiconSet(3, 5), kNoZone);
}

TEST_F(ZoneTableTest, TheLastNumbersAreTheEnginesOwn) {
  for (int zone = 1; zone <= kLastHostZone; ++zone) {
    ASSERT_EQ(ZoneUpdate(kNewZone, {}, {}, ZoneView::kHost), zone);
  }
  EXPECT_EQ(ZoneUpdate(kNewZone, {}, {}, ZoneView::kHost), kNoZone);
  // Number 2505 is free, but a host can't make an engine zone even by naming it.
  EXPECT_EQ(ZoneUpdate(2505, {}, {}, ZoneView::kHost), kNoZone);
  for (int zone = kLastHostZone + 1; zone <= kLastZone; ++zone) ASSERT_EQ(Add(), zone);
  EXPECT_EQ(Add(), kNoZone);
}

TEST_F(ZoneTableTest, ARefusedZoneLeavesNothing) {
  // The first box is good; the second ends at row 7, above its top at 8, and that one is enough to
  // have the whole list refused.
  const RectList upside_down = {{0, 0, 9, 9}, {5, 8, 9, 7}};
  EXPECT_EQ(ZoneUpdate(kNewZone, {}, upside_down), Result(EngineError::kBadOutline));
  {
    const StateScope recognizing(EngineState::kRecognizing);
    EXPECT_EQ(Add(), Result(EngineError::kNotAllowed));
  }
  EXPECT_EQ(Walk(ZoneWalk(kEveryZone)), Numbers());

  const int zone = ZoneUpdate(kNewZone, {}, RectList{{1, 2, 3, 4}, {2, 3, 9, 3}});
  // Number 1 shows that neither refused call has used up a number.
  ASSERT_EQ(zone, 1);
  EXPECT_EQ(ZoneUpdate(zone, {}, upside_down), Result(EngineError::kBadOutline));
  // The box is still the union of the two good boxes: columns 1 to 9, rows 2 to 4.
  EXPECT_EQ(ZoneGetBox(zone), (Rect{1, 2, 9, 4}));
  // Requests are carried out in order, so type 3, which is kList, stays although the unknown
  // property after it is refused.
  EXPECT_EQ(ZoneUpdate(zone, {{ZoneProperty::kType, 3}, {static_cast<ZoneProperty>(99), 1}}),
            Result(EngineError::kNoSuchProperty));
  EXPECT_EQ(ZoneGetType(zone), ZoneType::kList);
}

TEST_F(ZoneTableTest, WalksKeepTheirOrderAndSeeOnlyWhatIsThere) {
  for (const int order : {30, 10, 20}) ZoneSetInt(Add(), ZoneProperty::kOutputOrder, order);
  const int picture = Add(ZoneClass::kPicture), parked = Add(ZoneClass::kParked);
  // The -1 brings the picture to the front of the drawing order; the zones left at their defaults
  // follow by number.
  ZoneSetInt(picture, ZoneProperty::kDrawingOrder, -1);
  EXPECT_EQ(Walk(ZoneWalk(kTextZonesInOutputOrder)), (Numbers{2, 3, 1}));
  EXPECT_EQ(Walk(ZoneWalk(kZonesInDrawingOrder)), (Numbers{picture, 1, 2, 3, parked}));
  EXPECT_EQ(Walk(ZoneWalk(ZoneClass::kPicture)), Numbers{picture});
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 3);

  Numbers seen;
  // The walk noted 1, 2 and 3 at its start. While it stands at 1, zone 2 is deleted and zone 3
  // leaves the class, so both are passed over.
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    seen.push_back(zone);
    if (zone == 1) {
      ZoneRemove(2);
      ZoneSetInt(3, ZoneProperty::kClass, ZoneClass::kBlank);
    }
  }
  EXPECT_EQ(seen, Numbers{1});
}

// Everything that was released, by the names of the records.
std::string g_released;
struct Note {
  char name;
};
// Frees nothing, as the notes are locals of the test. The letters pile up in g_released, so each
// expected string also holds the earlier ones.
void ReleaseNote(Note* note) {
  g_released += note->name;
}

TEST_F(ZoneTableTest, AttachedRecordsEndWithWhatTheyBelongTo) {
  constexpr ZoneAttachment<Note> kLines(ZoneProperty::kTextLines);
  constexpr ZoneAttachment<Note> kTable(ZoneProperty::kLayoutTable);
  kLines.ReleaseWith<ReleaseNote>();
  kTable.ReleaseWith<ReleaseNote>();
  Note a = {'a'}, b = {'b'}, c = {'c'}, d = {'d'}, t = {'t'};

  const int zone = Add();
  kLines.Set(zone, &a);
  EXPECT_EQ(kLines.Get(zone), &a);
  kLines.Set(zone, &b);
  EXPECT_EQ(g_released, "a");
  ZoneSetFlags(zone, ZoneFlag::kFinished | ZoneFlag::kSpeckled);
  kTable.Set(zone, &t);
  // A change of class releases the text lines (b) and drops kFinished, but the layout table record
  // and kSpeckled stay.
  ZoneSetInt(zone, ZoneProperty::kClass, ZoneClass::kPicture);
  EXPECT_EQ(g_released, "ab");
  EXPECT_FALSE(ZoneTestFlags(zone, ZoneFlag::kFinished));
  EXPECT_TRUE(ZoneTestFlags(zone, ZoneFlag::kSpeckled));
  kLines.Set(zone, &c);
  ZoneReleaseLexiconData(zone);
  kLines.Set(zone, &d);

  // Layout analysis has to let go of a table cell first.
  ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kTableCell);
  // The number comes back whether or not the zone goes; that d is missing from the released
  // letters shows that it is still there.
  EXPECT_EQ(ZoneRemove(zone), zone);
  EXPECT_EQ(g_released, "abc");
  // Setting null releases t, and only then does the removal go through and release d.
  kTable.Set(zone, nullptr);
  EXPECT_EQ(ZoneRemove(zone), zone);
  EXPECT_EQ(g_released, "abctd");
  EXPECT_EQ(kLines.Get(zone), nullptr);
  EXPECT_EQ(kLines.Set(zone, &a), kNoZone);
}

TEST_F(ZoneTableTest, CompoundZonesKeepAndLoseTheirMembers) {
  const int table =
      ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kTable}, {ZoneProperty::kTable, 0}});
  int last = table;
  for (int i = 0; i < 3; ++i) {
    const int cell = ZoneUpdate(
        kNewZone, {{ZoneProperty::kType, ZoneType::kTableCell}, {ZoneProperty::kTable, table}},
        RectList{{0, 10 * i, 50, 10 * i + 9}});
    // Hangs each cell behind the one before, so the chain runs 1, 2, 3, 4 with the table at its
    // head.
    ZoneSetInt(last, ZoneProperty::kNextInChain, cell);
    last = cell;
  }
  EXPECT_TRUE(ZoneTypeIsCompound(table));
  EXPECT_EQ(ZoneChainLength(table), 3);
  // Cell 3 covers rows 10 to 19. A box that reaches row 20 also touches cell 4, and no single cell
  // covers all of it.
  EXPECT_EQ(ZoneChainFindOverlap(table, {3, 12, 50, 19}), 3);
  EXPECT_EQ(ZoneChainFindOverlap(table, {3, 12, 50, 20}), 0);

  // The number of a lost cell goes to a stranger.
  ZoneRemove(3);
  // The new zone 3 is no cell of this table, so the chain must now lead from 2 to 4 and count two.
  EXPECT_EQ(Add(), 3);
  EXPECT_EQ(ZoneChainLength(table), 2);

  // Closes the chain into a ring. The removal must still come to an end, take 1, 2 and 4, and
  // spare zone 3, which is no member.
  ZoneSetInt(last, ZoneProperty::kNextInChain, table);
  EXPECT_EQ(ZoneRemove(table), table);
  EXPECT_EQ(Walk(ZoneWalk(kEveryZone)), Numbers{3});
}

TEST_F(ZoneTableTest, TheLongestOutlineIsKnown) {
  const auto longest = [] { return StatusGet(StatusWord::kLongestOutline); };
  const int steps =
      ZoneUpdate(kNewZone, {}, EngineVector<Point>{{0, 0}, {9, 0}, {9, 5}, {4, 5}, {4, 9}, {0, 9}});
  const int boxes = ZoneUpdate(kNewZone, {}, RectList{{10, 5, 19, 9}, {30, 5, 30, 5}});
  // The polygon counts its six corners. A box counts two, so the pair of boxes makes 4 and the
  // single box further down makes 2.
  EXPECT_EQ(longest(), 6);
  ZoneUpdate(steps, {}, RectList{{0, 0, 9, 9}});
  EXPECT_EQ(longest(), 4);
  ZoneRemove(boxes);
  EXPECT_EQ(longest(), 2);
  ZoneRemove(steps);
  EXPECT_EQ(longest(), 0);
}

TEST_F(ZoneTableTest, ZonesTurnWithThePage) {
  CurrentPage() = {.width = 100, .height = 50};
  const int boxes = ZoneUpdate(kNewZone, {}, RectList{{10, 5, 19, 9}, {30, 5, 30, 5}});
  const int polygon =
      ZoneUpdate(kNewZone, {}, EngineVector<Point>{{0, 0}, {40, 0}, {40, 20}, {0, 20}});
  ZoneSetOutlineShape(polygon, {RectListToRunShape(RectList{{0, 0, 40, 5}}), 2});
  EXPECT_EQ(StatusGet(StatusWord::kLongestOutline), 4);

  ZonesRotate180();
  // On a page of 100 by 50, x becomes 99 - x and y becomes 49 - y. The boxes turn into {80, 40,
  // 89, 44} and {69, 44, 69, 44}, and this is their union.
  EXPECT_EQ(ZoneGetBox(boxes), (Rect{69, 40, 89, 44}));
  EXPECT_EQ(ZoneRectList(boxes)[1], (Rect{69, 44, 69, 44}));
  EXPECT_EQ(ZoneGetOutline(polygon)->polygon[1], (Point{59, 49}));
  // Shape rows stand for four page rows, so the 50 rows make 13, numbered 0 to 12, and rows 0 to 5
  // become 7 to 12. Columns are full size: 0 to 40 become 59 to 99.
  EXPECT_EQ(ZoneGetOutlineShape(polygon)->shape.box, (Rect{59, 7, 99, 12}));
  EXPECT_EQ(ZoneGetInt(polygon, ZoneProperty::kShapeForm), 1);
  EXPECT_EQ(ZoneGetInt(boxes, ZoneProperty::kShapeForm), 2);
}

}  // namespace
}  // namespace dorvane
