/*
 * Checks GreyOfPng, which takes the bytes of a file, and ReadPng, which takes a PictureSource,
 * mostly against what Leptonica makes of the same pixels. Pictures are made in memory, written as
 * PNG, sometimes altered byte by byte, and read back. For ReadPng the bytes are opened with
 * fmemopen, which doesn't copy them, so the vector has to be declared before the stream and the
 * stream before the source. The two differ in what they turn down: GreyOfPng gives null for ink of
 * one bit and for half a file, while ReadPng keeps such ink and returns what it can of a damaged
 * file, with the source marked as damaged.
 */
#include "pictures/grey_png.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>
#include <png.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pictures/pix_parts.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

using testkit::TemporaryFolder;

// Many colours, with a different opacity in each row.
PixPointer ManyColours() {
  PixPointer picture(pixCreate(61, 45, 32));
  for (int32_t y = 0; y < 45; ++y) {
    // Row 0 is fully transparent, row 1 has an opacity of 30, row 8 one of 240, and from row 9 on,
    // where 6 * 45 = 270 is capped, all are opaque.
    const auto green = static_cast<uint32_t>(5 * y), opacity = std::min(6 * green, 255u);
    for (uint32_t x = 0; x < 61; ++x) {
      const uint32_t red = 4 * x;
      // Leptonica keeps red in the highest byte and opacity in the lowest. Red ends at 240 and
      // green at 220, so only their product has to be cut to a byte.
      PixRow(picture.get(), y)[x] = red << 24 | green << 16 | (red * green & 255) << 8 | opacity;
    }
  }
  // The two differ, so that a reader that swaps them or copies one into both is noticed.
  pixSetResolution(picture.get(), 150, 200);
  return picture;
}

// The buffer comes from Leptonica's malloc, so it's released with free, after its bytes have been
// copied into the vector.
std::vector<uint8_t> WrittenAsPng(Pix* picture) {
  l_uint8* data = nullptr;
  size_t size = 0;
  EXPECT_EQ(pixWriteMemPng(&data, &size, picture, 0), 0);
  const std::unique_ptr<l_uint8, decltype(&std::free)> owner(data, std::free);
  return {data, data + size};
}

TEST(GreyPng, HasTheGreysOfItsColours) {
  const PixPointer colours = ManyColours(), transparent = ManyColours();
  // A new picture of 32 bits counts as having three channels, and its opacity isn't written. With
  // four it is, so the same pixels give one opaque file and one transparent one.
  pixSetSpp(transparent.get(), 4);
  const PixPointer on_white(pixAlphaBlendUniform(transparent.get(), 0xFFFFFF00));
  const PixPointer grey(pixConvertTo8(colours.get(), 0));
  const PixPointer few(pixOctreeQuantNumColors(colours.get(), 100, 0));
  struct Case {
    const char* name;
    Pix *written, *shown;
  };
  for (const Case& picture : {Case{"grey", grey.get(), grey.get()},
                              {"in colour", colours.get(), colours.get()},
                              {"transparent", transparent.get(), on_white.get()},
                              {"with a palette", few.get(), few.get()}}) {
    const PixPointer read = GreyOfPng(WrittenAsPng(picture.written));
    ASSERT_NE(read, nullptr) << picture.name;
    const PixPointer expected(pixConvertTo8(picture.shown, 0));
    l_int32 is_same = 0;
    // The greys must be the same to the last bit, so the weights and the rounding of the colours
    // have to match those of pixConvertTo8.
    pixEqual(read.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same) << picture.name;
    EXPECT_EQ(pixGetXRes(read.get()), 150);
    EXPECT_EQ(pixGetYRes(read.get()), 200);
  }
}

TEST(GreyPng, LightPrintOnNothingStandsOnDarkPaper) {
  // kNothing is white with an opacity of 0. What tells it from kWhite is the lowest byte alone.
  constexpr uint32_t kWhite = 0xFFFFFFFF, kInk = 0x000000FF, kNothing = 0xFFFFFF00;
  struct Case {
    const char* name;
    uint32_t ground, print;
    int32_t grey_of_ground, grey_of_print;
  };
  for (const Case& picture : {Case{"white letters", kNothing, kWhite, 20, 255},
                              {"black letters", kNothing, kInk, 255, 0},
                              {"a white page", kWhite, kWhite, 255, 255},
                              {"nothing at all", kNothing, kNothing, 255, 255}}) {
    const PixPointer letters = Checked(pixCreate(61, 40, 32));
    pixSetSpp(letters.get(), 4);
    pixSetAllArbitrary(letters.get(), picture.ground);
    // A single pixel of print is enough to decide the paper: with white it turns to 20, with black
    // it stays at 255.
    pixSetPixel(letters.get(), 30, 20, picture.print);
    const PixPointer read = GreyOfPng(WrittenAsPng(letters.get()));
    ASSERT_NE(read, nullptr) << picture.name;
    EXPECT_EQ(GET_DATA_BYTE(PixRow(read.get(), 5), 5), picture.grey_of_ground) << picture.name;
    EXPECT_EQ(GET_DATA_BYTE(PixRow(read.get(), 20), 30), picture.grey_of_print) << picture.name;
  }
}

// Its rows come in seven passes.
TEST(GreyPng, MayBeInterlaced) {
  const PixPointer colours = ManyColours(), grey = Grey(PixPointer(pixClone(colours.get())));
  const TemporaryFolder folder;
  const std::string path = folder.Path("interlaced.png");
  std::FILE* const to = std::fopen(path.c_str(), "wb");
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_init_io(png, to);
  png_set_IHDR(png, info, 61, 45, 8, PNG_COLOR_TYPE_GRAY_ALPHA, PNG_INTERLACE_ADAM7, 0, 0);
  png_write_info(png, info);
  // libpng wants all 45 rows in each pass and picks the pixels that belong to it, so the whole
  // picture is handed over again every time.
  for (int passes = png_set_interlace_handling(png); passes > 0; --passes) {
    for (int32_t y = 0; y < 45; ++y) {
      std::vector<uint8_t> row;
      for (int32_t x = 0; x < 61; ++x) {
        row.push_back(static_cast<uint8_t>(GET_DATA_BYTE(PixRow(grey.get(), y), x)));
        // Full opacity, so that the greys must come back unchanged although the file has a second
        // channel.
        row.push_back(255);
      }
      png_write_row(png, row.data());
    }
  }
  png_write_end(png, info);
  png_destroy_write_struct(&png, &info);
  // Closing writes out what is still buffered; the file is read again right after.
  std::fclose(to);
  std::ifstream file(path, std::ios::binary);
  const std::vector<char> content(std::istreambuf_iterator<char>(file), {});
  const PixPointer read =
      GreyOfPng({reinterpret_cast<const uint8_t*>(content.data()), content.size()});
  ASSERT_NE(read, nullptr);
  l_int32 is_same = 0;
  pixEqual(read.get(), grey.get(), &is_same);
  EXPECT_TRUE(is_same);
}

TEST(GreyPng, KeepsInkAsItIs) {
  const PixPointer ink(pixConvertTo1(ManyColours().get(), 128));
  std::vector<uint8_t> file = WrittenAsPng(ink.get());
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> opened(
      fmemopen(file.data(), file.size(), "rb"), std::fclose);
  PictureSource source(opened.get());
  const PixPointer read = ReadPng(source, Colours::kMayBecomeGrey, 1);
  ASSERT_NE(read, nullptr);
  l_int32 is_same = 0;
  // Pictures of different depths aren't equal here, so this also fails if the ink has become grey
  // of 8 bits.
  pixEqual(read.get(), ink.get(), &is_same);
  EXPECT_TRUE(is_same);
  EXPECT_EQ(pixGetYRes(read.get()), 200);
}

TEST(GreyPng, MayKeepItsColours) {
  const PixPointer colours = ManyColours();
  std::vector<uint8_t> file = WrittenAsPng(colours.get());
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> opened(
      fmemopen(file.data(), file.size(), "rb"), std::fclose);
  PictureSource source(opened.get());
  const PixPointer read = ReadPng(source, Colours::kKeep, 1);
  const PixPointer expected(pixReadMem(file.data(), file.size()));
  ASSERT_NE(read, nullptr);
  ASSERT_EQ(pixGetDepth(read.get()), 32);
  // At 32 bits a row of 61 pixels fills its 61 words without padding, so all rows can be compared
  // in one run. Row 45 is just the end of the last one.
  EXPECT_TRUE(
      std::equal(PixRow(expected.get(), 0), PixRow(expected.get(), 45), PixRow(read.get(), 0)));
  EXPECT_EQ(pixGetYRes(read.get()), 200);
}

TEST(GreyPng, MayHaveOneTransparentGrey) {
  using std::string_view_literals::operator""sv;
  // A whole chunk: its length of 2, its kind, the grey 0x00C8 = 200 in two bytes, and its
  // checksum. Another grey would need another checksum. The suffix keeps the zeros, at the first
  // of which a plain C string would end.
  constexpr std::string_view kGrey200 = "\0\0\0\x02tRNS\0\xC8\xE3\x2C\x87\xBA"sv;
  // 8 bytes of signature, then 4 of length, 4 of kind, 13 of data and 4 of checksum. The
  // transparent grey has to be stated before the pixels.
  constexpr ptrdiff_t kToFirstChunk = 33;  // behind the header
  const PixPointer grey = Checked(pixCreate(40, 30, 8));
  pixSetAllArbitrary(grey.get(), 200);
  pixSetPixel(grey.get(), 7, 9, 60);
  std::vector<uint8_t> file = WrittenAsPng(grey.get());
  file.insert(file.begin() + kToFirstChunk, kGrey200.begin(), kGrey200.end());
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> opened(
      fmemopen(file.data(), file.size(), "rb"), std::fclose);
  PictureSource source(opened.get());
  const PixPointer read = ReadPng(source, Colours::kKeep, 1);
  ASSERT_NE(read, nullptr);
  ASSERT_EQ(pixGetDepth(read.get()), 8);
  EXPECT_EQ(GET_DATA_BYTE(PixRow(read.get(), 9), 7), 60);
  // This neighbour was written as 200, the transparent grey, so it shows white paper, while the 60
  // beside it stays.
  EXPECT_EQ(GET_DATA_BYTE(PixRow(read.get(), 9), 8), 255);
}

TEST(GreyPng, IsWhiteWhereItsFileIsCutOff) {
  const PixPointer colours = ManyColours(), ink(pixConvertTo1(colours.get(), 128)),
                   few(pixOctreeQuantNumColors(colours.get(), 100, 0));
  for (Pix* const picture : {colours.get(), ink.get(), few.get()}) {
    SCOPED_TRACE(pixGetDepth(picture));
    std::vector<uint8_t> file = WrittenAsPng(picture);
    // The closing chunk takes only 12 bytes, so the cut reaches into the compressed pixels and the
    // last rows are lost.
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> part(
        fmemopen(file.data(), file.size() - 60, "rb"), std::fclose);
    PictureSource source(part.get());
    const PixPointer read = ReadPng(source, Colours::kMayBecomeGrey, 1);
    ASSERT_NE(read, nullptr);
    EXPECT_TRUE(source.IsDamaged());
    const PixPointer whole(pixConvertTo8(picture, 0));
    EXPECT_EQ(PixRow(read.get(), 0)[0], PixRow(whole.get(), 0)[0]);
    // Four white pixels at 8 bits. At one bit a pixel the same word would be 32 pixels of ink, so
    // the cut-off ink has to come back as grey, too.
    EXPECT_EQ(PixRow(read.get(), 44)[0], UINT32_MAX);
  }
}

TEST(GreyPng, IsReadAsFarAsItsFileIsSound) {
  const PixPointer colours = ManyColours();
  std::vector<uint8_t> file = WrittenAsPng(colours.get());
  // Flipping all bits is sure to change the byte, whatever it was. It lies amid the compressed
  // pixels, so the first row, which is compared below, can still be restored.
  file[file.size() / 2] ^= 0xFF;
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> opened(
      fmemopen(file.data(), file.size(), "rb"), std::fclose);
  PictureSource source(opened.get());
  const PixPointer read = ReadPng(source, Colours::kMayBecomeGrey, 1);
  ASSERT_NE(read, nullptr);
  EXPECT_TRUE(source.IsDamaged());
  const PixPointer whole(pixConvertTo8(colours.get(), 0));
  EXPECT_EQ(PixRow(read.get(), 0)[0], PixRow(whole.get(), 0)[0]);
}

TEST(GreyPng, LeavesOthersAndDamagedOnes) {
  const PixPointer colours = ManyColours(), ink(pixConvertTo1(colours.get(), 128));
  EXPECT_EQ(GreyOfPng(WrittenAsPng(ink.get())), nullptr);
  const std::vector<uint8_t> file = WrittenAsPng(colours.get());
  EXPECT_EQ(GreyOfPng(std::span(file).first(file.size() / 2)), nullptr);
  EXPECT_EQ(GreyOfPng({}), nullptr);
}

}  // namespace
}  // namespace dorvane
