/*
 * Draws the same page of text for four cases, with marks down the left edge, down the right edge
 * or not at all, lays one zone over it and compares the side and class found after
 * MarginZonesReclassify with those expected. In the last case the zone begins to the right of the
 * marks, so they aren't its ink.
 */
#include "engine/prep/margin_zones.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/zones/zoning_labels.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// A page of text with or without a column of marks at one of its edges, in one zone.
struct Case {
  const char* name;
  int marks_at;  // column, 0 for none
  int zone_left;
  int zone_right;
  int margin_side;
};

TEST(MarginZones, MarksAlongTheEdgeAreNoText) {
  constexpr int kMargin = 18;
  std::string text;
  for (int i = 0; i < 60; ++i) text += "Some words of an ordinary page. ";
  const PageImage clean =
      testkit::DrawPage({.width = 400, .height = 400, .margin = 60}, {{.runs = {{text}}}}).image;
  const int width = clean.width, height = clean.height;
  const Case cases[] = {{"text alone", 0, 0, width - 1, 0},
                        {"marks left", 2, 0, width - 1, 1},
                        {"marks right", width - 20, 0, width - 1, 2},
                        {"marks beyond the zone", 2, 200, width - 1, 0}};
  for (const Case& c : cases) {
    PageImage image = clean;
    // A marks_at of 0 ends the loop at once, which leaves the first page clean. Each mark fills 18
    // columns and 26 rows, with 14 rows free before the next.
    for (int y = 20; c.marks_at != 0 && y < height - 40; y += 40) {
      image.Fill({c.marks_at, y, c.marks_at + 17, y + 25});
    }
    const testkit::ZonedPage page(image);
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    const int zone = page.AddZone({c.zone_left, 0, c.zone_right, height - 1});
    MarginZonesReclassify(0, kMargin);
    EXPECT_EQ(ZoneGetInt(zone, ZoneProperty::kMarginSide), c.margin_side) << c.name;
    EXPECT_EQ(ZoneGetClass(zone), c.margin_side != 0 ? ZoneClass::kBlank : ZoneClass::kText);
    ZoningLabelTableFree();
  }
}

}  // namespace
}  // namespace dorvane
