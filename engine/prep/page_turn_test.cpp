/*
 * Turns random pages in each of the three ways and compares the result with the same turn made on
 * a separate bitmap. LoadedPage puts an image into the current page's record and memory, and
 * Filled pads it as the turn itself does, so that the expected bitmaps have the right size.
 * Margins, offsets, resolutions and origin are checked as well.
 */
#include "engine/prep/page_turn.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/prep/page_strips.h"
#include "engine/zones/page_record.h"
#include "testkit/bitmap_art.h"
#include "testkit/page_origins.h"

namespace dorvane {
namespace {

// A page with as much memory around it as a loaded image has.
class LoadedPage {
 public:
  explicit LoadedPage(const Bitmap& image) {
    PageRecord& record = CurrentPage();
    // The offsets differ from each other, and so do the resolutions, or an exchange wouldn't show.
    record = {.stride = (image.width() + 31) / 32 * 4,
              .width = image.width(),
              .height = image.height(),
              .x_offset = 1,
              .y_offset = 2,
              .x_resolution = 200,
              .y_resolution = 100};
    record.data =
        PageMemoryMake(record, static_cast<size_t>(record.stride * record.height), memory_);
    Bitmap page = PageView(record);
    BitmapCopyRect(image, 0, 0, image.width(), image.height(), page, 0, 0);
  }
  // Runs before memory_ is destroyed, so the record doesn't outlive its pixels.
  ~LoadedPage() { CurrentPage() = {}; }

 private:
  EngineVector<uint32_t> memory_;
};

// The image with its sides filled up to whole words.
Bitmap Filled(const Bitmap& image) {
  // 100 x 50 becomes 128 x 64, and a quarter turn of that is 64 x 128.
  Bitmap filled((image.width() + 31) / 32 * 32, (image.height() + 31) / 32 * 32);
  BitmapCopyRect(image, 0, 0, image.width(), image.height(), filled, 0, 0);
  return filled;
}

TEST(PageTurn, TurnsInPlace) {
  for (const auto& [width, height] : {std::pair{100, 50}, {50, 100}, {64, 3}, {7, 200}}) {
    const Bitmap image = testkit::RandomBitmap(width, height, 1);
    const Bitmap filled = Filled(image);
    Bitmap half = BitmapCloneBlank(filled);
    BitmapRotate180(filled, half);
    const struct {
      PageTurn turn;
      Bitmap expected;
    } cases[] = {{PageTurn::kClockwise, BitmapRotate90Cw(filled)},
                 {PageTurn::kCounterClockwise, BitmapRotate90Ccw(filled)},
                 {PageTurn::kHalf, std::move(half)}};
    for (const auto& [turn, expected] : cases) {
      SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << int(turn));
      const LoadedPage loaded(image);
      // A copy, since the turn changes the record in place.
      const PageRecord before = CurrentPage();
      ASSERT_EQ(PageOrientationTransform(turn), 0);
      const PageRecord& page = CurrentPage();
      EXPECT_TRUE(BitmapEqual(PageView(page), expected));
      // A quarter turn can make the page taller, yet the rows around its new height must be blank.
      EXPECT_TRUE(BitmapIsEmpty(PageRows(page, -kPageMarginRows, kPageMarginRows)));
      EXPECT_TRUE(BitmapIsEmpty(PageRows(page, page.height, kPageMarginRows)));
      const bool is_quarter = turn != PageTurn::kHalf;
      EXPECT_EQ(page.x_resolution, is_quarter ? before.y_resolution : before.x_resolution);
      EXPECT_EQ(page.x_offset, is_quarter ? before.y_offset : before.x_offset);
      // Takes the filled image because the origin is reckoned from the padded sides.
      EXPECT_EQ(testkit::StrayPixels(page, filled), 0);
    }
  }
}

}  // namespace
}  // namespace dorvane
