/*
 * Checks that the label map's border is apart from its cells, and that page coordinates are
 * reduced, clipped and gathered into the right boxes when zones are painted.
 */
#include "engine/bitmap/label_map.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace dorvane {
namespace {

OrthoPolygon Box(const Rect& box) {
  return {.bounds = box,
          .points = {{box.left, box.top},
                     {box.right, box.top},
                     {box.right, box.bottom},
                     {box.left, box.bottom}}};
}

TEST(LabelMap, HasABorderOfItsOwn) {
  LabelMap map(3, 2);
  map.Fill(7);
  map.FillBorder(9);
  for (int y = -1; y <= 2; ++y) {
    for (int x = -1; x <= 3; ++x) {
      EXPECT_EQ(map.Row(y)[x], x < 0 || y < 0 || x == 3 || y == 2 ? 9 : 7);
    }
  }
  map.Replace(9, 1);
  // Row 2, column 3 is the lower right corner of the border, so Replace reaches the border too.
  EXPECT_EQ(map.Row(2)[3], 1);
}

TEST(LabelEquivTable, TakesZonesAtItsOwnScale) {
  LabelEquivTable table = LabelEquivCreate(10, 8, 2, 1);
  LabelEquivReset(table, 5);
  PolygonPaintLabel(Box({8, 2, 23, 9}), table, 40, ZoneClass::kText);
  PolygonPaintLabel(Box({4, 4, 400, 400}), table, 41, ZoneClass::kPicture);
  // This would pull the left edge of the labelled box to 0 if blank zones counted.
  PolygonPaintLabel(Box({0, 0, 3, 15}), table, 0, ZoneClass::kBlank);
  EXPECT_EQ(table.text, (Rect{2, 1, 5, 4}));
  // The picture reaches cell 100 across and 200 down before it is clipped to 9 and 7.
  EXPECT_EQ(table.labelled, (Rect{1, 1, 9, 7}));
  EXPECT_EQ(table.map.Row(1)[2], 40);
  EXPECT_EQ(table.map.Row(1)[6], 5);
  EXPECT_EQ(table.map.Row(3)[2], 41);  // painted over

  table.map = {};  // its memory has gone elsewhere
  LabelEquivReset(table, 0);
  EXPECT_EQ(table.map.Row(7)[9], 0);
  EXPECT_TRUE(table.labelled.IsEmpty());
}

}  // namespace
}  // namespace dorvane
