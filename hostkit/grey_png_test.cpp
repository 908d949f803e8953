/*
 * Writes a small picture as PNG in several depths and compares GreyOfPng with the greys that
 * leptonica gets from the same file. One-bit, cut-off and empty files must give null.
 */
#include "hostkit/grey_png.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

// A picture of many colours as a PNG.
std::vector<uint8_t> WrittenAsPng(int32_t depth, bool has_alpha = false) {
  // A width of 61 is no multiple of 4, so rows of one byte a pixel end within a 32-bit word and
  // mistakes in row sizes show.
  const PixPointer picture(pixCreate(61, 45, 32));
  for (int32_t y = 0; y < 45; ++y) {
    for (int32_t x = 0; x < 61; ++x) {
      const auto red = static_cast<uint32_t>(4 * x), green = static_cast<uint32_t>(5 * y);
      // Red lies in the highest byte and opacity in the lowest. At x = 10 and y = 10 red is 40,
      // green is 50 and blue is 2000 & 255 = 208.
      PixRow(picture.get(), y)[x] = red << 24 | green << 16 | (red * green & 255) << 8 | 128;
    }
  }
  pixSetResolution(picture.get(), 150, 200);
  // With 3 samples the writer leaves the opacity out of the file.
  pixSetSpp(picture.get(), has_alpha ? 4 : 3);
  const PixPointer written(depth == 8   ? pixConvertTo8(picture.get(), 0)
                           : depth == 1 ? pixConvertTo1(picture.get(), 128)
                                        : pixClone(picture.get()));
  l_uint8* data = nullptr;
  size_t size = 0;
  EXPECT_EQ(pixWriteMemPng(&data, &size, written.get(), 0), 0);
  const std::unique_ptr<l_uint8, decltype(&std::free)> owner(data, std::free);
  return {data, data + size};
}

TEST(GreyPng, HasTheGreysOfItsColours) {
  for (const int32_t depth : {8, 32}) {
    const std::vector<uint8_t> file = WrittenAsPng(depth);
    const PixPointer grey = GreyOfPng(file);
    ASSERT_NE(grey, nullptr);
    const PixPointer picture(pixReadMem(file.data(), file.size()));
    const PixPointer expected(pixConvertTo8(picture.get(), 0));
    l_int32 is_same = 0;
    pixEqual(grey.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same) << depth;
    // The two resolutions differ, so an exchange of x and y would show.
    EXPECT_EQ(pixGetXRes(grey.get()), 150);
    EXPECT_EQ(pixGetYRes(grey.get()), 200);
  }
}

TEST(GreyPng, LeavesOthersAndDamagedOnes) {
  EXPECT_EQ(GreyOfPng(WrittenAsPng(1)), nullptr);
  EXPECT_EQ(GreyOfPng(WrittenAsPng(32, true)), nullptr);
  const std::vector<uint8_t> file = WrittenAsPng(32);
  // The first half still has a sound header, so the failure comes only while rows are being read.
  EXPECT_EQ(GreyOfPng(std::span(file).first(file.size() / 2)), nullptr);
  EXPECT_EQ(GreyOfPng({}), nullptr);
}

}  // namespace
}  // namespace dorvane
