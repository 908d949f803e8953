/*
 * Draws the current page into a small square that the caller provides. PageThumbnail turns down
 * impossible requests, then MakeThumbnail chooses the source: the page's own pixels when a side is
 * short, else the smaller image that ReducedPage gets by repeated halving. ThumbnailRender fills
 * the square with background, fits the page into its top left corner and asks PartsOfImage how
 * dark each pixel is. That value is stored as a byte or compared with a limit to give one bit.
 */
#include "engine/prep/page_thumbnail.h"

#include <algorithm>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/error.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"
#include "engine/zones/working_resolution.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

// The sizes that IsPossible admits are multiples of four, so rows of bytes fill whole words
// anyway. Rows of bits are rounded up: 48 pixels take (48 + 31) / 32 * 4 = 8 bytes, two of them
// padding.
constexpr int32_t RowBytes(const ThumbnailStyle& style) {
  return style.depth == 8 ? style.size : (style.size + 31) / 32 * 4;
}

bool IsPossible(const ThumbnailStyle& style, std::span<uint8_t> picture) {
  return (style.size == 32 || style.size == 48 || style.size == 64) &&
         (style.depth == 1 || style.depth == 8) &&
         picture.size() >= static_cast<size_t>(style.size) * static_cast<size_t>(RowBytes(style));
}

// The page at about 25 dots per inch in both directions.
Bitmap ReducedPage(const PageRecord& page, const WorkingResolution& resolution) {
  constexpr int32_t kWord = 32;
  // Five halvings divide the height by 32, so whole words of rows leave no remainder.
  const Bitmap image = PageRows(page, 0, (page.height + kWord - 1) / kWord * kWord);
  const int smaller_class = std::min(resolution.x_class, resolution.y_class);
  int halvings = smaller_class == 100 ? 2 : smaller_class == 200 ? 3 : smaller_class == 600 ? 5 : 4;

  // Lines survive the first halving, whatever they are; then only what looks dark from afar does.
  Bitmap reduced;
  // With unequal resolutions the finer direction is halved once more than the other: 1600 x 3200
  // at 200 by 400 becomes 1600 x 1600, and three halvings make it 200 x 200. With equal ones the
  // first halving is part of the count.
  if (resolution.x_class > resolution.y_class) {
    reduced = Bitmap(image.width() / 2, image.height());
    BitmapReduce(image, reduced, RasterOpCode::kOr);
  } else if (resolution.y_class > resolution.x_class) {
    reduced = Bitmap(image.width(), image.height() / 2);
    BitmapHalveHeight(image, reduced, RasterOpCode::kOr);
  } else {
    reduced = MaskReduced(image);
    --halvings;
  }
  for (; halvings > 0; --halvings) reduced = MaskReduced(reduced, 2);

  // Without what fills up the page's rows.
  const auto reduced_side = [](int32_t side, int32_t scale) { return (side + scale - 1) / scale; };
  Bitmap picture(reduced_side(page.width, image.width() / reduced.width()),
                 reduced_side(page.height, image.height() / reduced.height()));
  BitmapCopyRect(reduced, 0, 0, picture.width(), picture.height(), picture, 0, 0);
  return picture;
}

struct Size {
  int32_t width, height;
};

// As large as the square allows.
Size FittedSize(const Bitmap& image, int32_t size) {
  const int32_t width = image.width(), height = image.height();
  // Rounding up leaves the shorter side at least one pixel: 1 x 5000 in a square of 32 gives (32 +
  // 4999) / 5000 = 1.
  if (width >= height) return {size, (height * size + width - 1) / width};
  return {(width * size + height - 1) / height, size};
}

// How dark the part of the image is that a pixel of the picture shows, 0 to 255. Parts are as equal
// as whole pixels can make them. Images smaller than the picture count each pixel `scale` times in
// both directions.
class PartsOfImage {
 public:
  PartsOfImage(const Bitmap& image, const Size& size, int32_t picture_side)
      : image_(image), size_(size) {
    const auto repeats = [picture_side](int32_t side) { return (picture_side + side - 1) / side; };
    // The smallest factor that brings both sides up to the picture's. No part is empty then, and
    // Darkness can't divide by zero. A side of 20 in a picture of 32 needs (32 + 19) / 20 = 2.
    scale_ = std::max(repeats(image.width()), repeats(image.height()));
  }

  uint8_t Darkness(int32_t x, int32_t y) const {
    const IpRun columns = Part(x, size_.width, image_.width());
    const IpRun rows = Part(y, size_.height, image_.height());
    int64_t ink = 0;
    if (scale_ == 1) {
      ink = RectCountInk({columns.first, rows.first, columns.last, rows.last}, image_);
    } else {
      for (int32_t row = rows.first / scale_; row <= rows.last / scale_; ++row) {
        for (int32_t column = columns.first / scale_; column <= columns.last / scale_; ++column) {
          if (!BitmapGetPixel(image_, column, row)) continue;
          ink += int64_t{Share(column, columns)} * Share(row, rows);
        }
      }
    }
    return static_cast<uint8_t>(255 * ink / (int64_t{columns.Length()} * rows.Length()));
  }

 private:
  IpRun Part(int32_t number, int32_t count, int32_t side) const {
    // Each part ends just before the next begins, so no pixel is lost or counted twice. With 20
    // pixels at scale 2 and 32 parts, part 3 runs from 120 / 32 = 3 to 160 / 32 - 1 = 4.
    const int32_t length = side * scale_;
    return {number * length / count, (number + 1) * length / count - 1};
  }

  // How many of the part's pixels show this one of the image.
  int32_t Share(int32_t pixel, const IpRun& part) const {
    return std::min((pixel + 1) * scale_ - 1, part.last) - std::max(pixel * scale_, part.first) + 1;
  }

  const Bitmap& image_;
  Size size_;
  int32_t scale_;
};

int ThumbnailRender(const Bitmap& image, const ThumbnailStyle& style, std::span<uint8_t> picture) {
  // For one bit a pixel. A part with 5 of 16 pixels inked has 79 and is dark; with 4 it has 63 and
  // is light.
  constexpr uint8_t kDark = 78;
  const Size size = FittedSize(image, style.size);
  const PartsOfImage parts(image, size, style.size);
  const int32_t row_bytes = RowBytes(style), bytes = style.size * row_bytes;
  const uint8_t plain = style.background != 0 ? 0xFF : 0;
  // This covers the padding too; the loop below writes only where the page is.
  std::fill_n(picture.begin(), bytes, style.depth == 8 ? style.background : plain);
  for (int32_t y = 0; y < size.height; ++y) {
    uint8_t* const row = &picture[static_cast<size_t>(y * row_bytes)];
    for (int32_t x = 0; x < size.width; ++x) {
      const uint8_t value = parts.Darkness(x, y);
      if (style.depth == 8) {
        row[x] = style.is_inverted ? 255 - value : value;
      } else {
        ((value >= kDark) != style.is_inverted ? BitSpanSet : BitSpanClear)(row, x, x);
      }
    }
  }
  return bytes;
}

int MakeThumbnail(const ThumbnailStyle& style, std::span<uint8_t> picture) {
  constexpr int32_t kSmallSide = 256;
  const PageRecord& page = CurrentPage();
  if (page.width < kSmallSide || page.height < kSmallSide) {
    return ThumbnailRender(PageView(page), style, picture);
  }
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  if (!resolution) return Result(EngineError::kPreprocessingRefused);
  const Bitmap reduced = ReducedPage(page, *resolution);
  // Comes before the first write, so a call that ends here leaves the picture untouched.
  PrepCheckAbort();
  return ThumbnailRender(reduced, style, picture);
}

}  // namespace

int PageThumbnail(const ThumbnailStyle& style, std::span<uint8_t> picture) {
  if (!PageHasPixels() || ZoningLabelTable() == nullptr || !IsPossible(style, picture)) {
    return Result(EngineError::kPreprocessingRefused);
  }
  return CallResult([&] { return MakeThumbnail(style, picture); });
}

}  // namespace dorvane
