/*
 * Draws images with one page, two pages or columns, and checks that they are told apart and that
 * both halves can be reached with their pixels intact. The first test takes the automatic way at
 * two resolutions; the second gives the rectangles itself and compares exact pixels. The split
 * state outlives the page object, so StartImage has to run for a new image, or the earlier cut
 * would make PageSplitAuto return at once.
 */
#include "engine/prep/page_split.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::TextBlock;

// Nine pieces make a paragraph, eight of ordinary words and one that ends the line: Words(40) has
// four such ends.
std::string Words(int count) {
  std::string text;
  for (int i = 0; i < count; ++i) text += i % 9 == 8 ? "paragraph.\n" : "ordinary words ";
  return text;
}

// What may lie on an image of 10 by 7 inches, or on one of 7 by 10.
struct Look {
  const char* name;
  std::vector<TextBlock> blocks;
  bool is_spread;
  bool is_high = false;
  double skew = 0;
  std::optional<Rect> shadow = {};  // black, in points
};

std::vector<Look> Looks() {
  const auto text = [](double left, double width, double top = 0) {
    return TextBlock{.runs = {{Words(300)}}, .left = left, .top = top, .width = width};
  };
  // The blocks leave 50 points between them. The columns further down, which must not pass for
  // pages, leave 20.
  const TextBlock left = text(0, 280), right = text(330, 280);
  const TextBlock headline = {
      .runs = {{"A headline that runs across both of them", {.points = 28}}}};
  return {
      {"two pages", {left, right}, true},
      {"skewed by a little", {left, right}, true, false, 0.8},
      {"skewed", {left, right}, true, false, 4},
      {"one page that ends early",
       {left, {.runs = {{Words(40)}}, .left = 330, .width = 280}},
       true},
      {"a shadow in the gutter", {left, right}, true, false, 0, Rect{355, 0, 361, 504}},
      {"black edges", {left, right}, true, false, 0, Rect{0, 0, 25, 504}},
      {"one wide page", {text(0, 610)}, false},
      {"under a headline", {headline, text(0, 280, 60), text(330, 280, 60)}, false},
      {"three columns", {text(0, 190), text(210, 190), text(420, 190)}, false},
      {"two columns", {text(0, 200), text(220, 200)}, false, true},
      {"nothing", {}, false},
  };
}

PageImage Draw(const Look& look, int dpi) {
  const testkit::PageSetup setup = {.width = look.is_high ? 504.0 : 720.0,
                                    .height = look.is_high ? 720.0 : 504.0,
                                    .margin = 50,
                                    .dpi = dpi};
  PageImage image = Worn(DrawPage(setup, look.blocks), {.skew = look.skew}, 1).image;
  if (look.shadow) {
    // Whole pixels, rounded down: at 150 dpi, 355 points are 739. The shadow goes on after wear
    // and skew, so it stays upright.
    const auto pixels = [dpi](int32_t points) { return points * dpi / 72; };
    image.Fill({pixels(look.shadow->left), pixels(look.shadow->top), pixels(look.shadow->right),
                pixels(look.shadow->bottom)});
  }
  return image;
}

class PageSplitTest : public testing::Test {
 protected:
  void SetUp() override { StartImage(); }
  void TearDown() override {
    PrepPageDataFree();
    StartImage();
    StatusSet(StatusWord::kPageIsHalfSpread, 0);
  }

  static void StartImage() {
    PageSplitReset();
    PrepAcquisitionReset();
  }
};

TEST_F(PageSplitTest, TellsTwoPagesFromOne) {
  for (const int dpi : {150, 300}) {
    for (const Look& look : Looks()) {
      SCOPED_TRACE(testing::Message() << look.name << " at " << dpi);
      const testkit::ZonedPage zoned(Draw(look, dpi), dpi);
      StartImage();
      // Counted now, because after a cut the current page is one half.
      const int64_t ink = BitmapCountPixels(PageView(CurrentPage()));
      PageSplit split;
      ASSERT_EQ(PageSplitGeometry(split), 0);  // which may change when the image is straightened
      ASSERT_EQ(PageSplitAuto(), 0);
      EXPECT_EQ(StatusGet(StatusWord::kPageIsHalfSpread), look.is_spread);
      // Where a cut was made, this reads the stored split and searches nothing.
      ASSERT_EQ(PageSplitGeometry(split), 0);
      EXPECT_EQ(split.is_spread, look.is_spread);
      // 0.8 degrees are about 73 units and exceed the 46 that PageSplitAuto asks for; level pages
      // should read below that.
      EXPECT_EQ(split.rotation != 0, look.skew > 0.5);
      if (!look.is_spread) {
        EXPECT_EQ(PageSplitSwitch(), 1);
        continue;
      }
      // Black in the gutter or at the edge may fall away with the cut, so the sums below wouldn't
      // hold.
      if (look.shadow) continue;
      // All text is on one of the pages; turning loses a little.
      const int64_t left = BitmapCountPixels(PageView(CurrentPage()));
      ASSERT_EQ(PageSplitSwitch(), 2);
      const int64_t right = BitmapCountPixels(PageView(CurrentPage()));
      EXPECT_NEAR(static_cast<double>(left + right), static_cast<double>(ink), ink * 0.01);
      EXPECT_GT(left, ink / 4);
      // The right page may be the one with few words, hence its lower bound.
      EXPECT_GT(right, ink / 20);
    }
  }
}

TEST_F(PageSplitTest, GoesFromOnePageToTheOther) {
  Bitmap image = testkit::RandomBitmap(300, 100, 1);
  const Bitmap original = BitmapClone(image);
  const testkit::ZonedPage zoned(std::move(image));
  StartImage();
  const Rect left = {10, 5, 109, 94}, right = {150, 5, 299, 94};
  EXPECT_EQ(PageSplitApply({.left = left, .right = {150, 5, 300, 94}}),
            Result(EngineError::kBadArgument));
  ASSERT_EQ(PageSplitApply({.left = left, .right = right}), 0);
  const auto shows = [&](const Rect& part) {
    // Sized like the half, so the columns and rows added to fill whole words are compared too and
    // have to be blank.
    Bitmap expected(CurrentPage().width, CurrentPage().height);
    BitmapCopyRect(original, part.left, part.top, part.Width(), part.Height(), expected, 0, 0);
    return BitmapEqual(PageView(CurrentPage()), expected);
  };
  EXPECT_EQ(CurrentPage().width, 128);
  EXPECT_EQ(CurrentPage().height, 96);
  EXPECT_TRUE(shows(left));
  EXPECT_EQ(PageSplitApply({.left = left, .right = left}), Result(EngineError::kBadArgument));
  // A second round shows that neither half is lost when it stops being current.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(PageSplitSwitch(), 2);
    EXPECT_TRUE(shows(right));
    EXPECT_EQ(PageSplitSwitch(), 1);
    EXPECT_TRUE(shows(left));
  }
}

}  // namespace
}  // namespace dorvane
