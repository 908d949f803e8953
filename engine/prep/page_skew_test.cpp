/*
 * Checks measuring and turning on drawn pages of text with a known tilt, by way of the status
 * words that AutoDeskew fills. These words, the settings and the measured flag are global, so the
 * fixture resets them before and after a test, and tests that go through several pages reset them
 * in between.
 */
#include "engine/prep/page_skew.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "testkit/failing_heap.h"
#include "testkit/page_origins.h"
#include "testkit/text_like_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// About 91 units, so a tilt of 2 degrees is 182.
constexpr double kUnitsPerDegree = 32768 / 360.0;

// Lines of text that fall to the right by so many degrees.
testkit::ZonedPage SkewedPage(double degrees, int width = 1200, int height = 1600) {
  const testkit::PackedImage text = testkit::TextLikePage(width, height, degrees);
  Bitmap page(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (text.Get(x, y)) BitSpanSet(page.Row(y), x, x);
    }
  }
  return testkit::ZonedPage(std::move(page));
}

class PageSkewTest : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    SkewStateReset();
    StatusSet(StatusWord::kPageRotation, 0);
  }
  void TearDown() override { SetUp(); }
};

TEST_F(PageSkewTest, IsMeasuredOnceAndLeftAlone) {
  {
    const testkit::ZonedPage page = SkewedPage(2);
    EXPECT_EQ(AutoDeskew(Deskew::kMeasureOnly), 0);
    // The lines fall to the right, so the page has to go back counterclockwise: about -182.
    EXPECT_NEAR(StatusGet(StatusWord::kPageSkew), -2 * kUnitsPerDegree, 10);
    EXPECT_EQ(StatusGet(StatusWord::kSkewToCorrect), StatusGet(StatusWord::kPageSkew));
    EXPECT_GT(StatusGet(StatusWord::kSkewConfidence), 0);
    EXPECT_EQ(StatusGet(StatusWord::kPageRotation), 0);
  }
  const testkit::ZonedPage other = SkewedPage(0);
  // The flag is still set from the first page, so this measures nothing and the old angle stays
  // until the reset.
  AutoDeskew(Deskew::kMeasureOnly);
  EXPECT_NE(StatusGet(StatusWord::kPageSkew), 0);
  SkewStateReset();
  AutoDeskew(Deskew::kMeasureOnly);
  EXPECT_NEAR(StatusGet(StatusWord::kPageSkew), 0, 5);
}

// What the page shows itself counts more.
TEST_F(PageSkewTest, MayBeKnownWhereThePageShowsNone) {
  // A level page takes over the expected 455 units, a tilted one keeps its own -182.
  for (const int degrees : {0, 2}) {
    constexpr int32_t kExpected = 5 * kUnitsPerDegree;
    SetUp();
    const testkit::ZonedPage page = SkewedPage(degrees);
    PageSkewExpect(kExpected);
    AutoDeskew(Deskew::kMeasureOnly);
    EXPECT_NEAR(StatusGet(StatusWord::kSkewToCorrect),
                degrees == 0 ? kExpected : -2 * kUnitsPerDegree, 10);
  }
}

TEST_F(PageSkewTest, IsCorrectedWhereItIsLargeEnough) {
  struct Case {
    double degrees;
    bool keeps_layout;
    int turned;
  };
  // 0.9 degrees are about 82 units: too few for the coarse limit, which holds when the layout
  // setting is 0, but enough for the finer one. 0.3 degrees, 27 units, fall short of that too.
  for (const Case& c : {Case{2, false, 1}, {0.9, false, 0}, {0.9, true, 1}, {0.3, true, 0}}) {
    SCOPED_TRACE(c.degrees);
    SetUp();
    SettingSet(Setting::kDocumentLayout, c.keeps_layout);
    const testkit::ZonedPage page = SkewedPage(c.degrees);
    const Bitmap before = BitmapClone(PageView(CurrentPage()));
    EXPECT_EQ(AutoDeskew(Deskew::kAllowed), c.turned);
    if (c.turned == 0) continue;
    EXPECT_EQ(testkit::StrayPixels(CurrentPage(), before, 1), 0);
    EXPECT_EQ(StatusGet(StatusWord::kPageRotation), StatusGet(StatusWord::kPageSkew));
    EXPECT_EQ(StatusGet(StatusWord::kSkewToCorrect), 0);
    // Without the reset AutoDeskew would not look at the turned page.
    SkewStateReset();
    AutoDeskew(Deskew::kMeasureOnly);
    EXPECT_NEAR(StatusGet(StatusWord::kPageSkew), 0, 10);
  }
}

TEST_F(PageSkewTest, StaysWhenThePageCannotBeTurned) {
  const testkit::ZonedPage page = SkewedPage(2);
  AutoDeskew(Deskew::kMeasureOnly);
  const Bitmap before = BitmapClone(PageView(CurrentPage()));
  const int32_t skew = StatusGet(StatusWord::kSkewToCorrect);
  {
    const testkit::FailingHeap heap(1);
    EXPECT_EQ(AutoDeskew(Deskew::kAllowed), -1);
  }
  EXPECT_TRUE(BitmapEqual(PageView(CurrentPage()), before));
  EXPECT_EQ(StatusGet(StatusWord::kSkewToCorrect), skew);
  EXPECT_EQ(StatusGet(StatusWord::kPageRotation), 0);
  // The failed turn left the angle pending, so this one needs no new measurement.
  EXPECT_EQ(AutoDeskew(Deskew::kAllowed), 1);
}

TEST_F(PageSkewTest, OfASmallPageIsNotKnown) {
  // 100 rows are under the 128 that PageSkewDetect asks for, so even 5 degrees read as zero.
  const testkit::ZonedPage page = SkewedPage(5, 1200, 100);
  EXPECT_EQ(AutoDeskew(Deskew::kAllowed), 0);
  EXPECT_EQ(StatusGet(StatusWord::kPageSkew), 0);
  EXPECT_EQ(StatusGet(StatusWord::kSkewConfidence), 0);
}

}  // namespace
}  // namespace dorvane
