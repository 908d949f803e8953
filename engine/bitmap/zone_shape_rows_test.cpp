/*
 * Checks the sequence of rows over five zones, of which only the second and the fourth have runs.
 */
#include "engine/bitmap/zone_shape_rows.h"

#include <gtest/gtest.h>

#include <tuple>
#include <vector>

namespace dorvane {
namespace {

TEST(ZoneShapeRows, GoesThroughTheRowsOfAllZonesThatHaveAny) {
  // Row 6 lies within the box but holds no run, so it is passed over; row 8 is covered by two
  // separate rectangles and yields two runs.
  const RunShape gap = RectListToRunShape(RectList{{3, 5, 8, 5}, {0, 7, 1, 8}, {4, 8, 9, 8}});
  const RunShape one = RectListToRunShape(RectList{{2, 0, 2, 0}});
  const RunShape empty;
  const std::vector<ZoneShape> zones = {{1, nullptr}, {2, &gap, 1}, {3, &empty}, {4, &one}, {5}};
  size_t asked = 0;
  ZoneShapeRowIterator rows([&](ZoneShape& next) {
    if (asked == zones.size()) return false;
    next = zones[asked++];
    return true;
  });

  std::vector<std::tuple<int32_t, int32_t, int, size_t>> seen;
  while (rows.NextRow()) {
    seen.emplace_back(rows.Zone(), rows.Row(), rows.RowShift(), rows.Runs().size());
  }
  EXPECT_EQ(seen, (decltype(seen){{2, 5, 1, 1}, {2, 7, 1, 1}, {2, 8, 1, 2}, {4, 0, 0, 1}}));
  // The end lasts: the source isn't asked again.
  EXPECT_FALSE(rows.NextRow());
  EXPECT_TRUE(rows.Runs().empty());
  EXPECT_FALSE(ZoneShapeRowIterator(nullptr).NextRow());
}

}  // namespace
}  // namespace dorvane
