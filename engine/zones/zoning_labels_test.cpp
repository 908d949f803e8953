/*
 * Checks on small pages how the label map is sized, which zone ends up owning which pixels, and
 * how the zone filters, the removal of new zones and the mask of inverted zones behave. The page
 * record, the zone table, the map, the mask and the status word for the form of zones outlive a
 * single test, so the fixture's destructor puts them back. Tests of ownership add zones in page
 * pixels, run ZoningLabelsFromZones and read the outline shapes back. Boxes include their right
 * and bottom edges: 16 to 95 is 80 pixels, or 10 cells.
 */
#include "engine/zones/zoning_labels.h"

#include <gtest/gtest.h>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_mask.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;

// Clockwise from the top left. The right and bottom edges are the zone's last pixels, not one past
// them.
EngineVector<Point> Corners(const Rect& box) {
  return {
      {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
}

// A page of 300 dots per inch whose map has 20 by 12 cells of 8 by 8 pixels.
class ZoningLabelsTest : public testing::Test {
 protected:
  // The zone table and the page come before the reset, which deletes parked zones and takes the
  // map's size from the page. The stride of 20 bytes is 160 pixels, hence 20 cells, though the
  // width is just 150. The height of 90 counts as 96, hence 12 cells.
  ZoningLabelsTest() {
    ZoneTableInit();
    SetForm(ZoneShapeForm::kPolygon);
    CurrentPage() = {
        .stride = 20, .width = 150, .height = 90, .x_resolution = 300, .y_resolution = 300};
    // ASSERT returns from the function it stands in, which a constructor doesn't allow.
    EXPECT_EQ(ZoningLabelTableReset(), 0);
  }
  ~ZoningLabelsTest() override {
    ZoningMaskFree();
    ZoningLabelTableFree();
    ZonesRemoveAll();
    // Comes after the removal of the zones, as taking a zone away can leave the labels marked as
    // out of date for the next test.
    ZoningLabelsMarkValid();
    SetForm(ZoneShapeForm{});
    CurrentPage() = {};
  }

  static void SetForm(ZoneShapeForm form) {
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(form));
  }
  static int AddPolygon(const Rect& box, ZoneClass zone_class = ZoneClass::kText) {
    return ZoneUpdate(kNewZone, {{ZoneProperty::kClass, zone_class}}, Corners(box));
  }

  // In page pixels: the shape's rows are cells, and row_shift leads back from them. A zone without
  // a shape and one with an empty shape both give an empty list.
  static RectList BoxesOf(int zone) {
    const OutlineShape* outline = ZoneGetOutlineShape(zone);
    return outline != nullptr ? RunShapeToRectList(outline->shape, 0, outline->row_shift)
                              : RectList();
  }
};

TEST_F(ZoningLabelsTest, TheMapHasTheReducedSizeOfThePage) {
  // The width in cells is the stride in pixels, shifted: 320 * 8 >> 3 = 320. The heights agree
  // with rounding up to 32 pixels before the shift: 3300 becomes 3328, and 3328 >> 3 = 416; 6600
  // becomes 6624, and 6624 >> 4 = 414.
  const struct {
    int x_resolution, y_resolution, stride, height, width_cells, height_cells, x_shift, y_shift;
  } kCases[] = {{300, 300, 320, 3300, 320, 416, 3, 3},
                {100, 200, 100, 1100, 400, 280, 1, 2},
                {600, 600, 640, 6600, 320, 414, 4, 4},
                {300, 900, 320, 6600, 160, 414, 4, 4}};
  for (const auto& c : kCases) {
    CurrentPage() = {.stride = c.stride,
                     .height = c.height,
                     .x_resolution = c.x_resolution,
                     .y_resolution = c.y_resolution};
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    EXPECT_EQ(ZoningMapWidthAt(1), c.width_cells) << c.x_resolution;
    EXPECT_EQ(ZoningMapHeightAt(1), c.height_cells) << c.x_resolution;
    EXPECT_EQ(ZoningMapWidthAt(2), 2 * c.width_cells);
    EXPECT_EQ(ZoningMapHeightAt(0), c.height_cells / 2);
    EXPECT_EQ(ZoningShiftX(1), c.x_shift);
    // Level 2 is twice as large as the map, so the way there from the page is one shift shorter.
    EXPECT_EQ(ZoningShiftY(2), c.y_shift - 1);
  }
}

TEST_F(ZoningLabelsTest, TheLastPolygonDrawnOwnsWhatIsShared) {
  const int under = AddPolygon({16, 16, 95, 63});
  const int over = AddPolygon({64, 32, 127, 47});
  const int hidden = AddPolygon({72, 40, 79, 47});
  // Drawn before the others although it was added after them, so `over` covers its only cell and
  // nothing is left to it.
  ZoneSetInt(hidden, ZoneProperty::kDrawingOrder, 0);
  AddPolygon({16, 56, 31, 63}, ZoneClass::kBlank);
  const int cell = AddPolygon({16, 16, 31, 31});
  // A table cell takes nothing from the zone around it: the first box expected of `under` still
  // begins at 16, 16.
  ZoneSetInt(cell, ZoneProperty::kType, ZoneType::kTableCell);

  EXPECT_FALSE(ZoningLabelsValidGet());
  ASSERT_EQ(ZoningLabelsFromZones(), 0);
  EXPECT_TRUE(ZoningLabelsValidGet());
  // From the top: two full rows of cells, two that end where `over` begins at 64, one full row,
  // and one that begins at 32, right of the blank zone.
  EXPECT_EQ(BoxesOf(under),
            (RectList{{16, 16, 95, 31}, {16, 32, 63, 47}, {16, 48, 95, 55}, {32, 56, 95, 63}}));
  EXPECT_EQ(BoxesOf(over), (RectList{{64, 32, 127, 47}}));
  EXPECT_TRUE(BoxesOf(hidden).empty());
  EXPECT_TRUE(BoxesOf(cell).empty());

  // Its shape is what a zone looks like, until some zone changes.
  const auto ink_of_under = [&] {
    Bitmap mask(20, 12);
    ZonePaint(under, mask, {.x_shift = 3, .y_shift = 3});
    return RectCountInk({0, 0, 19, 11}, mask);
  };
  // In cells: 10 by 6 for the polygon, less the 4 by 2 that `over` shares with it, less the 2 of
  // the blank zone.
  EXPECT_EQ(ink_of_under(), 10 * 6 - 4 * 2 - 2);
  ZoneRemove(hidden);
  // The removal has made the labels invalid, so the zone is painted from its whole polygon again,
  // with the parts that others owned.
  EXPECT_EQ(ink_of_under(), 10 * 6);
}

TEST_F(ZoningLabelsTest, NobodyOwnsThePlacesWhereRulesCross) {
  const int zone = AddPolygon({0, 0, 31, 23});
  ZoneUpdate(kRuleCrossingsZone, {{ZoneProperty::kClass, ZoneClass::kParked}},
             Corners({0, 0, 9, 9}));
  // The columns of this shape are page pixels, but its rows are cells, so the box is 16 pixels
  // wide in the second row of cells.
  ZoneSetOutlineShape(kRuleCrossingsZone, {RectListToRunShape(RectList{{8, 1, 23, 1}}), 3});
  ASSERT_EQ(ZoningLabelsFromZones(), 0);
  // Two rows keep the full 32 pixels, and the middle one loses 16 of them to the crossing.
  EXPECT_EQ(RunShapeArea(ZoneGetOutlineShape(zone)->shape), 32 * 2 + 16);
  EXPECT_NE(ZoneGetOutlineShape(kRuleCrossingsZone), nullptr);

  // What was parked belongs to the page before.
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  EXPECT_LT(ZoneCheck(kRuleCrossingsZone), 0);
}

TEST_F(ZoningLabelsTest, ZonesOfBoxesHaveNoOutlineShapes) {
  SetForm(ZoneShapeForm::kBoxes);
  const int zone = ZoneUpdate(kNewZone, {}, RectList{{0, 0, 31, 23}});
  // A shape left from before, which ZoningLabelsFromZones has to drop.
  ZoneSetOutlineShape(zone, {RectListToRunShape(RectList{{0, 0, 7, 0}}), 3});
  EXPECT_EQ(ZoningLabelsFromZones(), 0);
  EXPECT_EQ(ZoneGetOutlineShape(zone), nullptr);
}

TEST_F(ZoningLabelsTest, AFailedAttemptIsTakenBack) {
  const int known = AddPolygon({0, 0, 9, 9});
  // Taken between the two zones, so that `known` is in it and `added` is not.
  const ZoneIds before = ZoneIdsSnapshot(kEveryZone);
  const int added = AddPolygon({0, 0, 9, 9});
  ZoneUpdate(kSolidRegionsZone, {}, Corners({0, 0, 9, 9}));
  ZonesRemoveNew(kEveryZone, before);
  EXPECT_EQ(ZoneCheck(known), known);
  EXPECT_LT(ZoneCheck(added), 0);
  // It's newer than the snapshot as well, but the zone with this fixed number stays while the
  // ordinary new one goes.
  EXPECT_EQ(ZoneCheck(kSolidRegionsZone), kSolidRegionsZone);
}

TEST_F(ZoningLabelsTest, FiltersTellZonesByClassAndType) {
  const struct {
    ZoneClass zone_class;
    ZoneType type;
    bool is_cover, is_content;
  } kCases[] = {{ZoneClass::kText, ZoneType::kPlain, true, true},
                {ZoneClass::kPicture, ZoneType::kPlain, true, true},
                {ZoneClass::kPicture, ZoneType::kSolidPicture, false, false},
                {ZoneClass::kBlank, ZoneType::kPlain, true, true},
                {ZoneClass::kBlank, ZoneType::kPictureGap, true, false},
                {ZoneClass::kParked, ZoneType::kPlain, false, false}};
  for (const auto& c : kCases) {
    const int zone = AddPolygon({0, 0, 9, 9}, c.zone_class);
    ZoneSetInt(zone, ZoneProperty::kType, c.type);
    EXPECT_EQ(ZoneIsCover(zone), c.is_cover) << zone;
    EXPECT_EQ(ZoneIsContent(zone), c.is_content) << zone;
  }
  // The zones of all six cases are still there, and four of them are covers. That they lie on the
  // same place makes no difference to the count.
  EXPECT_EQ(ZonesCountFiltered(ZoneIsCover), 4);
}

TEST_F(ZoningLabelsTest, TheMaskKnowsTheDarkBlocksOfInvertedZones) {
  const Bitmap page = testkit::BitmapFromArt({"....................",  //
                                              ".#########..........",  //
                                              ".##.######..#####...",  //
                                              ".##..#####..#####...",  //
                                              ".##.######..#####...",  //
                                              ".#########..........",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "...................."});
  // Without a mask the call does nothing, and above all doesn't create one.
  ZoningMaskAddFilled(page);
  EXPECT_EQ(ZoningMaskGet(), nullptr);

  // Columns 0 to 10 of the map, so the second block, which begins at column 12, lies outside.
  const int zone = AddPolygon({0, 0, 87, 95});
  ZoneSetInt(zone, ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  ZoningMaskCreate();
  ZoningMaskAddFilled(page);
  // The first block is 9 by 5 with a letter in it. The letter is filled, then the outermost pixels
  // go, which leaves 7 by 3.
  EXPECT_EQ(BitmapArt(*ZoningMaskGet()), (Art{"....................",  //
                                              "....................",  //
                                              "..#######...........",  //
                                              "..#######...........",  //
                                              "..#######...........",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "....................",  //
                                              "...................."}));
}

}  // namespace
}  // namespace dorvane
