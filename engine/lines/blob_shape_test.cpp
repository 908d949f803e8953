/*
 * Checks how a blob turns into rows of runs, how its holes are counted and when it lies outside a
 * zone's dark blocks. The last test works on state shared by the whole program, so it sets up
 * page, labels, zone and mask and takes them down again.
 */
#include "engine/lines/blob_shape.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {
namespace {

TEST(BlobShape, HoldsTheBlobAtFullAndAtReducedScale) {
  Blob blob;
  blob.spans = {{5, 10, 12}, {5, 14, 14}, {6, 12, 15}, {7, 15, 20}};
  const RunShape shape = BlobToRunShape(blob);
  EXPECT_EQ(shape.box, (Rect{10, 5, 20, 7}));
  EXPECT_EQ(RunShapeArea(shape), 14);

  // Rows 5 | 6, 7 and columns in fours.
  const RunShape reduced = BlobToRunShape(blob, 2, 1);
  // Columns 10 to 12 of row 5 become 2 to 3, and 14 falls into 3 as well. Rows 6 and 7 share row
  // 3, where 3 and 3 to 5 merge.
  EXPECT_EQ(reduced.runs, (EngineVector<ShapeRun>{{2, 3}, {3, 5}}));
  EXPECT_EQ(reduced.box, (Rect{2, 2, 5, 3}));
}

TEST(BlobShape, CountsUpToFourteenHolesWhenFirstAsked) {
  Blob comb;
  comb.spans = {{0, 0, 40}};
  // The 21 teeth leave 20 gaps of one pixel, more than the 14 that are counted.
  for (int32_t x = 0; x <= 40; x += 2) comb.spans.push_back({1, x, x});
  comb.spans.push_back({2, 0, 40});
  for (const auto& [least_hole, count] : {std::pair(1, 14), std::pair(2, 0)}) {
    Blob blob = comb;
    blob.least_hole = static_cast<uint16_t>(least_hole);
    EXPECT_EQ(BlobHoleCount(blob), count);
    // Without spans a new count would find nothing, so the same answer shows that the first was
    // kept.
    blob.spans.clear();
    EXPECT_EQ(BlobHoleCount(blob), count);
  }
}

TEST(BlobShape, LiesOutsideTheDarkBlocksWithLessThanAQuarterInThem) {
  ZoneTableInit();
  CurrentPage() = {
      .stride = 64, .width = 512, .height = 512, .x_resolution = 300, .y_resolution = 300};
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  const int zone = ZoneUpdate(kNewZone, {}, RectList{CurrentPage().Box()});
  Blob blob;
  blob.zone_id = static_cast<uint16_t>(zone);
  const auto is_outside = [&blob](const Rect& box) {
    blob.box = box;
    blob.spans.clear();
    for (int32_t y = box.top; y <= box.bottom; ++y) blob.spans.push_back({y, box.left, box.right});
    return BlobOutsideZoningMask(blob);
  };
  const Rect far_away = {400, 400, 431, 431};
  EXPECT_FALSE(is_outside(far_away));

  // In its cells, the block reaches from 10 to 19.
  ZoningMaskCreate();
  Bitmap block = BitmapCloneBlank(*ZoningMaskGet());
  RowsFillBox(block, {9, 9, 20, 20});
  ZoningMaskAddEroded(block);
  EXPECT_TRUE(is_outside(far_away));
  EXPECT_FALSE(is_outside({100, 100, 140, 140}));
  // Columns 152 to 159 are inside: 8 of 32 here is too much, 8 of 40 in the next box is not.
  EXPECT_FALSE(is_outside({152, 100, 183, 131}));  // a quarter inside
  EXPECT_TRUE(is_outside({152, 100, 191, 131}));
  blob.zone_id = static_cast<uint16_t>(zone + 1);
  EXPECT_FALSE(is_outside(far_away));

  ZoningMaskFree();
  ZoningLabelTableFree();
  ZonesRemoveAll();
  CurrentPage() = {};
}

}  // namespace
}  // namespace dorvane
