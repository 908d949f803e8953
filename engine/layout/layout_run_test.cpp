#include "engine/layout/layout_run.h"

#include <gtest/gtest.h>

#include "engine/layout/zone_table_backend.h"
#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(BorderNoise, TextOfTheNextPageGoes) {
  constexpr char kText[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across with their shoes in their hands. Nobody paid, nobody "
      "asked, and old Marten sat on the landing and counted them all the same.";
  ZoneLayoutInit();
  const testkit::TextPage spread = testkit::DrawPage(
      {.width = 400, .height = 140, .margin = 10},
      {{.runs = {{kText}}, .width = 170}, {.runs = {{kText}}, .left = 200, .width = 170}});
  const Rect page = spread.image.InkBox(), next_page = spread.Boxes(&testkit::TrueChar::block)[1];
  constexpr int kStrip = 160;
  for (const bool is_cut : {true, false}) {
    // A narrow column that ends before the edge looks the same from afar.
    testkit::PageImage image = spread.image;
    image.Fill({next_page.left + kStrip, 0, image.width - 1, image.height - 1}, false);
    const int32_t end = next_page.left + kStrip - 1 + (is_cut ? 0 : 30);
    const testkit::ZonedPage scan(image.Crop({0, 0, end, image.height - 1}));
    const int text = scan.AddZone({page.left, page.top, next_page.left - 40, page.bottom});
    const int strip = scan.AddZone({next_page.left, page.top, end, page.bottom});
    ZonesDropBorderNoise();
    EXPECT_EQ(ZoneGetClass(text), ZoneClass::kText);
    EXPECT_EQ(ZoneGetClass(strip), is_cut ? ZoneClass::kBlank : ZoneClass::kText);
  }
}

}  // namespace
}  // namespace dorvane
