/*
 * Checks with files that libpng writes in memory that InflatedPng gives back the pixels which went
 * in. Pixels makes a pattern, WrittenAsPng encodes it with chosen row filters, and InflatedPixels
 * hands the file from its first IDAT chunk on to the class and gathers rows until one is null. One
 * test goes through channels and filters; the other changes or shortens the file and expects no
 * row.
 */
#include "pictures/inflated_png.h"

#include <gtest/gtest.h>
#include <png.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace dorvane {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kWidth = 83, kHeight = 60;

// Smooth enough for every forecast, with some noise.
Bytes Pixels(size_t channels) {
  Bytes pixels;
  for (size_t y = 0; y < kHeight; ++y) {
    for (size_t x = 0; x < kWidth; ++x) {
      for (size_t i = 0; i < channels; ++i) {
        // Wraps beyond 255. At x = 2, y = 3 in the first channel it is 4 + 9 + 42 % 31, which
        // makes 24.
        pixels.push_back(static_cast<uint8_t>((i + 2) * x + 3 * y + x * y * 7 % 31));
      }
    }
  }
  return pixels;
}

// A file in chunks of a few bytes, all rows stored in one of these ways.
Bytes WrittenAsPng(const Bytes& pixels, size_t channels, int ways) {
  // The number of channels is the index. Nothing here asks for 0 or 2, whose zeros only fill the
  // gaps.
  constexpr int kColours[] = {0, PNG_COLOR_TYPE_GRAY, 0, PNG_COLOR_TYPE_RGB, PNG_COLOR_TYPE_RGBA};
  Bytes file;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  const auto add = [](png_structp writer, png_bytep data, size_t size) {
    auto& to = *static_cast<Bytes*>(png_get_io_ptr(writer));
    to.insert(to.end(), data, data + size);
  };
  png_set_write_fn(png, &file, add, nullptr);
  png_set_IHDR(png, info, kWidth, kHeight, 8, kColours[channels], PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_BASE, PNG_FILTER_TYPE_BASE);
  png_set_filter(png, PNG_FILTER_TYPE_BASE, ways);
  // An IDAT chunk is written whenever this buffer is full, so a smaller one makes the rows run on
  // across more chunks.
  png_set_compression_buffer_size(png, 500);
  png_write_info(png, info);
  for (size_t y = 0; y < kHeight; ++y) png_write_row(png, &pixels[y * kWidth * channels]);
  png_write_end(png, info);
  png_destroy_write_struct(&png, &info);
  return file;
}

// Of the rows up to the first that can't be read.
Bytes InflatedPixels(std::span<const uint8_t> file, size_t channels) {
  constexpr std::string_view kPixels = "IDAT";
  const auto kind = std::ranges::search(file, kPixels).begin();
  // The four bytes of a chunk's length stand before its name, and the class wants the chunk from
  // there.
  const auto before = static_cast<size_t>(kind - file.begin()) - 4;
  const size_t row_size = kWidth * channels;
  Bytes room(InflatedPng::RoomFor(row_size, kHeight));
  InflatedPng png(file.subspan(before), channels, row_size, kHeight, room.data());
  Bytes pixels;
  for (size_t y = 0; y < kHeight; ++y) {
    const uint8_t* const row = png.NextRow();
    if (row == nullptr) break;
    pixels.insert(pixels.end(), row, row + row_size);
  }
  return pixels;
}

TEST(InflatedPng, HasAllPixelsHoweverRowsAreStored) {
  for (const size_t channels : {1, 3, 4}) {
    const Bytes pixels = Pixels(channels);
    for (const int ways : {PNG_FILTER_NONE, PNG_FILTER_SUB, PNG_FILTER_UP, PNG_FILTER_AVG,
                           PNG_FILTER_PAETH, PNG_ALL_FILTERS}) {
      EXPECT_EQ(InflatedPixels(WrittenAsPng(pixels, channels, ways), channels), pixels)
          << channels << " channels, ways " << ways;
    }
  }
}

TEST(InflatedPng, LeavesWhatIsDamaged) {
  const Bytes file = WrittenAsPng(Pixels(1), 1, PNG_ALL_FILTERS);
  Bytes changed = file;
  changed[file.size() / 2] ^= 1;
  EXPECT_TRUE(InflatedPixels(changed, 1).empty());
  // The signature and the header chunk take 33 bytes and the next length and name 8, so at 60 the
  // first IDAT can still be found. Steps of 7 are shorter than the 12 bytes of the last chunk, so
  // one cut also comes after all pixels.
  for (size_t size = 60; size < file.size(); size += 7) {
    EXPECT_TRUE(InflatedPixels(Bytes(file.begin(), file.begin() + static_cast<ptrdiff_t>(size)), 1)
                    .empty());
  }
}

}  // namespace
}  // namespace dorvane
