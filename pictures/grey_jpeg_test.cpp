/*
 * Writes small JPEGs into memory, reads them with ReadJpeg() and compares the result with what
 * Leptonica makes of the same bytes. WrittenAsJpeg() and WrittenForPrinters() make the files, and
 * Read() wraps the bytes, whole or in part, as a PictureSource. The tests cover greys, colours,
 * four inks, files that are cut off and files of which nothing can be read.
 */
#include "pictures/grey_jpeg.h"

#include <gtest/gtest.h>
#include <jpeglib.h>  // needs <cstdio> before it
#include <leptonica/allheaders.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

std::vector<uint8_t> WrittenAsJpeg(bool is_grey, bool is_progressive) {
  PixPointer picture(pixCreate(61, 45, 32));
  for (int32_t y = 0; y < 45; ++y) {
    for (uint32_t x = 0; x < 61; ++x) {
      // Red grows to the right up to 4 * 60 = 240 and green downwards up to 5 * 44 = 220, so both
      // fit into their bytes. Blue is 128 everywhere.
      PixRow(picture.get(), y)[x] = 4 * x << 24 | static_cast<uint32_t>(5 * y) << 16 | 0x8000;
    }
  }
  if (is_grey) picture.reset(pixConvertTo8(picture.get(), 0));
  pixSetResolution(picture.get(), 150, 200);
  l_uint8* data = nullptr;
  size_t size = 0;
  EXPECT_EQ(pixWriteMemJpeg(&data, &size, picture.get(), 80, is_progressive), 0);
  const std::unique_ptr<l_uint8, decltype(&std::free)> owner(data, std::free);
  return {data, data + size};
}

PixPointer Read(std::span<const uint8_t> file, Colours colours = Colours::kMayBecomeGrey,
                int32_t times_smaller = 1) {
  // fmemopen() wants bytes that aren't const, hence the copy. It is declared first so that it
  // outlives the stream and the source that use it.
  std::vector<uint8_t> content(file.begin(), file.end());
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> opened(
      fmemopen(content.data(), content.size(), "rb"), std::fclose);
  PictureSource source(opened.get());
  return ReadJpeg(source, colours, times_smaller);
}

TEST(GreyJpeg, HasTheGreysOfItsColours) {
  for (const bool is_grey : {true, false}) {
    for (const bool is_progressive : {true, false}) {
      const std::vector<uint8_t> file = WrittenAsJpeg(is_grey, is_progressive);
      const PixPointer grey = Read(file);
      ASSERT_NE(grey, nullptr);
      const PixPointer expected = Grey(PixPointer(pixReadMem(file.data(), file.size())));
      l_int32 is_same = 0;
      pixEqual(grey.get(), expected.get(), &is_same);
      EXPECT_TRUE(is_same) << is_grey << is_progressive;
      // The two resolutions differ, so mixing them up would show.
      EXPECT_EQ(pixGetXRes(grey.get()), 150);
      EXPECT_EQ(pixGetYRes(grey.get()), 200);
    }
  }
}

TEST(GreyJpeg, MayKeepItsColours) {
  const std::vector<uint8_t> file = WrittenAsJpeg(false, false);
  const PixPointer read = Read(file, Colours::kKeep);
  const PixPointer expected(pixReadMem(file.data(), file.size()));
  ASSERT_NE(read, nullptr);
  ASSERT_EQ(pixGetDepth(read.get()), 32);
  // Compares whole words, so the byte that isn't a colour has to agree too.
  EXPECT_TRUE(
      std::equal(PixRow(expected.get(), 0), PixRow(expected.get(), 45), PixRow(read.get(), 0)));
  EXPECT_EQ(pixGetYRes(read.get()), pixGetYRes(expected.get()));
}

// In four inks, as printers have them, all over it.
std::vector<uint8_t> WrittenForPrinters() {
  constexpr JDIMENSION kSide = 16;
  jpeg_compress_struct jpeg = {};
  jpeg_error_mgr errors = {};
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* data = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&jpeg, &data, &size);
  jpeg.image_width = jpeg.image_height = kSide;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_CMYK;
  // Picks its settings by the colour space, so that has to be set before.
  jpeg_set_defaults(&jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  std::vector<uint8_t> row;
  for (JDIMENSION x = 0; x < kSide; ++x) row.insert(row.end(), {200, 100, 40, 230});
  for (JDIMENSION y = 0; y < kSide; ++y) {
    JSAMPLE* const rows = row.data();
    jpeg_write_scanlines(&jpeg, const_cast<JSAMPARRAY>(&rows), 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  // The library allocated the buffer and jpeg_destroy_compress() leaves it alone, so it is freed
  // here, after the bytes are copied into the result.
  const std::unique_ptr<unsigned char, decltype(&std::free)> owner(data, std::free);
  return {data, data + size};
}

TEST(GreyJpeg, MadeSmallerHasTheGreysOfInks) {
  const std::vector<uint8_t> file = WrittenForPrinters();
  // Only smaller pictures take the inks through the row reader; at full size it refuses them. Red,
  // for example, becomes 200 * 230 / 255 = 180.
  const PixPointer small = Read(file, Colours::kMayBecomeGrey, 2);
  ASSERT_NE(small, nullptr);
  const PixPointer expected = Grey(PixPointer(pixReadMem(file.data(), file.size())));
  // The picture has one colour all over, so its first pixel, the highest byte of the word, is
  // enough. The two ways may round differently.
  EXPECT_NEAR(PixRow(small.get(), 0)[0] >> 24, PixRow(expected.get(), 0)[0] >> 24, 2);
}

TEST(GreyJpeg, IsWhiteWhereItsFileIsCutOff) {
  const std::vector<uint8_t> file = WrittenAsJpeg(true, false);
  const PixPointer whole = Read(file), part = Read(std::span(file).first(file.size() - 99));
  ASSERT_NE(part, nullptr);
  EXPECT_EQ(PixRow(part.get(), 0)[0], PixRow(whole.get(), 0)[0]);
  // Four white pixels at the start of the last row.
  EXPECT_EQ(PixRow(part.get(), 44)[0], UINT32_MAX);
}

TEST(GreyJpeg, IsNotReadWhenDamaged) {
  const std::vector<uint8_t> file = WrittenAsJpeg(false, false);
  // Greys are asked for, so ReadJpeg() doesn't try its last way, which goes on with bad data. The
  // second half of a file lacks the marker that a JPEG starts with.
  EXPECT_EQ(Read(std::span(file).first(file.size() / 4)), nullptr);
  EXPECT_EQ(Read(std::span(file).last(file.size() / 2)), nullptr);
}

}  // namespace
}  // namespace dorvane
