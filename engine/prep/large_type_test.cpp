/*
 * Draws a bar that ends close to a column of shorter bars, puts both into one text zone and checks
 * whether ZonesPartLargeType takes the bar out. Only the bar's height changes between the cases:
 * 20 rows against the column's 5, or 5 as well. Ink is drawn at a quarter of the page's scale,
 * while the zones are in page pixels.
 */
#include "engine/prep/large_type.h"

#include <gtest/gtest.h>

#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Bars stand for the words of a column and of a line that reaches into it from the left.
TEST(LargeType, PartsFromTheColumnItReachesInto) {
  constexpr ReductionShifts kShifts = {2, 2};
  const struct {
    const char* name;
    int32_t type_height;
    bool is_parted;
  } kCases[] = {{"large", 20, true}, {"as in the column", 5, false}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const testkit::ZonedPage page(Bitmap(1600, 1600));
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    Bitmap ink(400, 400);
    RectList bars = {{10, 102, 220, 101 + c.type_height}};
    for (int32_t y = 2; y < 395; y += 11) {
      // Rows beside the bar begin at 240 instead of 200, which leaves columns 221 to 239 free.
      bars.push_back({y > 95 && y < 130 ? 240 : 200, y, 390, y + 4});
    }
    RectListDraw(bars, ink);

    const int column =
        ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}},
                   RectList{{800, 0, 1599, 399}, {0, 400, 1599, 499}, {800, 500, 1599, 1599}});
    ZonesPartLargeType(ink, kShifts);
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), c.is_parted ? 2 : 1);
    // In the ink this is (212, 112), inside the larger bar; the next point is (250, 112), inside
    // the column.
    EXPECT_EQ(RectListContainsPoint(ZoneRectList(column), 850, 450), !c.is_parted);
    EXPECT_TRUE(RectListContainsPoint(ZoneRectList(column), 1000, 450));
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }
}

}  // namespace
}  // namespace dorvane
