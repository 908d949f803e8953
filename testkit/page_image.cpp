/*
 * Builds 1-bit pages from text, packed images and grey ones, and turns them into text, crops, grey
 * pixels or words for a PNG. Several of these go pixel by pixel through Get and Set, whose bounds
 * check keeps the padding at the end of a row white. InkCount and comparison take whole bytes and
 * depend on that, so Threshold, which writes bytes directly, has to leave the padding white
 * itself. Boxes include their right and bottom pixels.
 */
#include "testkit/page_image.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <ostream>

#include "testkit/png.h"

namespace dorvane::testkit {
namespace {

// Larger images are printed as their size alone: nobody reads them as text.
constexpr int kMaxPrintedSide = 160;

// A box wholly outside comes back with its sides crossed, such as left 60 and right 49 on a width
// of 50, so loops over it don't run.
Rect Clip(const Rect& box, int width, int height) {
  return {std::max(box.left, 0), std::max(box.top, 0), std::min(box.right, width - 1),
          std::min(box.bottom, height - 1)};
}

}  // namespace

// The stride is rounded up to whole 32-bit words: 32 pixels take 4 bytes, 33 take 8. The vector
// starts at zero, so a new image is white.
PageImage::PageImage(int image_width, int image_height)
    : width(image_width),
      height(image_height),
      stride(static_cast<size_t>(image_width + 31) / 32 * 4),
      bytes(stride * static_cast<size_t>(image_height)) {}

PageImage PageImage::FromText(std::initializer_list<std::string_view> rows) {
  size_t longest = 0;
  for (std::string_view row : rows) longest = std::max(longest, row.size());
  PageImage image(static_cast<int>(longest), static_cast<int>(rows.size()));
  int y = 0;
  for (std::string_view row : rows) {
    for (size_t x = 0; x < row.size(); ++x) {
      if (row[x] != '.' && row[x] != ' ') image.Set(static_cast<int>(x), y);
    }
    ++y;
  }
  return image;
}

std::string PageImage::ToText() const {
  std::string text;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) text += Get(x, y) ? '#' : '.';
    text += '\n';
  }
  return text;
}

PageImage PageImage::FromPacked(const PackedImage& image) {
  PageImage result(image.width, image.height);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      if (image.Get(x, y)) result.Set(x, y);
    }
  }
  return result;
}

PackedImage PageImage::ToPacked(int margin) const {
  PackedImage result(width, height, margin);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (Get(x, y)) result.Set(x, y, 1);
    }
  }
  return result;
}

void PageImage::Fill(const Rect& box, bool ink) {
  const Rect inside = Clip(box, width, height);
  for (int y = inside.top; y <= inside.bottom; ++y) {
    for (int x = inside.left; x <= inside.right; ++x) Set(x, y, ink);
  }
}

Rect PageImage::InkBox(const Rect& region) const {
  const Rect inside = Clip(region, width, height);
  Rect box;
  for (int y = inside.top; y <= inside.bottom; ++y) {
    // In a row without ink, left runs one past right, and the second loop stops at once: columns 0
    // to 9 end as left 10, right 9, an empty box.
    int left = inside.left, right = inside.right;
    while (left <= right && !Get(left, y)) ++left;
    while (left <= right && !Get(right, y)) --right;
    BoxUnion(box, {left, y, right, y});
  }
  return box;
}

int64_t PageImage::InkCount() const {
  int64_t count = 0;
  for (uint8_t byte : bytes) count += std::popcount(byte);
  return count;
}

// The region isn't clipped: the result has its full size, and what lies outside this image comes
// out white through Get.
PageImage PageImage::Crop(const Rect& region) const {
  PageImage result(region.Width(), region.Height());
  for (int y = 0; y < result.height; ++y) {
    for (int x = 0; x < result.width; ++x) {
      if (Get(region.left + x, region.top + y)) result.Set(x, y);
    }
  }
  return result;
}

void PageImage::WritePng(const std::string& path, int dpi) const {
  std::vector<uint32_t> words(bytes.size() / 4);
  // The first byte of four goes into the highest bits, whatever the byte order of the machine:
  // 0x80, 0x80, 0, 0 becomes 0x80800000. Since the stride is a multiple of 4, no word spans two
  // rows.
  for (size_t i = 0; i < bytes.size(); ++i) words[i / 4] |= uint32_t{bytes[i]} << (24 - i % 4 * 8);
  testkit::WritePng(path, width, height, 1, words, dpi);
}

void PrintTo(const PageImage& image, std::ostream* out) {
  *out << image.width << " x " << image.height << " pixels, " << image.InkCount() << " of ink";
  if (image.width <= kMaxPrintedSide && image.height <= kMaxPrintedSide) {
    *out << '\n' << image.ToText();
  }
}

GreyImage::GreyImage(const PageImage& image) : GreyImage(image.width, image.height) {
  for (int y = 0; y < height; ++y) {
    const uint8_t* from = image.Row(y);
    uint8_t* to = Row(y);
    for (int x = 0; x < width; ++x) to[x] = (from[x / 8] & 0x80 >> x % 8) != 0 ? 255 : 0;
  }
}

PageImage GreyImage::Threshold(int level) const {
  PageImage image(width, height);
  for (int y = 0; y < height; ++y) {
    const uint8_t* from = Row(y);
    uint8_t* to = image.Row(y);
    for (int x = 0; x < width; x += 8) {
      const int count = std::min(8, width - x);
      uint64_t eight = 0;
      std::memcpy(&eight, from + x, static_cast<size_t>(count));
      // Zeros can be passed over because the new image is already white; at level 0 even they
      // count as ink.
      if (eight == 0 && level > 0) continue;  // most of a page is paper
      int byte = 0;
      // The last group may be short: at width 77 it has 5 pixels, which fill the top 5 bits and
      // leave the low 3 white.
      for (int i = 0; i < count; ++i) byte |= (from[x + i] >= level) << (7 - i);
      to[x / 8] = static_cast<uint8_t>(byte);
    }
  }
  return image;
}

}  // namespace dorvane::testkit
