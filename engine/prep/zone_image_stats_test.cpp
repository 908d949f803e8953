/*
 * Draws pages with known print, puts zones on them and checks what is measured. Each test goes
 * through Measure, which resets the label table and reduces the page before it measures the zones.
 * The fixture puts back the line total and frees the label table after each test.
 */
#include "engine/prep/zone_image_stats.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <utility>

#include "engine/zones/zoning_labels.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// Two columns of twelve lines each.
struct Sample {
  explicit Sample(int dpi, const testkit::TextStyle& style = {}) {
    std::string text;
    for (int i = 0; i < 40; ++i) text += "Some words of an ordinary page. ";
    const testkit::TextBlock block = {.runs = {{text, style}}, .height = 146, .columns = 2};
    image =
        testkit::DrawPage({.width = 500, .height = 300, .margin = 20, .dpi = dpi}, {block}).image;
    box = image.InkBox();
  }

  PageImage image;
  Rect box;
};

// Measures zones as automatic zoning does: the page has half the rows of the working resolution's
// map, and an eighth of its columns.
void Measure(const Bitmap& page) {
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  const ReductionShifts shifts = {ZoningShiftX(0), ZoningShiftY(2)};
  // The extra column and row take the pixels left over when the size is no multiple of the step.
  Bitmap reduced((page.width() >> shifts.x) + 1, (page.height() >> shifts.y) + 1);
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) {
      if (BitmapGetPixel(page, x, y)) {
        // One black pixel is enough to make its reduced pixel black, so thin strokes survive.
        BitSpanSet(reduced.Row(y >> shifts.y), x >> shifts.x, x >> shifts.x);
      }
    }
  }
  ZoneImageStatsMeasure(reduced, shifts);
}

class ZoneStats : public testing::Test {
 protected:
  ~ZoneStats() override {
    ZoneImageStatsReset();
    ZoningLabelTableFree();
  }
};

TEST_F(ZoneStats, LinesAreCountedAtAnyResolution) {
  for (const int dpi : {100, 200, 300, 400, 600}) {
    const Sample sample(dpi);
    const testkit::ZonedPage page(sample.image, dpi);
    const int zone = page.AddZone(sample.box);
    // A zone with a rule's type must be passed over, so it gets no stats and the total equals the
    // text zone's count.
    const int rule = ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kHorizontalRule}},
                                RectList{{0, 0, 9, 9}});
    Measure(testkit::BitmapFromPage(sample.image));
    const ZoneImageStats* const stats = ZoneImageStatsOf(zone);
    ASSERT_NE(stats, nullptr);
    EXPECT_EQ(stats->line_count, 12) << dpi;
    EXPECT_EQ(ZoneImageStatTotal(), stats->line_count);
    // Heights are compared in points, 72 to the inch, so one bound serves all resolutions: 6 to 12
    // points are 25 to 50 rows at 300 dots per inch.
    EXPECT_NEAR(stats->line_height * 72.0 / dpi, 9, 3) << dpi;
    EXPECT_NEAR(stats->run_length * 72.0 / dpi, 1, 0.6) << dpi;
    EXPECT_EQ(ZoneImageStatsOf(rule), nullptr);
  }
  ZoneImageStatsReset();
  EXPECT_EQ(ZoneImageStatTotal(), -1);
}

TEST_F(ZoneStats, WhiteTextOnBlackMeasuresAsItsOpposite) {
  const Sample sample(300);
  std::optional<ZoneImageStats> plain;
  for (const ZoneInversion inversion : {ZoneInversion::kNormal, ZoneInversion::kWhiteOnBlack}) {
    PageImage image = sample.image;
    if (inversion == ZoneInversion::kWhiteOnBlack) {
      // Pixels and the zone's inversion are changed together, so the white runs measured here are
      // the black ones of the first round.
      for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) image.Set(x, y, !image.Get(x, y));
      }
    }
    const testkit::ZonedPage page(image);
    const int zone = page.AddZone(sample.box);
    ZoneSetInt(zone, ZoneProperty::kInversion, inversion);
    Measure(testkit::BitmapFromPage(image));
    const ZoneImageStats& stats = *ZoneImageStatsOf(zone);
    if (!plain) plain = stats;
    EXPECT_EQ(stats.run_length, plain->run_length);
  }
}

TEST_F(ZoneStats, ItalicsHaveSlantedEdges) {
  const auto measure = [](const testkit::TextStyle& style) {
    const Sample sample(300, style);
    const testkit::ZonedPage page(sample.image);
    const int zone = page.AddZone(sample.box);
    Measure(testkit::BitmapFromPage(sample.image));
    return *ZoneImageStatsOf(zone);
  };
  const ZoneImageStats upright = measure({}), italic = measure({.slant = 0.2});
  EXPECT_LT(upright.texture_ratio, 20);
  EXPECT_GT(italic.texture_ratio, 80);
  // With a ratio below 20 the distance in the score is at most 210 / 31, about 6.8, so seven ends
  // are enough for 50.
  EXPECT_GE(upright.texture_score, 50);
}

TEST_F(ZoneStats, StrokesAreMeasuredToAPartOfAPixel) {
  for (const int width : {3, 4, 5, 6, 7}) {
    PageImage image(640, 320);
    for (int x = 20; x < 600; x += 40) {  // every other stroke is a pixel thicker
      image.Fill({x, 20, x + width - 1, 299});
      image.Fill({x + 20, 20, x + 20 + width, 299});
    }
    const testkit::ZonedPage page(image);
    const int zone = page.AddPageZone();
    Measure(testkit::BitmapFromPage(image));
    // Strokes of two widths occur equally often, so the mean lies halfway: 3 and 4 pixels give 350
    // hundredths. A whole-pixel median could not show this.
    EXPECT_NEAR(ZoneImageStatsOf(zone)->stroke_width, 100 * width + 50, 5) << width;
  }
}

TEST_F(ZoneStats, AnyResolutionAndBlankZonesWillDo) {
  // The first three pairs and the last reach the different rows of EdgeRowsFor. For 300 by 150
  // there are none, as a fine page must have square pixels, and its texture stays 0.
  for (const auto& [x_resolution, y_resolution] :
       {std::pair(200, 100), {100, 200}, {72, 72}, {300, 150}, {1200, 1200}}) {
    const testkit::ZonedPage page(Bitmap(400, 400));
    CurrentPage().x_resolution = x_resolution;
    CurrentPage().y_resolution = y_resolution;
    const int zone = page.AddPageZone();
    Measure(Bitmap(400, 400));
    // In a blank zone no column crosses a line, and there are no edges whose ends could count.
    EXPECT_EQ(ZoneImageStatsOf(zone)->line_count, 0);
    EXPECT_EQ(ZoneImageStatsOf(zone)->texture_count, 0);
  }
}

}  // namespace
}  // namespace dorvane
