/*
 * Calls CreateZone, DeleteZone, ZoneGetProperties and CreateImageZone as a host would, then looks
 * into the zone table for what they left there. Engine state, page record, status words and table
 * are shared globals, so the fixture opens a session and empties the table again after each test.
 * Zones that a host can't make, such as table cells and parked ones, come from ZoneUpdate.
 */
#include "engine/zones/zone_calls.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

constexpr int kNoZone = Result(EngineError::kNoSuchZone);

class ZoneCallsTest : public testing::Test {
 protected:
  ZoneCallsTest() {
    StatusInit();
    StateSet(EngineState::kSessionOpen);
    ZoneTableInit();
  }
  ~ZoneCallsTest() override {
    // ZoneTableInit only forgets its records, so the zones are freed here. That writes the longest
    // outline to a status word, hence StatusInit comes after it.
    ZonesRemoveAll();
    StatusInit();
  }
};

TEST_F(ZoneCallsTest, HostsMakeOrdinaryZonesAlone) {
  StateSet(EngineState::kPageAutoZoned);
  EXPECT_EQ(CreateZone(kNewZone, {{ZoneProperty::kType, ZoneType::kTable}}),
            Result(EngineError::kBadArgument));
  EXPECT_EQ(CreateZone(kNewZone, {{ZoneProperty::kPictureCompression, 2}}),
            Result(EngineError::kBadArgument));
  // A refused call must leave the page's state as it was; the first zone that is really made
  // clears it.
  EXPECT_TRUE(StateHasAny(EngineState::kPageAutoZoned));
  EXPECT_EQ(CreateZone(kNewZone, {}, RectList{{0, 0, 9, 9}}), 1);
  EXPECT_FALSE(StateHasAny(EngineState::kPageAutoZoned));
  EXPECT_TRUE(ZoneTestFlags(1, ZoneFlag::kMadeByHost));

  // Zone 0 holds the defaults, so the next zone starts with word checking 2. It gets number 2, as
  // the refused calls used up no number.
  EXPECT_EQ(CreateZone(0, {{ZoneProperty::kWordChecking, 2}}), 0);
  ZoneUpdate(kNewZone, {});
  EXPECT_FALSE(ZoneTestFlags(2, ZoneFlag::kMadeByHost));
  EXPECT_EQ(ZoneGetInt(2, ZoneProperty::kWordChecking), 2);

  const StateScope recognizing(EngineState::kRecognizing);
  EXPECT_EQ(CreateZone(kNewZone, {}), Result(EngineError::kNotAllowed));
  EXPECT_EQ(DeleteZone(kAllZones), Result(EngineError::kNotAllowed));
}

TEST_F(ZoneCallsTest, OutlinesThatCannotBeMeasuredAreRefused) {
  constexpr int32_t kFar = std::numeric_limits<int32_t>::max();
  constexpr int kBadOutline = Result(EngineError::kBadOutline);
  // Columns 0 to 2147483647 are 2147483648 wide, one more than int32_t holds. The polygon passes
  // that limit with coordinates that each fit.
  EXPECT_EQ(CreateZone(kNewZone, {}, RectList{{0, 0, kFar, 9}}), kBadOutline);
  EXPECT_EQ(CreateZone(kNewZone, {}, EngineVector<Point>{{-kFar, 0}, {kFar, 0}, {0, kFar}}),
            kBadOutline);
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 0);
}

TEST_F(ZoneCallsTest, ReducedPicturesNeedAMatchingResolution) {
  // The reduction has to be the same both ways: 150 x 300 halves the page, but 150 x 150 is 2
  // across and 4 down. An equal factor of 3, as in 100 x 200, is refused as well, and so is depth
  // 8 with the resolution that depth 4 accepts.
  CurrentPage() = {.x_resolution = 300, .y_resolution = 600};
  const struct {
    int depth, x_resolution, y_resolution;
    bool possible;
  } kCases[] = {{1, 0, 0, true},      {4, 150, 300, true},  {4, 75, 150, true},
                {4, 150, 150, false}, {4, 100, 200, false}, {4, -1, -1, false},
                {4, 0, 0, false},     {8, 150, 300, false}};
  for (const auto& c : kCases) {
    const int zone = CreateZone(kNewZone, {{ZoneProperty::kPictureXResolution, c.x_resolution},
                                           {ZoneProperty::kPictureYResolution, c.y_resolution},
                                           {ZoneProperty::kPictureCompression, 8},
                                           {ZoneProperty::kPictureDepth, c.depth}});
    EXPECT_EQ(zone > 0, c.possible) << c.depth << ' ' << c.x_resolution << ' ' << c.y_resolution;
  }
}

TEST_F(ZoneCallsTest, DeletesWhatTheHostMayDelete) {
  EXPECT_EQ(DeleteZone(kAllZones), 0);
  // Zone 1 is ordinary, 2 a table cell, 3 parked. The host is told that 2 exists but can't be
  // deleted, while 3 answers like a free number.
  ZoneUpdate(kNewZone, {});
  ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kTableCell}});
  ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kParked}});
  EXPECT_EQ(DeleteZone(0), kNoZone);
  EXPECT_EQ(DeleteZone(1), 1);
  EXPECT_EQ(DeleteZone(1), kNoZone);
  EXPECT_EQ(DeleteZone(2), Result(EngineError::kZoneNotDeletable));
  EXPECT_EQ(DeleteZone(3), kNoZone);
  // Deleting all isn't held up by the table cell that was refused alone.
  EXPECT_EQ(DeleteZone(kAllZones), 0);
  EXPECT_EQ(ZoneCheck(3), kNoZone);
}

TEST_F(ZoneCallsTest, ReadsAsManyPointsAsThereIsRoomFor) {
  CreateZone(kNewZone, {{ZoneProperty::kLexiconSet, 5}}, RectList{{1, 2, 3, 4}, {5, 6, 7, 8}});
  // The two boxes make four points. Room for 3 cuts the second box in half, room for 9 shrinks the
  // span to 4, and room for 0 leaves the array untouched while the box is still read.
  for (const size_t room : {0, 3, 9}) {
    std::array<Point, 9> points = {};
    std::span<Point> copied(points.data(), room);
    PropertyRequest set(ZoneProperty::kLexiconSet);
    Rect box;
    EXPECT_EQ(ZoneGetProperties(1, {&set, 1}, &box, &copied), 1);
    EXPECT_EQ(set.value, 5);
    EXPECT_EQ(box, (Rect{1, 2, 7, 8}));
    EXPECT_EQ(copied.size(), std::min<size_t>(room, 4));
    EXPECT_EQ(points[2], room > 2 ? (Point{5, 6}) : Point{});
  }
}

TEST_F(ZoneCallsTest, OneZoneCanCoverTheImage) {
  CurrentPage() = {.width = 20, .height = 10, .x_offset = 3, .y_offset = 4};
  for (const ZoneShapeForm form : {ZoneShapeForm::kPolygon, ZoneShapeForm::kBoxes}) {
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(form));
    const int zone = CreateImageZone(ZoneClass::kText);
    // Edges are inclusive: 3 + 20 - 1 = 22 and 4 + 10 - 1 = 13.
    EXPECT_EQ(ZoneGetBox(zone), (Rect{3, 4, 22, 13}));
    EXPECT_EQ(ZoneGetInt(zone, ZoneProperty::kShapeForm), static_cast<int32_t>(form));
  }
  ZonesRemoveImageZones(ZoneClass::kPicture);
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 2);
  ZonesRemoveImageZones(ZoneClass::kText);
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 0);
}

TEST_F(ZoneCallsTest, AZoneWithoutMemoryIsNoZone) {
  const std::string long_name(100, 'n');
  // Each round lets a later allocation fail, until one gets through without a refusal. Emptying
  // the pools makes the rounds start alike.
  for (int n = 1;; ++n) {
    ZonesRemoveAll();
    PoolsReleaseEmpty(kPageLifetime);
    RectList outline = {{0, 0, 9, 9}};
    const testkit::FailingHeap heap(n);
    const int zone = CreateZone(kNewZone, {{ZoneProperty::kName, long_name}}, std::move(outline));
    if (!heap.Refused()) {
      // At least two different allocations must have failed before, or the test has shown little.
      EXPECT_GT(n, 2);
      EXPECT_EQ(zone, 1);
      break;
    }
    EXPECT_EQ(zone, Result(EngineError::kOutOfMemory));
    EXPECT_EQ(ZoneCheck(1), kNoZone);
  }
}

}  // namespace
}  // namespace dorvane
