/*
 * Tests zoning from single regions up to whole pages. MaskZones hands small drawn masks straight
 * to ZoneClassMasks and compares the outlines point by point. AutoZones runs the whole
 * preprocessing on a drawn page, or calls AutoZoneClassesAndMasks with masks of its own, and looks
 * at the boxes of the text zones. Zones are kept in a table that all tests share, so they are
 * removed between cases and the page data is freed after each test.
 */
#include "engine/prep/auto_zones.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_zones.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/bitmap_art.h"
#include "testkit/zoned_page.h"
#include "testkit/zoning_pages.h"

namespace dorvane {
namespace {

// Each point is followed by a blank, the last one too, so the expected strings have to end with
// one.
std::string TextOf(const ZoneOutline& outline) {
  std::string text;
  for (const Point& point : outline.polygon) {
    text += std::to_string(point.x) + ',' + std::to_string(point.y) + ' ';
  }
  return text;
}

// The page is 16 pixels wide because the widest masks have 8 cells of 2 pixels. The destructor
// frees the page data while page_ still exists, as members are destroyed after its body has run.
class MaskZones : public testing::Test {
 protected:
  MaskZones() : page_(Bitmap(16, 16)) {}
  ~MaskZones() override { PrepPageDataFree(); }

  testkit::ZonedPage page_;
};

// A cell of the map stands for 2 by 2 pixels. Corners are those of the pixels inside.
TEST_F(MaskZones, OutlinesFollowTheCells) {
  // Outlines run clockwise from the left end of the topmost row. The block fills columns 1 and 2
  // of rows 1 and 2, thus pixels 2 to 5 both ways. A hole leaves no trace in the outline around
  // it.
  const struct {
    const char* what;
    testkit::Art mask;
    std::vector<std::string> outlines;
  } cases[] = {
      {"block", {"........", ".##.....", ".##.....", "........"}, {"2,2 5,2 5,5 2,5 "}},
      {"row and column",
       {"###.....", "........", "......#.", "......#."},
       {"0,0 5,0 5,1 0,1 ", "12,4 13,4 13,7 12,7 "}},
      {"corners don't connect",
       {"#.......", ".#......", "........", "........"},
       {"0,0 1,0 1,1 0,1 ", "2,2 3,2 3,3 2,3 "}},
      {"a hole, and a zone in it",
       {"#####...", "#...#...", "#.#.#...", "#...#...", "#####..."},
       {"0,0 9,0 9,9 0,9 ", "4,4 5,4 5,5 4,5 "}},
      {"steps", {".#......", "###.....", "........"}, {"2,0 3,0 3,2 5,2 5,3 0,3 0,2 2,2 "}},
      {"edge of the page", {"......##", "......##"}, {"12,0 15,0 15,3 12,3 "}},
  };
  for (const auto& [what, art, outlines] : cases) {
    SCOPED_TRACE(what);
    ZonesRemoveAll();
    const Bitmap mask = testkit::BitmapFromArt(art);
    // The two shifts of 1 make a cell 2 by 2 pixels.
    LabelEquivTable table = LabelEquivCreate(mask.width(), mask.height(), 1, 1);
    LabelEquivReset(table, 0);
    ASSERT_TRUE(
        ZoneClassMasks(mask, TraceArea::kEverywhere, {.zone_class = ZoneClass::kText}, table));
    std::vector<std::string> found;
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      found.push_back(TextOf(*ZoneGetOutline(zone)));
      const Rect box = ZoneGetBox(zone);
      // Halving turns the pixel row into a row of the map. The zone's number has to stand in it,
      // which shows that the labels used while tracing were replaced by final zone numbers.
      const uint16_t* const row = table.map.Row(box.top / 2);
      EXPECT_NE(std::find(row, row + table.width, zone), row + table.width);
    }
    EXPECT_EQ(found, outlines);
  }
}

// Zones are asked for as boxes here. The setting outlives a test, so TearDown puts polygons back
// for those that follow.
class AutoZones : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  }
  void TearDown() override {
    PrepPageDataFree();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
  }

  static int FindZones() {
    PrepAcquisitionReset();
    return PreprocessWorker(PrepOption::kFindZones);
  }
  static std::vector<Rect> TextBoxes() {
    std::vector<Rect> boxes;
    for (const int zone : ZoneWalk(ZoneClass::kText)) boxes.push_back(ZoneGetBox(zone));
    return boxes;
  }
};

// A page's zones say where text may be, and go.
TEST_F(AutoZones, TextIsFoundWhereZonesAllowIt) {
  const testkit::ZoningPage drawn = std::move(testkit::DrawZoningPages(150)[1]);
  const testkit::ZonedPage page(drawn.page.image, 150);
  ASSERT_EQ(FindZones(), 0);
  const std::vector<Rect> columns = TextBoxes();
  ASSERT_EQ(columns.size(), 2u);

  ZonesRemoveAll();
  // The upper left quarter. As this zone allows text, the rest of the page is forbidden.
  const Rect upper_left = {0, 0, CurrentPage().width / 2, CurrentPage().height / 2};
  page.AddZone(upper_left);
  ASSERT_EQ(FindZones(), 0);
  for (const Rect& box : TextBoxes()) {
    // The 8 pixels leave room for edges that don't fall exactly on the limit.
    EXPECT_LE(box.right, upper_left.right + 8);
    EXPECT_LE(box.bottom, upper_left.bottom + 8);
  }
  EXPECT_FALSE(TextBoxes().empty());

  ZonesRemoveAll();
  // A blank zone alone forbids just its own area, so the other column must still be found.
  ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kBlank}}, RectList{columns[0]});
  ASSERT_EQ(FindZones(), 0);
  ASSERT_EQ(TextBoxes().size(), 1u);
  EXPECT_GE(TextBoxes()[0].left, columns[0].right);
}

// With more regions than there can be zones, coarser masks are tried, within the same area. Regions
// that lie too far apart for that leave no zones.
TEST_F(AutoZones, TooManyRegionsAreJoined) {
  // 60 by 60 makes 3600 regions. At a pitch of 6 cells, widening soon closes the gaps between
  // them; at 60 even all the steps together don't reach across.
  constexpr int kDpi = 100, kRegions = 60, kCell = 2;  // a cell of the label map in pixels
  for (const int pitch : {6, 60}) {
    const int side = kRegions * pitch;
    const testkit::ZonedPage zoned(Bitmap(side * kCell, side * kCell), kDpi);
    const PageRecord& page = CurrentPage();
    const auto resolution = WorkingResolutionOf(kDpi, kDpi);
    PrepBitmaps bitmaps(page, *resolution);
    // The text flag makes both text masks be traced, so both must exist, though the one for single
    // lines stays empty.
    bitmaps.text_mask = BitmapCloneBlank(bitmaps.solid_mask);
    bitmaps.text_line_mask = BitmapCloneBlank(bitmaps.solid_mask);
    for (int y = 0; y < side; y += pitch) {
      for (int x = 0; x < side; x += pitch) {
        RowsFillBox(bitmaps.text_mask, {x, y, x + 1, y + 1});
      }
    }
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    // Leaves the right eighth of the page out, though regions stand there as well. It shows
    // whether the limit still holds after a failed try.
    const Rect allowed = {0, 0, page.width * 7 / 8, page.height - 1};
    zoned.AddZone(allowed);
    const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
    const int result = AutoZoneClassesAndMasks(params, {.text = true}, bitmaps);
    const std::vector<Rect> boxes = TextBoxes();
    if (pitch == 6) {
      EXPECT_EQ(result, 0);
      ASSERT_EQ(boxes.size(), 1u);
      // Compared in cells, because a zone ends with a whole one. The page is 720 pixels wide and
      // the limit is 630, the first pixel of cell 315, so a box may end at 631.
      EXPECT_EQ(boxes[0].right / kCell, allowed.right / kCell);
    } else {
      EXPECT_EQ(result, Result(EngineError::kPreprocessingFailed));
      EXPECT_TRUE(boxes.empty());
    }
  }
}

}  // namespace
}  // namespace dorvane
