/*
 * Checks zone shapes and the row scan against slow answers worked out pixel by pixel. Random
 * boxes, orders and types show which pixels a zone keeps, and a random page shows which of them
 * are ink. The fixture lends its bitmap's pixels to the global page record and makes zones in the
 * global table, so both are cleared after each test.
 */
#include "engine/zones/zone_shape.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <tuple>
#include <vector>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_row_scan.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kWidth = 90, kHeight = 40;

class ZoneShapeTest : public testing::Test {
 protected:
  ZoneShapeTest() : page_(kWidth, kHeight) {
    ZoneTableInit();
    CurrentPage() = {page_.Row(0), page_.stride(), kWidth, kHeight};
  }
  ~ZoneShapeTest() override {
    ZonesRemoveAll();
    // The record points into page_, which is about to go.
    CurrentPage() = {};
  }

  // Also beyond the page.
  Rect RandomBox() {
    // Gives -5 to end + 4, so boxes may start before the page or past its end. With 5 added, sizes
    // begin at 0 and no box is turned inside out: pick(30) + 5 runs from 0 to 39.
    const auto pick = [this](int end) { return static_cast<int32_t>(random_() % (end + 10)) - 5; };
    const int32_t left = pick(kWidth), top = pick(kHeight);
    return {left, top, left + pick(30) + 5, top + pick(20) + 5};
  }

  static bool Covers(int zone, int x, int y) {
    return RectListContainsPoint(ZoneRectList(zone), x, y);
  }

  // A fixed seed, so a failing round can be repeated.
  std::mt19937 random_{5};
  Bitmap page_;
};

TEST_F(ZoneShapeTest, PixelsBelongToTheLastZoneDrawnOverThem) {
  for (int round = 0; round < 40; ++round) {
    // An empty table gives the five zones the numbers 1 to 5, which the pixel check below counts
    // on.
    ZonesRemoveAll();
    for (int i = 0; i < 5; ++i) {
      const int zone = ZoneUpdate(kNewZone, {}, RectList{RandomBox(), RandomBox()});
      // Four possible orders for five zones make at least one tie, where neither zone may hide the
      // other by order.
      ZoneSetInt(zone, ZoneProperty::kDrawingOrder, random_() % 4);
      ZoneSetInt(zone, ZoneProperty::kFromPicture, random_() % 8 == 0);
      if (random_() % 8 == 0) ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kCutOut);
      if (random_() % 8 == 0) ZoneSetInt(zone, ZoneProperty::kType, ZoneType::kTableCell);
    }
    const auto get = ZoneGetInt;
    // States the rule of BoxesOver for a pair: a cut-out hides whatever its order, another zone
    // only with a strictly higher order and without kFromPicture.
    const auto hides = [&](int other, int zone) {
      if (other == zone || ZoneGetType(other) == ZoneType::kTableCell) return false;
      return ZoneGetType(other) == ZoneType::kCutOut ||
             (get(other, ZoneProperty::kDrawingOrder) > get(zone, ZoneProperty::kDrawingOrder) &&
              get(other, ZoneProperty::kFromPicture) == 0);
    };
    for (const int zone : ZoneWalk(kEveryZone)) {
      RunShape built, expected;
      const ZoneShape shape = ZoneGetRunShape(zone, built);
      if (ZoneGetType(zone) == ZoneType::kTableCell) {
        EXPECT_EQ(shape.shape, nullptr);
        continue;
      }
      for (int y = 0; y < kHeight; ++y) {
        ShapeRun run = {0, -1};
        // Goes one column past the page, so that a run that ends in column 89 is closed as well.
        for (int x = 0; x <= kWidth; ++x) {
          const bool is_visible = x < kWidth && Covers(zone, x, y) &&
                                  std::ranges::none_of(std::vector{1, 2, 3, 4, 5}, [&](int other) {
                                    return hides(other, zone) && Covers(other, x, y);
                                  });
          if (is_visible) {
            run.last = x;
          } else {
            // With columns 3 to 5 visible, column 6 appends {3, 5} and sets first to 7. As last
            // stays 5, the run isn't appended twice.
            if (run.last >= run.first) RunShapeAppend(expected, y, run);
            run.first = x + 1;
          }
        }
      }
      ASSERT_EQ(*shape.shape, expected) << "zone " << zone << " in round " << round;
    }
  }
}

TEST_F(ZoneShapeTest, APolygonHasTheShapeThatZoningGaveIt) {
  const int zone = ZoneUpdate(kNewZone, {}, EngineVector<Point>{{0, 0}, {9, 0}, {9, 9}, {0, 9}});
  RunShape built;
  EXPECT_EQ(ZoneGetRunShape(zone, built).shape, nullptr);
  const RunShape shape = RectListToRunShape(RectList{{8, 1, 23, 2}});
  // Unlike the polygon on purpose: what comes back must be this shape with its shift, not
  // something worked out from the corners.
  ZoneSetOutlineShape(zone, {shape, 3});
  EXPECT_EQ(*ZoneGetRunShape(zone, built).shape, shape);
  EXPECT_EQ(ZoneGetRunShape(zone, built).row_shift, 3);
  ZoneClearOutlineShape(zone);
  EXPECT_EQ(ZoneGetRunShape(zone, built).shape, nullptr);
}

TEST_F(ZoneShapeTest, TheRowScanFindsTheInkOfEachZone) {
  // A bit has to be set in both random words, which leaves about a quarter of the pixels as ink.
  for (uint32_t& word : page_.Buffer()) word = random_() & random_();
  const int plain = ZoneUpdate(kNewZone, {}, RectList{{5, 3, 60, 9}, {70, 5, 95, 12}});
  const int inverted =
      ZoneUpdate(kNewZone, {{ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack}},
                 RectList{{0, 20, 40, 22}});
  // Its only row is cleared, so the scan has to get over a zone that yields no run and go on to
  // the next.
  const int blank = ZoneUpdate(kNewZone, {}, RectList{{0, 30, 80, 30}});
  BitSpanClear(page_.Row(30), 0, kWidth - 1);
  // Rows 32 to 39 and, beyond the page, 40 to 47.
  const int reduced = ZoneUpdate(kNewZone, {});
  ZoneSetOutlineShape(reduced, {RectListToRunShape(RectList{{16, 4, 47, 5}, {64, 4, 95, 4}}), 3});
  ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kTableCell}}, RectList{{0, 0, 9, 9}});

  using Pixels = std::vector<std::tuple<int, int, int>>;  // zone, row, column
  Pixels expected;
  const auto expect = [&](int zone, const Rect& box, bool ink) {
    for (int y = box.top; y <= box.bottom; ++y) {
      for (int x = box.left; x <= std::min(box.right, kWidth - 1); ++x) {
        if (BitRowTest(page_.Row(y), x) == ink) expected.emplace_back(zone, y, x);
      }
    }
  };
  expect(plain, {5, 3, 60, 9}, true);
  expect(plain, {70, 5, 95, 12}, true);
  expect(inverted, {0, 20, 40, 22}, false);
  expect(blank, {0, 30, 80, 30}, true);
  expect(reduced, {16, 32, 47, 39}, true);
  expect(reduced, {64, 32, 95, 39}, true);
  // New zones get their number as output order, so sorting by zone, row and column gives the order
  // of the scan.
  std::ranges::sort(expected);

  const auto scan = [](ZoneSource zones) {
    Pixels pixels;
    ZoneRowScan rows;
    EXPECT_EQ(rows.Begin(std::move(zones)), 0);
    for (ZoneRun run; rows.Next(run);) {
      for (int x = run.columns.first; x <= run.columns.last; ++x) {
        pixels.emplace_back(run.zone, run.row, x);
      }
    }
    return pixels;
  };
  EXPECT_EQ(scan(ZoneSourceTextZones()), expected);
  std::erase_if(expected, [&](const auto& pixel) { return std::get<0>(pixel) != inverted; });
  EXPECT_EQ(scan(ZoneSourceSingle(inverted)), expected);
  // A source that holds no function ends the scan at once, without an error.
  EXPECT_TRUE(scan(nullptr).empty());
}

}  // namespace
}  // namespace dorvane
