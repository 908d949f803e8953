/*
 * Checks thumbnails of pages whose left third is black, so that the place and width of the bar
 * show how the page was scaled. BarredPage sets up the current page for as long as it lives, and
 * Row turns a line of the byte picture into letters that can be compared. The tests cover the
 * fitted shape, the packing of single bits, and refusals that must leave the buffer alone.
 */
#include "engine/prep/page_thumbnail.h"

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/error.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

constexpr int kRefused = Result(EngineError::kPreprocessingRefused);

// The page with a black bar down its left third.
class BarredPage {
 public:
  BarredPage(int width, int height, int x_resolution = 300, int y_resolution = 300)
      : zoned_(Draw(width, height)) {
    // PageThumbnail refuses a page that has no label table, so the page needs one besides its
    // resolutions.
    CurrentPage().x_resolution = x_resolution;
    CurrentPage().y_resolution = y_resolution;
    ZoningLabelTableReset();
  }
  ~BarredPage() { PrepPageDataFree(); }

 private:
  static Bitmap Draw(int width, int height) {
    Bitmap image(width, height);
    RowsFillBox(image, {0, 0, width / 3 - 1, height - 1});
    return image;
  }
  testkit::ZonedPage zoned_;
};

// A letter for each pixel of a row: '#' dark, '.' light, '?' between them, ' ' background.
std::string Row(const std::vector<uint8_t>& picture, int size, int row, uint8_t background) {
  std::string text;
  for (int x = 0; x < size; ++x) {
    const uint8_t value = picture[static_cast<size_t>(row * size + x)];
    // Background is asked for first, so it has to differ from the values of ink and paper, 255 and
    // 0; the caller's 77 does.
    text += value == background ? ' ' : value > 200 ? '#' : value < 50 ? '.' : '?';
  }
  return text;
}

TEST(PageThumbnail, KeepsTheShapeOfThePage) {
  constexpr uint8_t kBackground = 77;
  // The cases reach equal and unequal resolutions, pages too small to be reduced, and sides
  // shorter than the picture, which must be enlarged.
  const struct {
    int width, height, x_resolution, y_resolution;
    int columns, rows;  // of the picture that the page takes
  } cases[] = {
      {2400, 3200, 300, 300, 24, 32}, {3200, 1600, 300, 300, 32, 16},
      {1600, 3200, 200, 400, 32, 32}, {3200, 1600, 400, 200, 32, 32},
      {1600, 800, 200, 100, 32, 32},  {960, 960, 100, 100, 32, 32},
      {6400, 6400, 600, 600, 32, 32}, {20, 20, 300, 300, 32, 32},
      {240, 120, 300, 300, 32, 16},   {1, 5000, 300, 300, 1, 32},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.width << " x " << c.height << " at " << c.x_resolution);
    const BarredPage page(c.width, c.height, c.x_resolution, c.y_resolution);
    std::vector<uint8_t> picture(32 * 32);
    ASSERT_EQ(PageThumbnail({.size = 32, .background = kBackground}, picture), 32 * 32);
    // Rounded down, because the bar may end inside a pixel: a third of 32 columns is 10.67, so ten
    // must be dark and the eleventh is left open.
    std::string expected(static_cast<size_t>(c.columns / 3), '#');
    const std::string row = Row(picture, 32, c.rows / 2, kBackground);
    EXPECT_EQ(row.substr(0, expected.size()), expected);
    EXPECT_EQ(row.find_first_of(" "), c.columns == 32 ? std::string::npos : size_t(c.columns))
        << row;
    EXPECT_EQ(Row(picture, 32, 31, kBackground) == std::string(32, ' '), c.rows < 32);
  }
}

TEST(PageThumbnail, ComesInOneBitAPixel) {
  const BarredPage page(960, 480);
  std::vector<uint8_t> picture(48 * 8 + 1, 0x55);
  // Reduced to 60 x 30, the page takes 48 x 24 pixels. Its bar is 16 of them wide, two full bytes,
  // and row 47 is background. The extra byte at the end must survive.
  ASSERT_EQ(PageThumbnail({.size = 48, .depth = 1}, picture), 48 * 8);
  const auto row = [&](int y) {
    return std::vector<uint8_t>(picture.begin() + 8 * y, picture.begin() + 8 * y + 8);
  };
  using Bytes = std::vector<uint8_t>;
  EXPECT_EQ(row(0), (Bytes{0xFF, 0xFF, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(row(47), Bytes(8, 0));
  EXPECT_EQ(picture.back(), 0x55);
  PageThumbnail({.size = 48, .depth = 1, .background = 1, .is_inverted = true}, picture);
  // The bar is now clear and the paper set, while the background keeps the value it was given.
  EXPECT_EQ(row(0), (Bytes{0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}));
  EXPECT_EQ(row(47), Bytes(8, 0xFF));
}

TEST(PageThumbnail, RefusesWhatItDoesntKnow) {
  std::vector<uint8_t> picture(64 * 64, 0x55);
  EXPECT_EQ(PageThumbnail({}, picture), kRefused) << "without a page";
  const BarredPage page(960, 480);
  for (const ThumbnailStyle& style :
       {ThumbnailStyle{.size = 80}, ThumbnailStyle{.size = 0}, ThumbnailStyle{.depth = 4}}) {
    EXPECT_EQ(PageThumbnail(style, picture), kRefused);
  }
  EXPECT_EQ(PageThumbnail({}, std::span(picture).first(64 * 64 - 1)), kRefused);
  // 300 by 600 is refused only because both sides reach 256; smaller pages are drawn without a
  // look at their resolutions.
  CurrentPage().y_resolution = 600;
  EXPECT_EQ(PageThumbnail({}, picture), kRefused);
  EXPECT_EQ(picture, std::vector<uint8_t>(64 * 64, 0x55));
}

}  // namespace
}  // namespace dorvane
