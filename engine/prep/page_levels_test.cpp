/*
 * Compares the reduced images with a slow model that counts pixels one by one, and checks how a
 * page is cut into strips and when specks are erased. SpeckledPage draws its ink onto the current
 * page, Prepare builds the images from there and may change the page, and Ink counts what is left.
 * A test therefore takes its count before Prepare and compares it with the count after.
 */
#include "engine/prep/page_levels.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/prep/page_strips.h"
#include "testkit/bitmap_art.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::BitmapArt;
using testkit::RandomBitmap;
using testkit::ZonedPage;

// Rows are rounded up to a multiple of the unit before they are cut: 1100 rows by 8 make 1104,
// which is 512, 512 and 80. For 1030 the rest would be 8 rows, so the last strip grows to 520
// instead. The sum may thus exceed the page, as one row in units of 4 shows, and no rows give no
// strip.
TEST(PrepStripWalk, JoinsAShortRestToTheLastStrip) {
  struct Case {
    int rows, unit;
    std::vector<int> strips;
  };
  const Case cases[] = {
      {1100, 8, {512, 512, 80}}, {1030, 8, {512, 520}}, {512, 32, {512}}, {1, 4, {4}}, {0, 4, {}},
  };
  for (const Case& c : cases) {
    std::vector<int> strips;
    int next = 0;
    PrepStripWalk(c.rows, c.unit, [&](int first_row, int row_count) {
      // Strips must follow each other without gap or overlap.
      EXPECT_EQ(first_row, next);
      next += row_count;
      strips.push_back(row_count);
    });
    EXPECT_EQ(strips, c.strips) << c.rows;
  }
}

// Halves an image pixel by pixel, in one direction or both.
Bitmap Halved(const Bitmap& source, int x_factor, int y_factor, int threshold) {
  Bitmap result(source.width() / x_factor, source.height() / y_factor);
  for (int y = 0; y < result.height(); ++y) {
    for (int x = 0; x < result.width(); ++x) {
      int ink = 0;
      for (int i = 0; i < x_factor * y_factor; ++i) {
        // i runs through the cell row by row: with an x_factor of 2, i = 3 is the pixel at 1, 1.
        // With an x_factor of 1 it only moves down.
        ink += BitmapGetPixel(source, x * x_factor + i % x_factor, y * y_factor + i / x_factor);
      }
      // A threshold of 1 keeps any ink, and one of x_factor * y_factor asks for a full cell.
      if (ink >= threshold) BitSpanSet(result.Row(y), x, x);
    }
  }
  return result;
}
// One threshold for each halving, in order, which is not the same as one count over the whole
// cell. With {2, 2}, a 4 by 4 cell that has one full quarter and one pixel in each other quarter
// stays white in spite of its 7 pixels. An empty list returns the image as it is.
Bitmap Halved(Bitmap image, const std::vector<int>& thresholds) {
  for (const int threshold : thresholds) image = Halved(image, 2, 2, threshold);
  return image;
}

// The page's ink is made of blocks that no speckle filter takes for specks.
TEST(PageLevels, ReduceThePageByItsResolution) {
  struct Case {
    int x, y;
    int x_halvings, y_halvings;
    // The thresholds of strict and level2 start from the page, those of both level 3 images from
    // level 1. On coarse pages strict stays empty and level2 starts from the strict image.
    std::vector<int> strict, level2, level3, level3_solid;
  };
  const Case cases[] = {
      {100, 100, 0, 0, {}, {2}, {1, 3}, {2, 4}},
      {200, 100, 1, 0, {}, {2}, {1, 3}, {2, 4}},
      {100, 200, 0, 1, {}, {2}, {1, 3}, {2, 4}},
      {200, 200, 1, 1, {4}, {2, 2}, {2, 4}, {4, 4}},
      {300, 300, 2, 2, {3, 4}, {3, 2, 2}, {2, 3}, {4, 4}},
      {200, 400, 2, 2, {3, 4}, {3, 2, 2}, {2, 3}, {4, 4}},
      {600, 600, 3, 3, {3, 3, 4}, {3, 3, 2, 2}, {2, 3}, {4, 4}},
  };
  const int width = 256, height = 544;  // two strips
  // Each pixel of this drawing becomes a block of 4 by 4 on the page. The blocks are aligned, so
  // the first two halvings meet only full or empty cells, and thresholds begin to matter at the
  // third.
  const Bitmap art = RandomBitmap(width / 4, height / 4, 7, 60);
  Bitmap page(width, height, kNoMargins);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (BitmapGetPixel(art, x / 4, y / 4)) BitSpanSet(page.Row(y), x, x);
    }
  }
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.x << " x " << c.y);
    // The record points at the rows of the one page that all cases share. Ink erased in one case
    // would be missing in the next.
    const PageRecord record = {.data = page.Row(0),
                               .stride = page.stride(),
                               .width = width,
                               .height = height,
                               .x_resolution = c.x,
                               .y_resolution = c.y};
    const auto resolution = WorkingResolutionOf(c.x, c.y);
    ASSERT_TRUE(resolution);
    PrepBitmaps bitmaps(record, *resolution);
    // Only images that exist are filled, so these two have to be given their size first.
    bitmaps.page_level1_strict = BitmapCloneBlank(bitmaps.page_level1);
    bitmaps.page_level2 = BitmapCloneBlank(bitmaps.solid_mask);
    PageLevelsBuild(record, PrepMaskParamsBuild(*resolution, false), bitmaps);

    // True if either direction is not halved at all. The strict image then wants every pixel of a
    // cell, 2 of 2 at 200 by 100, and level 2 is made from it instead of from the page.
    const bool is_coarse = c.x_halvings * c.y_halvings == 0;
    const int x_factor = 1 << c.x_halvings, y_factor = 1 << c.y_halvings;
    const Bitmap level1 = Halved(page, x_factor, y_factor, 1);
    EXPECT_EQ(BitmapArt(bitmaps.page_level1), BitmapArt(level1));
    const Bitmap strict = is_coarse ? Halved(page, x_factor, y_factor, x_factor * y_factor)
                                    : Halved(BitmapClone(page), c.strict);
    EXPECT_EQ(BitmapArt(bitmaps.page_level1_strict), BitmapArt(strict));
    const Bitmap level2 = Halved(BitmapClone(is_coarse ? strict : page), c.level2);
    EXPECT_EQ(BitmapArt(bitmaps.page_level2), BitmapArt(level2));
    EXPECT_EQ(BitmapArt(bitmaps.page_level3), BitmapArt(Halved(BitmapClone(level1), c.level3)));
    EXPECT_EQ(BitmapArt(bitmaps.page_level3_solid),
              BitmapArt(Halved(BitmapClone(level1), c.level3_solid)));
  }
}

// A page as large as a postcard with letters of solid ink, one of them where two strips meet, and
// specks of one pixel.
class SpeckledPage {
 public:
  explicit SpeckledPage(int speck_distance) : page_(Draw(speck_distance), 300) {}

  PrepBitmaps Prepare(bool is_worn = false) const {
    const auto resolution = WorkingResolutionOf(300, 300);
    PrepBitmaps bitmaps(CurrentPage(), *resolution);
    PageLevelsBuild(CurrentPage(), PrepMaskParamsBuild(*resolution, is_worn), bitmaps);
    return bitmaps;
  }
  static int64_t Ink() {
    return BitmapCountPixels(PageRows(CurrentPage(), 0, CurrentPage().height));
  }

  static constexpr int kWidth = 640, kHeight = 1100;
  // Three letters of 10 by 30 pixels and the two pixels of the hairline, 902 in all.
  static constexpr int64_t kLetterInk = 3 * 10 * 30 + 2;

 private:
  static Bitmap Draw(int speck_distance) {
    Bitmap image(kWidth, kHeight);
    for (const int top : {100, 500, 900}) {
      for (int y = top; y < top + 30; ++y) BitSpanSet(image.Row(y), 100, 109);
    }
    // A hairline's end, alone on its side of the border between strips.
    BitSpanSet(image.Row(511), 110, 110);
    // It meets the pixel before it only at a corner, across the border. A filter that saw one
    // strip at a time would take it for a speck.
    BitSpanSet(image.Row(512), 111, 111);
    for (int y = 8; y < kHeight; y += speck_distance) {
      for (int x = 8; x < kWidth; x += speck_distance) {
        // Columns 90 to 120 stay free, so that no speck touches a letter. A distance of 16 gives
        // 38 columns by 69 rows, or 2622 specks, and one of 100 gives only 66.
        if (x < 90 || x > 120) BitSpanSet(image.Row(y), x, x);
      }
    }
    return image;
  }

  ZonedPage page_;
};

TEST(SpeckleFilter, CleansPagesWithManySpecks) {
  const SpeckledPage page(16);
  ASSERT_GT(page.Ink(), page.kLetterInk + 2000);
  const PrepBitmaps bitmaps = page.Prepare();
  EXPECT_EQ(page.Ink(), page.kLetterInk);
  // In units of 4 pixels: the letters begin at 100 / 4 = 25 and end in row 929 / 4 = 232, and the
  // hairline reaches column 111 / 4 = 27. A speck left over would widen these bounds.
  EXPECT_EQ(BitmapInkBounds(bitmaps.page_level1), (Rect{25, 25, 27, 232}));
}

TEST(SpeckleFilter, LeavesAFewSpecksAlone) {
  const SpeckledPage page(100);
  const int64_t before = page.Ink();
  page.Prepare();
  EXPECT_EQ(page.Ink(), before);
  page.Prepare(true);  // unless the caller knows better
  EXPECT_EQ(page.Ink(), page.kLetterInk);
}

TEST(SpeckleFilter, SpecksInPicturesDontMakeAPageDirty) {
  constexpr int kBlackPercent = 60;
  for (const bool fills_the_top : {false, true}) {
    const SpeckledPage page(100);
    // These are the rows of the current page, so the blit below changes what Prepare will read.
    Bitmap rows = PageRows(CurrentPage(), 0, page.kHeight);
    // The first box covers the whole width and more than the first strip of 512 rows, the other
    // lies amid white paper.
    const Rect box = fills_the_top ? Rect{0, 0, rows.width() - 1, 599} : Rect{200, 100, 519, 419};
    const Bitmap dithered = RandomBitmap(box.Width(), box.Height(), 7, kBlackPercent);
    BitmapBlit(dithered, 0, 0, box.Width(), box.Height(), rows, box.left, box.top, kIpBlitOr);
    const int64_t before = page.Ink();
    page.Prepare();
    EXPECT_EQ(page.Ink(), before) << fills_the_top;
  }
}

}  // namespace
}  // namespace dorvane
