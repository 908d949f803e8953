// A 1-bit image as tests, benchmarks and the data maker hold it, in the order that the engine
// reads pages: rows of bytes from the top, the first pixel of a byte is 0x80, ink is 1, and each
// row is padded to 32 bits with white.
//
// Small ones are written as text, one string a row, and come back as text when a test fails:
//   EXPECT_EQ(shape, PageImage::FromText({"..##", "##.."}));
#ifndef DORVANE_TESTKIT_PAGE_IMAGE_H_
#define DORVANE_TESTKIT_PAGE_IMAGE_H_

#include <cstdint>
#include <initializer_list>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#include "engine/runtime/rect.h"
#include "testkit/packed_image.h"

namespace dorvane::testkit {

struct PageImage {
  PageImage() = default;
  PageImage(int image_width, int image_height);

  // '.' and ' ' are white, every other sign is ink. Short rows are filled up with white.
  static PageImage FromText(std::initializer_list<std::string_view> rows);
  std::string ToText() const;

  // The pixels within the margin of `image`, which has one bit a pixel.
  static PageImage FromPacked(const PackedImage& image);
  PackedImage ToPacked(int margin = 0) const;

  uint8_t* Row(int y) { return bytes.data() + stride * static_cast<size_t>(y); }
  const uint8_t* Row(int y) const { return bytes.data() + stride * static_cast<size_t>(y); }

  // Pixels outside the image are white, and stay so.
  bool Get(int x, int y) const { return Contains(x, y) && (Row(y)[x / 8] & 0x80 >> x % 8) != 0; }
  void Set(int x, int y, bool ink = true) {
    if (!Contains(x, y)) return;
    const int mask = 0x80 >> x % 8;
    uint8_t& byte = Row(y)[x / 8];
    byte = static_cast<uint8_t>(ink ? byte | mask : byte & ~mask);
  }
  void Fill(const Rect& box, bool ink = true);

  // The tight box around the ink within `region`.
  Rect InkBox(const Rect& region) const;
  Rect InkBox() const { return InkBox({0, 0, width - 1, height - 1}); }
  int64_t InkCount() const;
  PageImage Crop(const Rect& region) const;

  // The resolution is noted in the file; 0 leaves it out. Throws when the file can't be written.
  void WritePng(const std::string& path, int dpi = 0) const;

  bool operator==(const PageImage&) const = default;

  int width = 0, height = 0;
  size_t stride = 0;  // bytes
  std::vector<uint8_t> bytes;

 private:
  bool Contains(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
};

// What GoogleTest shows of an image that differs.
void PrintTo(const PageImage& image, std::ostream* out);

// An image of 8 bits a pixel: how much of each pixel is covered by ink. Text is drawn and worn in
// it, so that it's sampled once, as a scanner does, and turned to 1 bit last.
struct GreyImage {
  GreyImage() = default;
  GreyImage(int image_width, int image_height)
      : width(image_width),
        height(image_height),
        ink(static_cast<size_t>(image_width) * static_cast<size_t>(image_height)) {}
  explicit GreyImage(const PageImage& image);

  uint8_t* Row(int y) { return ink.data() + static_cast<size_t>(width) * static_cast<size_t>(y); }
  const uint8_t* Row(int y) const {
    return ink.data() + static_cast<size_t>(width) * static_cast<size_t>(y);
  }

  // Pixels with at least `level` become ink: at 128 half of the pixel must be covered.
  PageImage Threshold(int level = 128) const;

  int width = 0, height = 0;
  std::vector<uint8_t> ink;  // 0 paper, 255 ink
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PAGE_IMAGE_H_
