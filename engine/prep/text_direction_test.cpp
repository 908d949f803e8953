/*
 * Pages of drawn text or plain rectangles go through TextDirectionTest, and in two of the tests
 * again after a quarter turn, which must turn the answer too. The answer also lands in a status
 * word that outlives the call, so each test ends by setting it back to 0.
 */
#include "engine/prep/text_direction.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/runtime/status.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

int32_t Known() {
  return StatusGet(StatusWord::kTextDirection);
}

// Text reduced by 4 as page preparation sees it.
Bitmap Level1(double points, double skew) {
  std::string text;
  for (int i = 0; i < 200; ++i) text += "Ordinary words fill these lines. ";
  const testkit::TextPage page = testkit::Worn(
      testkit::DrawPage({.width = 400, .height = 300}, {{.runs = {{text, {.points = points}}}}}),
      {.skew = skew}, 1);
  const Bitmap image = testkit::BitmapFromPage(page.image);
  // Both sides are rounded up to multiples of 32, 401 to 416 for instance, so that a quarter of
  // them is a whole number.
  Bitmap copy((image.width() + 31) / 32 * 32, (image.height() + 31) / 32 * 32);
  BitmapCopyRect(image, 0, 0, image.width(), image.height(), copy, 0, 0);
  Bitmap level1(copy.width() / 4, copy.height() / 4);
  BitmapScaleXY(copy, level1, 1, 1);
  return level1;
}

TEST(TextDirection, IsSeenInHowLettersJoin) {
  StatusSet(StatusWord::kTextDirection, 0);
  EXPECT_EQ(TextDirectionTest(Bitmap(640, 480)), TextDirection::kHorizontal);
  // A page without ink answers before the status is set, so the 0 from above must still be there.
  EXPECT_EQ(Known(), 0);
  for (const double points : {8, 12, 16}) {
    for (const double skew : {0, 3}) {
      SCOPED_TRACE(testing::Message() << points << " points, " << skew << " degrees");
      const Bitmap text = Level1(points, skew);
      EXPECT_EQ(TextDirectionTest(text), TextDirection::kHorizontal);
      EXPECT_EQ(Known(), 1);
      EXPECT_EQ(TextDirectionTest(BitmapRotate90Cw(text)), TextDirection::kVertical);
      EXPECT_EQ(Known(), -1);
    }
  }
  StatusSet(StatusWord::kTextDirection, 0);
}

// Their tails end 2 pixels above it, and letters of a line stand 3 apart.
TEST(TextDirection, IsNotSeenInAFewLettersThatTouchTheNextLine) {
  testkit::PageImage page(640, 480);
  for (int top = 10; top < 460; top += 12) {
    for (int left = 10; left < 620; left += 9) page.Fill({left, top, left + 5, top + 6});
  }
  for (int left = 10; left < 200; left += 9) {
    // Two tails are needed: one joins two lines into 19 rows, short of the 20 that count as a long
    // run, while two join three lines into 31.
    for (const int top : {17, 29}) page.Fill({left, top, left + 1, top + 2});
  }
  const Bitmap text = testkit::BitmapFromPage(page);
  EXPECT_EQ(TextDirectionTest(text), TextDirection::kHorizontal);
  EXPECT_EQ(TextDirectionTest(BitmapRotate90Cw(text)), TextDirection::kVertical);
  StatusSet(StatusWord::kTextDirection, 0);
}

// Letters far apart, the last of them an 8.
TEST(TextDirection, IsNotSeenInTheStrokesOfALetter) {
  testkit::PageImage page(160, 64);
  for (int left = 16; left < 140; left += 25) page.Fill({left, 16, left + 14, 46});
  // The holes are 4 rows high, so closing them lengthens runs down the page only, while letters 10
  // apart never join. That gain is at most 9 columns of 31, or 279; twice this is less than the
  // 2253 pixels of ink, so the wide page counts as a short line.
  for (const int top : {22, 36}) page.Fill({119, top, 127, top + 3}, false);
  EXPECT_EQ(TextDirectionTest(testkit::BitmapFromPage(page)), TextDirection::kHorizontal);
  StatusSet(StatusWord::kTextDirection, 0);
}

}  // namespace
}  // namespace dorvane
