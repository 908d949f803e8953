// Pages that were scanned sideways, askew or in negative come out like others.
#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/api/acquisition.h"
#include "engine/api/recognition.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_skew.h"
#include "engine/prep/page_split.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/page_thumbnail.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using enum PrepOption;

constexpr PrepOption kZones = kFindZones | kFindPictures | kFindInverted;

// Gives each test one drawn page of two columns. Most tests spoil that page in some way, prepare
// it, and then ask whether the two columns are found again.
class PagePreparation : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    page_ = DrawColumns(300);
  }

  static testkit::TextPage DrawColumns(int dpi, double points = 14) {
    std::string text;
    for (int i = 0; i < 400; ++i) {
      // Multiples of 21 give the long word, the other multiples of 3 give "on paper", and the rest
      // give "words": 0 is long, 3 is "on paper", 4 is "words".
      text += i % 3 != 0 ? "words " : i % 7 != 0 ? "on paper " : "reasonably ";
    }
    return testkit::DrawPage({.width = 480, .height = 560, .margin = 40, .dpi = dpi},
                             {{.runs = {{text, {.points = points}}}, .columns = 2, .gutter = 30}});
  }

  // Removes the zones of the page before, so that a test can call it several times. A failed load
  // returns its own error and nothing is prepared.
  static int Prepare(const Bitmap& image, PrepOption options) {
    ZonesRemoveAll();
    const int loaded = testkit::LoadPage(image);
    return loaded != 0 ? loaded : D_Preprocess(static_cast<uint32_t>(options));
  }

  // Text zones hold all ink, and none of them lies in both columns.
  static void ExpectTwoColumns() {
    const Bitmap image = PageView(CurrentPage());
    // The middle of the ink and not of the page, because straightening and turning can leave
    // unequal margins at the sides.
    const int32_t middle = BitmapInkBounds(image).left + BitmapInkBounds(image).Width() / 2;
    int64_t ink = 0;
    int left = 0, right = 0;
    for (const int zone : ZoneWalk(ZoneClass::kText)) {
      const Rect box = ZoneGetBox(zone);
      EXPECT_TRUE(box.right < middle || box.left > middle) << box.left << " to " << box.right;
      ++(box.right < middle ? left : right);
      ink += RectCountInk(box, image);
    }
    EXPECT_GT(left, 0);
    EXPECT_GT(right, 0);
    // Compares without dividing: of 1000 ink pixels, 981 in zones pass and 980 fail. Ink under two
    // overlapping zones would count twice.
    EXPECT_GT(100 * ink, 98 * BitmapCountPixels(image));
  }

  testkit::TextPage page_;
};

TEST_F(PagePreparation, StraightensPages) {
  for (const double skew : {-9.0, -2.0, 0.0, 1.5, 5.0}) {
    SCOPED_TRACE(skew);
    const Bitmap image = testkit::BitmapFromPage(Worn(page_, {.skew = skew}, 1).image);
    ASSERT_EQ(Prepare(image, kZones | kDeskew), 0);
    PageSkew left;
    // Tells the skew that the page has now, after it was straightened, and not the angle that was
    // taken out. The skew of 0.0 checks that a straight page is left straight.
    ASSERT_EQ(PageSkewGet(left), 0);
    EXPECT_LE(std::abs(left.angle), 15);
    ExpectTwoColumns();
  }
}

TEST_F(PagePreparation, TurnsPagesOfVerticalText) {
  for (const double skew : {0.0, 3.0}) {
    const Bitmap image = testkit::BitmapFromPage(Worn(page_, {.skew = skew}, 1).image);
    for (const Bitmap& turned : {BitmapRotate90Cw(image), BitmapRotate90Ccw(image)}) {
      ASSERT_EQ(Prepare(turned, kZones | kDeskew | kTurnVertical), 0);
      // A page that was turned back has its width rounded up to whole words of 32 pixels: 2001
      // becomes 2032 / 32 * 32 = 2016.
      EXPECT_EQ(CurrentPage().width, (image.width() + 31) / 32 * 32);
      ExpectTwoColumns();
    }
    // The same options must leave an upright page as it is, so here the width has to match without
    // rounding.
    ASSERT_EQ(Prepare(image, kZones | kDeskew | kTurnVertical), 0);
    EXPECT_EQ(CurrentPage().width, image.width());
    ExpectTwoColumns();
  }
}

// As faxes have them.
TEST_F(PagePreparation, FindsColumnsInPixelsThatAreNotSquare) {
  const Bitmap image = testkit::BitmapFromPage(DrawColumns(400, 16).image);
  Bitmap narrow(image.width() / 2, image.height()), low(image.width(), image.height() / 2);
  // Each pixel of the result is black if either of its two sources is, so thin strokes survive the
  // halving.
  ASSERT_EQ(BitmapReduce(image, narrow, RasterOpCode::kOr), 0);
  ASSERT_EQ(BitmapHalveHeight(image, low, RasterOpCode::kOr), 0);
  // Halving the pixels along one axis halves the resolution of that axis only: 400 dots an inch
  // become 200 across for the narrow image and 200 down for the low one.
  for (const auto& [half, x, y] : {std::tuple{&narrow, 200, 400}, {&low, 400, 200}}) {
    SCOPED_TRACE(x);
    ZonesRemoveAll();
    ASSERT_EQ(testkit::LoadPage(*half, x, y), 0);
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(kZones)), 0);
    ExpectTwoColumns();
  }
}

TEST_F(PagePreparation, InvertsNegatives) {
  const Bitmap image = testkit::BitmapFromPage(page_.image);
  Bitmap negative = BitmapCloneBlank(image);
  RasterOp(image, negative, RasterOpCode::kNotCopy);
  ASSERT_EQ(Prepare(negative, kZones | kUninvert), 0);
  EXPECT_TRUE(BitmapEqual(PageView(CurrentPage()), image));
  ExpectTwoColumns();
  // kUninvert looks first whether the page is a negative, so a normal page passes unchanged.
  // kInvert below inverts whatever it is given.
  ASSERT_EQ(Prepare(image, kZones | kUninvert), 0);
  EXPECT_TRUE(BitmapEqual(PageView(CurrentPage()), image));
  ASSERT_EQ(Prepare(image, kInvert), 0);
  EXPECT_TRUE(BitmapEqual(PageView(CurrentPage()), negative));
}

TEST_F(PagePreparation, JoinsDots) {
  const Bitmap image = testkit::BitmapFromPage(testkit::PrintedInDots(page_.image, 5, 3));
  ASSERT_EQ(Prepare(image, kZones | kTestDotMatrix), 0);
  EXPECT_TRUE(DotMatrixFlag());
  ExpectTwoColumns();
  // The flag belongs to the page: after a dotted page has raised it, a page of solid strokes has
  // to take it back.
  ASSERT_EQ(Prepare(testkit::BitmapFromPage(page_.image), kZones | kTestDotMatrix), 0);
  EXPECT_FALSE(DotMatrixFlag());
}

TEST_F(PagePreparation, TurnsAsItIsTold) {
  const Bitmap image = testkit::BitmapFromPage(page_.image);
  ASSERT_EQ(Prepare(image, kNone), 0);
  const int64_t ink = BitmapCountPixels(image);
  // The turns add up, as each call works on the page that the last one left. Ink is compared and
  // not size, because a quarter turn swaps the sides and may add blank pixels.
  for (const PrepOption turn : {kTurnClockwise, kTurnCounter, kTurnHalf}) {
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(turn)), 0);
    EXPECT_EQ(BitmapCountPixels(PageView(CurrentPage())), ink);
  }
  const PageRecord before = CurrentPage();
  // Two quarter turns in opposite directions are refused as a pair, and the page keeps its shape.
  EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(kTurnClockwise | kTurnCounter)),
            Result(EngineError::kPreprocessingRefused));
  EXPECT_EQ(CurrentPage().width, before.width);
}

// Whether a page is coarse is found out anew when it is turned, but not if the host has said it.
TEST_F(PagePreparation, LeavesTheHostItsResolutionMode) {
  for (const bool by_host : {false, true}) {
    ASSERT_EQ(Prepare(testkit::BitmapFromPage(page_.image), kHeaderBand), 0);
    // The page has to be coarse before the turn, or the result after it would not show whether the
    // finding was renewed or kept.
    ASSERT_TRUE(PageIsCoarse());
    if (by_host) {
      ASSERT_EQ(
          SettingsSetList(PropertyRequests{{Setting::kResolutionMode, ResolutionMode::kCoarse}}),
          0);
    }
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(kTurnHalf)), 0);
    EXPECT_EQ(PageIsCoarse(), by_host);
  }
}

// What a call finds out holds until the page or the findings change. Then recognition looks anew.
TEST_F(PagePreparation, IsDoneWhereItIsMissing) {
  Bitmap image = testkit::BitmapFromPage(page_.image);
  // Draws the single rule across the page that the counts below refer to.
  RowsFillBox(image, {200, 60, image.width() - 200, 64});
  const auto rules = [] { return RuleLinesHorizontal().size(); };
  ASSERT_EQ(Prepare(image, kTurnHalf), 0);
  EXPECT_EQ(rules(), 0) << "nobody has asked for them";
  ASSERT_EQ(PrepareRecognitionPage(), 0);
  EXPECT_EQ(rules(), 1);

  // A complete preparation comes first, so that the count of 0 after the cancelled one shows that
  // a stopped call also drops what an earlier call had found.
  ASSERT_EQ(Prepare(image, kZones), 0);
  SetInteractionHook([](TraceStepCode) { EXPECT_EQ(StopRecognition(), 0); });
  EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(kZones)), Result(EngineError::kCancelled));
  // The hook has to go before the next call, which it would stop as well.
  SetInteractionHook(nullptr);
  EXPECT_EQ(rules(), 0);
  ASSERT_EQ(PrepareRecognitionPage(), 0) << "only one call was stopped";
  EXPECT_EQ(rules(), 1);

  // A page that lies on its side has no zones, but text.
  ASSERT_EQ(Prepare(BitmapRotate90Cw(image), kZones | kTestDirection), 0);
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 0);
  EXPECT_FALSE(PageZonedFlag());
}

// Each page of a spread has its own zones, and the memory of both goes with the image.
TEST_F(PagePreparation, CutsSpreadsInTwo) {
  const Bitmap single = testkit::BitmapFromPage(page_.image);
  // Puts the same page twice side by side, so both halves must pass the same checks.
  Bitmap spread(2 * single.width(), single.height());
  for (const int left : {0, single.width()}) {
    BitmapCopyRect(single, 0, 0, single.width(), single.height(), spread, left, 0);
  }
  ASSERT_EQ(Prepare(spread, kNone), 0);
  ASSERT_EQ(PageSplitAuto(), 0);
  // The switch returns the number of the page it changes to. The first page is current after the
  // split, so the answers are 2 and then 1.
  for (const int next : {2, 1}) {
    // The cut need not fall exactly in the middle, so each half may differ from the single page by
    // up to 64 pixels.
    EXPECT_NEAR(CurrentPage().width, single.width(), 64);
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(kZones)), 0);
    ExpectTwoColumns();
    ZonesRemoveAll();
    EXPECT_EQ(PageSplitSwitch(), next);
  }
  EXPECT_EQ(EndPage(), 0);
  // With the image gone there is no second page to change to, and the answer stays 1.
  EXPECT_EQ(PageSplitSwitch(), 1);
}

TEST_F(PagePreparation, IsThereForCallsOfTheirOwn) {
  std::vector<uint8_t> picture(64 * 64);
  // Without a page both calls are out of order, which is another error than the one for a page
  // without pixels in NeedsPixels.
  EXPECT_EQ(PageThumbnailGet({}, picture), Result(EngineError::kNotAllowed));
  EXPECT_EQ(PageRotateBy(100), Result(EngineError::kNotAllowed));
  ASSERT_EQ(Prepare(testkit::BitmapFromPage(page_.image), kNone), 0);
  EXPECT_EQ(PageThumbnailGet({}, picture), 64 * 64);
  EXPECT_NE(picture, std::vector<uint8_t>(64 * 64));

  PageSkew skew;
  for (const int32_t angle : {300, -300}) {
    ASSERT_EQ(PageRotateBy(angle), 0);
    ASSERT_EQ(PageSkewGet(skew), 0);
    // The turns add up on one page: after 300 the skew is near -300, and the turn by -300 brings
    // it back to 0.
    EXPECT_NEAR(skew.angle, angle > 0 ? -angle : 0, 10);
  }
  // The smallest int32_t is among them because its absolute value does not fit the type, so a
  // range check that negates it would overflow.
  for (const int32_t angle : {911, -911, std::numeric_limits<int32_t>::min()}) {
    EXPECT_EQ(PageRotateBy(angle), Result(EngineError::kBadArgument)) << angle;
  }
}

TEST_F(PagePreparation, NeedsPixels) {
  constexpr int kNoImage = Result(EngineError::kEmptyImage);
  EXPECT_EQ(PageSplitAuto(), kNoImage);
  // A row of 30,000 pixels takes 3750 bytes, so this is enough for five whole rows. With stored
  // set to 0 the load succeeds, yet the calls for pixels below find no image.
  const std::vector<uint8_t> data(20'000, 0x5A);
  ASSERT_EQ(D_ResetAcquisition({.x_resolution = 300,
                                .y_resolution = 300,
                                .rows = 1000,
                                .width = 30'000,
                                .stored = 0,
                                .source_stride = 3750}),
            0);
  testkit::Delivery stream(data);
  ASSERT_EQ(D_LoadImage(stream), 0);
  std::vector<uint8_t> picture(64 * 64);
  PageSkew skew;
  EXPECT_LT(PageThumbnailGet({}, picture), 0);
  EXPECT_EQ(PageSkewGet(skew), kNoImage);
  EXPECT_EQ(PageRotateBy(100), kNoImage);
  EXPECT_EQ(PageSplitAuto(), kNoImage);
  for (const PrepOption options : {kZones, kInvert, kTurnClockwise, kTurnHalf, kDotMatrix}) {
    EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(options)), kNoImage);
  }
}

TEST_F(PagePreparation, ManagesOddPages) {
  constexpr PrepOption kEverything = kZones | kTestDotMatrix | kTurnVertical | kDeskew | kUninvert |
                                     kTestResolution | kTestHeaderBand;
  // Single pixels, single rows and columns, and widths on and beside the borders of 32-pixel
  // words: 256 is exactly 8 words, while 33 is one word and one pixel.
  const std::pair<int, int> sizes[] = {{1, 1},   {1, 900},    {900, 1},   {33, 31},
                                       {130, 5}, {5000, 129}, {256, 256}, {700, 900}};
  std::vector<uint8_t> picture(64 * 64);
  for (const auto& [width, height] : sizes) {
    const Bitmap blank(width, height);
    Bitmap black = BitmapCloneBlank(blank);
    // Inverting a blank image gives one that is all ink.
    RasterOp(blank, black, RasterOpCode::kNotCopy);
    const Bitmap noise = testkit::RandomBitmap(width, height, 1, 30);
    // as_const makes the three pointers one type, without which the list could not be deduced.
    for (const Bitmap* image : {&blank, &std::as_const(black), &noise}) {
      for (const auto& [dpi, zone_form] : {std::pair{75, 1}, {300, 2}}) {
        SCOPED_TRACE(testing::Message() << width << " x " << height << " at " << dpi);
        ZonesRemoveAll();
        ASSERT_EQ(testkit::LoadPage(*image, dpi), 0);
        StatusSet(StatusWord::kZoneShapeForm, zone_form);
        EXPECT_GT(PageThumbnailGet({}, picture), 0);
        EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(kEverything)), 0);
        EXPECT_EQ(PageSplitAuto(), 0);
        // Goes on with the page that the split has left, so these calls also meet halves of odd
        // pages. Only their success is checked, not what they find.
        EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(kTurnHalf | kDotMatrix)), 0);
        EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(kTurnCounter | kEverything)), 0);
      }
    }
  }
}

// As images that don't know their resolution say.
TEST_F(PagePreparation, TakesOneDotAnInch) {
  for (const uint32_t ink : {0u, ~0u}) {
    Bitmap page(100, 60);
    // 100 pixels need (100 + 31) / 32 = 4 words. The fill also covers the 28 bits beyond the
    // width. At one dot an inch this page counts as 100 inches wide.
    for (int y = 0; y < page.height(); ++y) std::fill_n(page.Words(y), 4, ink);
    ASSERT_EQ(testkit::LoadPage(page, 1), 0);
    EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(
                  PrepOption::kFindZones | PrepOption::kFindPictures | PrepOption::kFindInverted)),
              0);
    EXPECT_EQ(EndPage(), 0);
  }
}

TEST_F(PagePreparation, EndsBeforeAnotherBegins) {
  ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(testkit::DrawText("Three tall trees").image)),
            0);
  // The lambda captures nothing, so its answer goes through a static. That outlives the test,
  // hence the assignment on each run.
  static int answer;
  answer = 0;
  // Asks for a recognition run from inside the preparation. The request is refused, and the
  // preparation still has to finish with its one text zone.
  SetInteractionHook([](TraceStepCode) { answer = D_ResetRecognition(1); });
  EXPECT_EQ(D_Preprocess(static_cast<uint32_t>(PrepOption::kFindZones)), 0);
  SetInteractionHook(nullptr);
  EXPECT_EQ(answer, Result(EngineError::kNotAllowed));
  EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
}

}  // namespace
}  // namespace dorvane
