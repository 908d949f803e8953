#include "engine/prep/margin_zones.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/zones/zoning_labels.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// Ordinary text, 400 points wide and high.
PageImage TextPage(double margin) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "Some words of an ordinary page. ";
  return testkit::DrawPage({.width = 400, .height = 400, .margin = margin}, {{.runs = {{text}}}})
      .image;
}

class MarginZones : public testing::Test {
 protected:
  ~MarginZones() override { ZoningLabelTableFree(); }

  static constexpr int kMargin = 18;
};

// A column of marks at one of the page's edges, in a zone beside that of the text.
TEST_F(MarginZones, MarksAlongTheEdgeAreNoText) {
  const PageImage clean = TextPage(60);
  const int width = clean.width, height = clean.height;
  constexpr int kZoneWidth = 700;
  const struct {
    const char* name;
    int marks_at;  // column, 0 for none
    int zone_left;
    int margin_side;
  } cases[] = {{"text alone", 0, 0, 0},
               {"marks left", 2, 0, 1},
               {"marks right", width - 20, width - kZoneWidth, 2},
               {"marks beyond the zone", 2, 200, 0}};
  for (const auto& c : cases) {
    PageImage image = clean;
    for (int y = 20; c.marks_at != 0 && y < height - 40; y += 40) {
      image.Fill({c.marks_at, y, c.marks_at + 17, y + 25});
    }
    const testkit::ZonedPage page(image);
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    const int zone = page.AddZone({c.zone_left, 0, c.zone_left + kZoneWidth - 1, height - 1});
    const bool is_left = c.zone_left < width / 2;
    const int text = page.AddZone({is_left ? c.zone_left + kZoneWidth : 0, 0,
                                   is_left ? width - 1 : c.zone_left - 1, height - 1});
    MarginZonesReclassify(0, kMargin);
    EXPECT_EQ(ZoneGetInt(zone, ZoneProperty::kMarginSide), c.margin_side) << c.name;
    EXPECT_EQ(ZoneGetClass(zone), c.margin_side != 0 ? ZoneClass::kBlank : ZoneClass::kText);
    EXPECT_EQ(ZoneGetClass(text), ZoneClass::kText) << c.name;
  }
}

TEST_F(MarginZones, TextStaysOnPagesThatWereCutTight) {
  const PageImage image = TextPage(2);
  const testkit::ZonedPage page(image);
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  const int zone = page.AddZone({0, 0, image.width - 1, image.height - 1});
  MarginZonesReclassify(0, kMargin);
  EXPECT_EQ(ZoneGetClass(zone), ZoneClass::kText);
}

}  // namespace
}  // namespace dorvane
