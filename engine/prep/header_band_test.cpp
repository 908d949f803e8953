/*
 * Draws a fax page with a header line, a bar and a paragraph, runs the preprocessing on it, and
 * checks that a header shows both in the row band and as one separate zone. The cases differ from
 * the default fax in a measure or two. The form of zones is a status word that outlasts the test,
 * so it's set to boxes before the loop and put back to polygons at the end.
 */
#include "engine/prep/header_band.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/prep/preprocessing.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int kDpi = 200;

struct FaxPage {
  double header_top = 6;  // in points, as the bar
  double bar = 22;        // 0: none
  double bar_length = 560;
};

testkit::PageImage DrawFax(const FaxPage& fax) {
  std::string text;
  for (int i = 0; i < 12; ++i) text += "We confirm the delivery of the goods that you ordered. ";
  testkit::TextPage page =
      testkit::DrawPage({.width = 595, .height = 420, .margin = 0, .dpi = kDpi},
                        {{.runs = {{"FROM: HARBOUR OFFICE   12 MAY 1994  10:41   PAGE 1"}},
                          .left = 40,
                          .top = fax.header_top,
                          .width = 500,
                          .height = 12},
                         {.runs = {{text}}, .left = 70, .top = 120, .width = 440, .height = 200}});
  // Cuts off fractions: 22 points at 200 dots per inch become 61 pixels.
  const auto pixels = [](double points) { return static_cast<int32_t>(points * kDpi / 72); };
  if (fax.bar > 0) {
    page.image.Fill(
        {pixels(10), pixels(fax.bar), pixels(10 + fax.bar_length), pixels(fax.bar) + 3});
  }
  return page.image;
}

int SeparateZones() {
  int count = 0;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    count += ZoneGetType(zone) == ZoneType::kSeparate;
  }
  return count;
}

// A line above a long bar at the top of the page is a header: it's left out of the text below, and
// has a zone of its own.
TEST(HeaderBand, IsFoundAboveABar) {
  // The default bar covers 560 of 595 points, well over the eight tenths of the width that the
  // search asks for; at 300 points it's about half. The default header begins about 0.08 inch
  // down, one at 60 points 0.83 inch.
  const struct {
    const char* what;
    FaxPage fax;
    bool has_header;
  } cases[] = {
      {"header", {}, true},
      {"no bar", {.bar = 0}, false},
      {"short bar", {.bar_length = 300}, false},
      {"too far down", {.header_top = 60, .bar = 80}, false},
  };
  SettingsDefaults();
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  for (const auto& [what, fax, has_header] : cases) {
    SCOPED_TRACE(what);
    PrepAcquisitionReset();
    const testkit::ZonedPage page(DrawFax(fax), kDpi);
    ASSERT_EQ(PreprocessWorker(PrepOption::kFindZones | PrepOption::kHeaderBand), 0);
    EXPECT_EQ(RowBandGetTop() > 0, has_header);
    EXPECT_EQ(SeparateZones(), has_header ? 1 : 0);
    PrepPageDataFree();
  }
  PrepAcquisitionReset();
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kPolygon));
}

}  // namespace
}  // namespace dorvane
