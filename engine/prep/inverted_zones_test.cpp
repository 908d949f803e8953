/*
 * Puts text zones on a drawn page with a white heading on black and checks what detecting and
 * restoring make of them, once with polygons and once with boxes. The fixture draws the page, sets
 * the form of zone shapes, resets the label table and reduces the page to ink_ and blocks_, which
 * detection takes as its input. Each test then adds its own zones.
 */
#include "engine/prep/inverted_zones.h"

#include <gtest/gtest.h>

#include "engine/bitmap/shape_drawing.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// Its edges lie on multiples of 16 (80, 880 and 240, counting the last pixel in), so it fills
// whole cells at shifts of 3 and 4 and comes back from them unchanged.
constexpr Rect kBlock = {80, 80, 879, 239};

// A page with a heading of white letters on a black block, and a line of black text beside it.
PageImage DrawHeading() {
  const PageImage text = testkit::DrawText("Some white heading", {.points = 20}).image;
  const PageImage plain = testkit::DrawText("and black text", {.points = 20}).image;
  PageImage page(1600, 400);
  page.Fill(kBlock);
  const auto draw = [&page](const PageImage& from, int x0, int y0, bool ink) {
    for (int y = 0; y < from.height; ++y) {
      for (int x = 0; x < from.width; ++x) {
        if (from.Get(x, y)) page.Set(x0 + x, y0 + y, ink);
      }
    }
  };
  draw(text, 120, 80, false);
  draw(plain, 900, 80, true);
  return page;
}

class InvertedZones : public testing::TestWithParam<ZoneShapeForm> {
 protected:
  InvertedZones() : image_(DrawHeading()), page_(image_) {
    // Set before there are zones, as AddCandidate makes outlines of this form.
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(GetParam()));
    EXPECT_EQ(ZoningLabelTableReset(), 0);
    ink_ = Bitmap(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
    for (int y = 0; y < image_.height; ++y) {
      for (int x = 0; x < image_.width; ++x) {
        // One black pixel among the 64 of a cell makes the cell black, so thin white strokes may
        // vanish from ink_.
        if (image_.Get(x, y)) BitSpanSet(ink_.Row(y >> 3), x >> 3, x >> 3);
      }
    }
    blocks_ = BitmapCloneBlank(ink_);
    RectDraw(kBlock, blocks_, {.x_shift = -3, .y_shift = -3});
  }
  ~InvertedZones() override {
    ZoningLabelTableFree();
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }

  int AddCandidate(const Rect& box) {
    ZoneOutline outline = RectList{box};
    if (GetParam() == ZoneShapeForm::kPolygon) {
      outline = EngineVector<Point>{{box.left, box.top},
                                    {box.right, box.top},
                                    {box.right, box.bottom},
                                    {box.left, box.bottom}};
    }
    return ZoneUpdate(kNewZone, {{ZoneProperty::kInversion, ZoneInversion::kToBeTested}},
                      std::move(outline));
  }
  static ZoneInversion InversionOf(int zone) {
    return static_cast<ZoneInversion>(ZoneGetInt(zone, ZoneProperty::kInversion));
  }

  // Declared before page_, which is made from it. It stays as drawn, to be compared with the page
  // once that has been inverted.
  PageImage image_;
  testkit::ZonedPage page_;
  Bitmap ink_, blocks_;
};

TEST_P(InvertedZones, ADarkBlockBecomesTheZone) {
  const int heading = AddCandidate({40, 40, 890, 300});
  // Begins in cell 111, right of the block's last cell 109. With no dark ink in its box it isn't
  // decided on and keeps kToBeTested.
  const int elsewhere = AddCandidate({890, 40, 1500, 300});
  InvertedZonesDetect(blocks_, ink_);
  EXPECT_EQ(InversionOf(heading), ZoneInversion::kWhiteOnBlack);
  EXPECT_EQ(InversionOf(elsewhere), ZoneInversion::kToBeTested);
  EXPECT_TRUE(BitmapIsEmpty(blocks_));
  RunShape built;
  const ZoneShape shape = ZoneGetRunShape(heading, built);
  const Rect box = shape.shape->box;
  // Rows may be reduced, columns are the page's: with a row_shift of 3, rows 10 to 29 stand for 80
  // to 239.
  EXPECT_EQ((Rect{box.left, box.top << shape.row_shift, box.right,
                  ((box.bottom + 1) << shape.row_shift) - 1}),
            kBlock);
}

TEST_P(InvertedZones, ABlockBesideBlackTextStaysInItsZone) {
  const int zone = AddCandidate({40, 40, 1500, 300});
  InvertedZonesDetect(blocks_, ink_);
  // Normal, and no longer to be tested: enough ink is dark for the zone to be looked at closely,
  // but the black text rules it out.
  EXPECT_EQ(InversionOf(zone), ZoneInversion::kNormal);
  EXPECT_FALSE(BitmapIsEmpty(blocks_));
}

TEST_P(InvertedZones, ThePageIsTurnedBackUnderThem) {
  const int zone = AddCandidate(kBlock);
  // Set by hand, so that restoring is tested without detection.
  ZoneSetInt(zone, ZoneProperty::kInversion, ZoneInversion::kWhiteOnBlack);
  InvertedZonesRestore();
  EXPECT_EQ(InversionOf(zone), ZoneInversion::kNormal);
  const PageRecord& page = CurrentPage();
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      const bool is_inside =
          x >= kBlock.left && x <= kBlock.right && y >= kBlock.top && y <= kBlock.bottom;
      // Comparing with != flips the expected pixel inside the block and leaves it as drawn
      // outside.
      ASSERT_EQ(BitRowTest(page.Row(y), x), image_.Get(x, y) != is_inside) << x << "," << y;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Forms, InvertedZones,
                         testing::Values(ZoneShapeForm::kPolygon, ZoneShapeForm::kBoxes));

}  // namespace
}  // namespace dorvane
