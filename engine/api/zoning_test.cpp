// Automatic zoning as hosts ask for it, on drawn pages whose zones are known.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/api/acquisition.h"
#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/prep/page_split.h"
#include "engine/prep/prep_options.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_calls.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zoning_mask.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/zoning_pages.h"
#include "testkit/zoning_score.h"

namespace dorvane {
namespace {

using enum PrepOption;
using testkit::ZoningPage;

// The common request of these tests; a test that also needs turning, deskewing or joined dots adds
// its flags to it with |.
constexpr PrepOption kZoning =
    kFindZones | kTestResolution | PrepOption::kFindPictures | kFindInverted;

// Drawn once for all tests.
const std::vector<ZoningPage>& Pages(int dpi) {
  // The map outlives the calls, and its nodes stay where they are when another resolution is
  // added, so references handed out earlier remain valid.
  static std::map<int, std::vector<ZoningPage>> pages;
  // try_emplace adds an empty list only when the resolution is new and tells so, which makes one
  // lookup serve both cases.
  const auto [place, is_new] = pages.try_emplace(dpi);
  if (is_new) place->second = testkit::DrawZoningPages(dpi);
  return place->second;
}

// The tests share one engine page, and their usual order is Load, Preprocess, ExpectGoodZones.
// Scoring takes only the drawn page as its argument and compares it with the zones that the engine
// holds at that moment.
class Zoning : public testkit::ZoningTest {
 protected:
  // Ends the former page and drops its zones first, so that a test can load one image after
  // another in a loop. A failing ASSERT leaves only this function: the test is marked as failed,
  // but its next step still runs.
  static void Load(const Bitmap& image, int dpi, int y_resolution = 0) {
    EndPage();
    ZonesRemoveAll();
    ASSERT_EQ(testkit::LoadPage(image, dpi, y_resolution), 0);
  }
  static int Preprocess(PrepOption options) { return D_Preprocess(static_cast<uint32_t>(options)); }

  static void ExpectGoodZones(const ZoningPage& page) {
    // An EXPECT, so that one badly zoned page does not keep the pages behind it from being scored.
    const testkit::ZoningScore score = testkit::ScoreZones(page);
    EXPECT_TRUE(score.IsGood()) << page.name << ": " << score;
  }
};

TEST_F(Zoning, FindsTheZonesOfDrawnPages) {
  for (const int dpi : {100, 150, 300, 400}) {
    for (const ZoningPage& page : Pages(dpi)) {
      // At 400 dpi this single page is zoned; the other three resolutions take all of them.
      if (dpi == 400 && page.name != "headline over columns") continue;
      SCOPED_TRACE(page.name + ' ' + std::to_string(dpi));
      Load(testkit::BitmapFromPage(page.page.image), dpi);
      ASSERT_EQ(Preprocess(kZoning), 0);
      ExpectGoodZones(page);
    }
  }
}

// As a fax machine sends it in its coarse mode: every second row is missing.
ZoningPage Faxed(const ZoningPage& page) {
  // The copy brings along the name and the truth. Its image is then replaced by a blank one of
  // half the height, while `page` stays whole as the source of the rows.
  ZoningPage fax = page;
  testkit::PageImage& image = fax.page.image;
  image = testkit::PageImage(image.width, image.height / 2);
  // Row y comes from row 2 * y. An odd height loses its last row: 2201 rows make 1100, the last of
  // them taken from row 2198.
  for (int y = 0; y < image.height; ++y) {
    std::copy_n(page.page.image.Row(2 * y), image.stride, image.Row(y));
  }
  // The truth has to shrink with the image, and only downwards: a box from row 101 to 151 comes to
  // lie at 50 to 75, with its columns unchanged.
  const auto halve = [](Rect& box) { box = {box.left, box.top / 2, box.right, box.bottom / 2}; };
  for (testkit::TrueChar& character : fax.page.chars) halve(character.box);
  for (std::vector<Rect>* const boxes : {&fax.pictures, &fax.inverted}) {
    std::ranges::for_each(*boxes, halve);
  }
  return fax;
}

TEST_F(Zoning, FindsTheZonesOfFaxes) {
  for (const ZoningPage& drawn : Pages(204)) {
    if (drawn.name == "halftone in the text") continue;  // a screen too fine for 98 dots
    const ZoningPage page = Faxed(drawn);
    // The page is drawn with 204 dots an inch both ways, so half its rows make 102 an inch; they
    // are declared as 98, the figure of the coarse fax mode.
    Load(testkit::BitmapFromPage(page.page.image), 204, 98);
    ASSERT_EQ(Preprocess(kZoning), 0);
    ExpectGoodZones(page);
  }
}

TEST_F(Zoning, FindsTheZonesOfPagesWithTwiceAsManyRows) {
  // Drawn afresh instead of taken from Pages, because the boxes are changed below and those pages
  // are shared by all tests.
  ZoningPage page = std::move(testkit::DrawZoningPages()[3]);
  const testkit::PageImage& image = page.page.image;
  Bitmap tall(image.width, 2 * image.height);
  for (int y = 0; y < tall.height(); ++y) {
    // Rows 0 and 1 both come from source row 0, rows 2 and 3 from row 1. The byte count follows
    // from the width, as the strides of the two images may differ.
    std::copy_n(image.Row(y / 2), (image.width + 7) / 8, tall.Row(y));
  }
  // Zones are found in the doubled rows, so the true boxes must be counted in them too.
  for (testkit::TrueChar& character : page.page.chars) {
    character.box.top *= 2;
    character.box.bottom *= 2;
  }
  Load(tall, 300, 600);
  ASSERT_EQ(Preprocess(kZoning), 0);
  ExpectGoodZones(page);
}

// The page stands upright, is straight and black on white again before its zones are found.
TEST_F(Zoning, PutsThePageRightFirst) {
  // This undamaged page is the truth for every case: after preprocessing, the zones must fit it as
  // if the image had never been turned, inverted or skewed.
  const ZoningPage& page = Pages(150)[3];
  const Bitmap upright = testkit::BitmapFromPage(page.page.image);
  Bitmap inverted = BitmapCloneBlank(upright);
  RasterOp(upright, inverted, RasterOpCode::kNotCopy);
  const auto skewed = [&page](double degrees) {
    return testkit::BitmapFromPage(testkit::Worn(page, {.skew = degrees}, 1).page.image);
  };
  // Each kind of damage stands beside the options that are to undo it. The third case names no
  // direction of turning, so the engine has to find it out.
  const struct {
    const char* what;
    Bitmap image;
    PrepOption options;
  } cases[] = {
      {"turned left", BitmapRotate90Ccw(upright), kTurnClockwise},
      {"turned right", BitmapRotate90Cw(upright), kTurnCounter},
      {"turned left, not told", BitmapRotate90Ccw(upright), kTurnVertical | kDeskew},
      {"inverted", std::move(inverted), kUninvert},
      {"skewed by 9 degrees", skewed(9), kDeskew},
      {"skewed by -4 degrees", skewed(-4), kDeskew | kTestDirection},
  };
  for (const auto& [what, image, options] : cases) {
    SCOPED_TRACE(what);
    Load(image, 150);
    ASSERT_EQ(Preprocess(kZoning | options), 0);
    ExpectGoodZones(page);
  }
}

// Recognition only adds what it needs to read white text.
TEST_F(Zoning, KeepsItsFindingsForRecognition) {
  const auto page = std::ranges::find(Pages(150), "white on black", &ZoningPage::name);
  Load(testkit::BitmapFromPage(page->page.image), 150);
  ASSERT_EQ(Preprocess(kZoning), 0);
  // Both lists are taken by value, so that the state before recognition is still there to compare
  // with the one after it.
  const auto findings = [] {
    return std::pair(ZoneRectListCopy(kPictureTextZone), ZoneRectListCopy(kSolidRegionsZone));
  };
  const auto found = findings();
  ASSERT_EQ(PrepareRecognitionPage(), 0);
  EXPECT_EQ(findings(), found);
  ASSERT_NE(ZoningMaskGet(), nullptr);
  EXPECT_FALSE(BitmapIsEmpty(*ZoningMaskGet()));

  // The same where the host has drawn the zone.
  Load(testkit::BitmapFromPage(page->page.image), 150);
  // Zoning does not run on this second load. The only zone is the one made here on the white text,
  // with its inversion left for the engine to decide.
  const int zone = ZoneUpdate(kNewZone, {{ZoneProperty::kInversion, ZoneInversion::kToBeTested}},
                              RectList{page->inverted.front()});
  // The first run turns kToBeTested into 1. The second therefore starts from a settled answer, and
  // must keep it and still provide a mask with ink.
  for (int run = 0; run < 2; ++run) {
    ASSERT_EQ(PrepareRecognitionPage(), 0);
    EXPECT_EQ(ZoneGetInt(zone, ZoneProperty::kInversion), 1);
    ASSERT_NE(ZoningMaskGet(), nullptr);
    EXPECT_FALSE(BitmapIsEmpty(*ZoningMaskGet()));
  }
}

TEST_F(Zoning, JoinsTheDotsOfDotMatrixPrint) {
  const ZoningPage& page = Pages(300)[1];
  Load(testkit::BitmapFromPage(testkit::PrintedInDots(page.page.image, 5, 3)), 300);
  ASSERT_EQ(Preprocess(kZoning | kTestDotMatrix), 0);
  // Good zones alone would not tell whether the dots were recognised as such, hence the separate
  // look at the flag.
  EXPECT_TRUE(DotMatrixFlag());
  ExpectGoodZones(page);
}

// Two pages on one image are cut apart first, and each gets zones of its own.
TEST_F(Zoning, ZonesBothPagesOfASpread) {
  const testkit::PageImage &left = Pages(150)[0].page.image, &right = Pages(150)[1].page.image;
  // As high as the left page. A higher right page would be cut off at the bottom by the copy, and
  // a lower one leaves blank rows.
  Bitmap spread(left.width + right.width, left.height);
  const Bitmap left_image = testkit::BitmapFromPage(left),
               right_image = testkit::BitmapFromPage(right);
  BitmapCopyRect(left_image, 0, 0, left.width, left.height, spread, 0, 0);
  BitmapCopyRect(right_image, 0, 0, right.width, right.height, spread, left.width, 0);
  Load(spread, 150);
  ASSERT_EQ(PageSplitAuto(), 0);
  // The first half shown has one column of text, the other has two. Zones are removed before the
  // switch, so that none of the first half can enter the second count.
  for (const int columns : {1, 2}) {
    ASSERT_EQ(Preprocess(kZoning), 0);
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), columns);
    ZonesRemoveAll();
    PageSplitSwitch();
  }
}

// Frames go, and so do zones that held nothing else.
TEST_F(Zoning, ATickBoxTakesNoTextAlong) {
  testkit::TextPage text = testkit::DrawPage(
      {.width = 420, .height = 200, .margin = 20},
      {{.runs = {{"The river had been low all summer, and by the end of August the ferry lay on "
                  "the mud like a thing forgotten. People walked across."}}},
       {.runs = {{"I agree to the terms"}}, .left = 30, .top = 80}});
  // The second block is the label. The frame goes to its left: with the label at column 200 it
  // spans 140 to 175 and leaves 25 columns free.
  const Rect label = text.Boxes(&testkit::TrueChar::block)[1];
  const Rect box = {label.left - 60, label.top, label.left - 25, label.top + 35};
  // Filling the box and clearing it again 3 pixels further in leaves a frame 3 pixels thick.
  text.image.Fill(box, true);
  text.image.Fill(RectGrown(box, -3, -3), false);
  for (const ZoneShapeForm form : {ZoneShapeForm::kPolygon, ZoneShapeForm::kBoxes}) {
    SCOPED_TRACE(static_cast<int>(form));
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(form));
    Load(testkit::BitmapFromPage(text.image), 300);
    ASSERT_EQ(Preprocess(kZoning), 0);
    // Each printed line must meet exactly one text zone: 0 means that its text was lost with the
    // frame, 2 that zones overlap or cut the line apart.
    for (const Rect& line : text.Boxes(&testkit::TrueChar::line)) {
      int zones = 0;
      for (const int zone : ZoneWalk(ZoneClass::kText)) {
        zones += RectsOverlap(ZoneGetBox(zone), line);
      }
      EXPECT_EQ(zones, 1) << "at row " << line.top;
    }
  }
}

// A host may zone a page first, and then read a field of its own with a frame in it.
TEST_F(Zoning, LeavesThePageAsItIs) {
  testkit::TextPage text =
      testkit::DrawPage({.width = 420, .height = 200, .margin = 20},
                        {{.runs = {{"The river had been low all summer, and by the end of August "
                                    "the ferry lay on the mud like a thing forgotten."}}},
                         {.runs = {{"I agree to the terms"}}, .left = 30, .top = 80}});
  const Rect box = {90, 410, 130, 450};
  text.image.Fill(box, true);
  text.image.Fill(RectGrown(box, -3, -3), false);
  Load(testkit::BitmapFromPage(text.image), 300);
  const PageRecord& page = CurrentPage();
  // Copies all bytes from the first row to the address behind the last, padding included. The
  // addresses are asked for anew on each call.
  const auto image = [&page] { return std::vector<uint8_t>(page.Row(0), page.Row(page.height)); };
  const std::vector<uint8_t> before = image();
  ASSERT_EQ(Preprocess(kZoning), 0);
  EXPECT_EQ(image(), before);
}

// Its drawing order and its points, as the host sees them.
std::string PictureOfHost(int zone) {
  // Room for more points than these pictures need; the loop below takes their number from the
  // span, which the call receives by address.
  std::vector<Point> room(2000);
  std::span<Point> points(room);
  PropertyRequest order(ZoneProperty::kDrawingOrder);
  EXPECT_EQ(ZoneGetProperties(zone, {&order, 1}, nullptr, &points), zone);
  // A zone of order 3 whose first point is 300,300 gives a text that begins with "3 300,300", so
  // one comparison covers order, points and their sequence.
  std::string text = std::to_string(order.value);
  for (const auto& [x, y] : points) text += ' ' + std::to_string(x) + ',' + std::to_string(y);
  return text;
}

// However often the page is zoned, whatever text they lie on, and though one covers most of
// another.
TEST_F(Zoning, PicturesOfTheHostStayAsTheyAre) {
  for (const ZoneShapeForm form : {ZoneShapeForm::kPolygon, ZoneShapeForm::kBoxes}) {
    SCOPED_TRACE(static_cast<int>(form));
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(form));
    Load(testkit::BitmapFromPage(Pages(150)[0].page.image), 150);
    const auto add = [](int32_t order, EngineVector<Point> corners) {
      return CreateZone(
          kNewZone,
          {{ZoneProperty::kClass, ZoneClass::kPicture}, {ZoneProperty::kDrawingOrder, order}},
          std::move(corners));
    };
    const int square = add(3, {{300, 300}, {500, 300}, {500, 500}, {300, 500}});
    // The slanted side runs along x + y = 1100. The square's far corner adds up to 1000, so its
    // lower half, rows 400 to 500, lies wholly inside the triangle.
    const int triangle = add(1, {{200, 400}, {700, 400}, {200, 900}});
    const std::string first = PictureOfHost(square), second = PictureOfHost(triangle);
    // The second run meets the text zones that the first one left, besides the two pictures.
    for (int run = 0; run < 2; ++run) {
      ASSERT_EQ(Preprocess(kZoning), 0);
      EXPECT_GT(ZoneClassCount(ZoneClass::kText), 0);
      EXPECT_EQ(ZoneClassCount(ZoneClass::kPicture), 2);
      EXPECT_EQ(PictureOfHost(square), first);
      EXPECT_EQ(PictureOfHost(triangle), second);
    }
    // Moves the square by 10 columns and 20 rows and gives no properties. A run shape kept from
    // the earlier runs would still have the old box, which the last check would show.
    CreateZone(square, {}, EngineVector<Point>{{310, 320}, {510, 320}, {510, 520}, {310, 520}});
    ASSERT_EQ(Preprocess(kZoning), 0);
    RunShape built;
    EXPECT_EQ(ZoneGetRunShape(square, built).shape->box, ZoneGetBox(square)) << "moved meanwhile";
  }
}

TEST_F(Zoning, ColumnsStayInPiecesWithoutLayoutAnalysis) {
  const ZoningPage& page = Pages(150)[2];
  // Loads the page anew for each count, so neither depends on the other or on which is evaluated
  // first. ASSERT cannot stand in a lambda that returns a value, hence EXPECT.
  const auto count_zones = [&page](PrepOption options) {
    Load(testkit::BitmapFromPage(page.page.image), 150);
    EXPECT_EQ(Preprocess(options), 0);
    return ZoneClassCount(ZoneClass::kText);
  };
  EXPECT_GT(count_zones(kZoning | kSkipLayout), count_zones(kZoning));
}

// Whatever comes in, zoning ends quickly and leaves the engine ready to read.
TEST_F(Zoning, TakesAnyImage) {
  const auto black = [](int width, int height) {
    Bitmap image(width, height);
    for (int y = 0; y < height; ++y) BitSpanSet(image.Row(y), 0, width - 1);
    return image;
  };
  // Only the presence of the variable counts, not its value; it makes the sides of the larger
  // images four times as long.
  const int size = std::getenv("DORVANE_LONG") != nullptr ? 1000 : 250;
  const std::pair<const char*, Bitmap> cases[] = {
      {"blank", Bitmap(size, size * 2)},
      {"black", black(size, size * 2)},
      {"one pixel", black(1, 1)},
      {"a row", black(20000, 1)},
      {"a column", black(1, 20000)},
      {"noise", testkit::RandomBitmap(size, size, 1, 50)},
      {"thin noise", testkit::RandomBitmap(size, size, 2, 3)},
  };
  for (const auto& [what, image] : cases) {
    for (const int dpi : {100, 600}) {
      SCOPED_TRACE(std::string(what) + ' ' + std::to_string(dpi));
      Load(image, dpi);
      const PrepOption all =
          kZoning | kTurnVertical | kDeskew | kUninvert | kTestDotMatrix | kTestHeaderBand;
      EXPECT_EQ(Preprocess(kZoning), 0);
      // Runs on the page as the first call left it, without loading again, so repeated
      // preprocessing is covered as well.
      EXPECT_EQ(Preprocess(all), 0);
      EXPECT_FALSE(StateHasAny(EngineState::kPreprocessing));
    }
  }
}

}  // namespace
}  // namespace dorvane
