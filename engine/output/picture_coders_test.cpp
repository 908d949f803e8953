/*
 * Checks the strip coders in two ways: libtiff decodes strips of many widths and the pixels are
 * compared with the source, and short inputs are compared with the expected bytes or packet
 * headers. Encode packs a bitmap's rows and picks the coder, and Decode puts the coded strip into
 * a TIFF file and reads it back. Whatever libtiff reports goes to one global list, which has to be
 * empty at the end of the decoding test.
 */
#include "engine/output/picture_coders.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <string>
#include <vector>

#include "testkit/bitmap_art.h"
#include "testkit/temporary_folder.h"
#include "testkit/tiff_strip.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::RandomBitmap;

// Takes exactly the bytes that hold pixels from each row, as PackedRows allows no gaps: 9 pixels
// make 2 bytes a row.
EngineVector<uint8_t> Packed(const Bitmap& image) {
  EngineVector<uint8_t> rows;
  for (int y = 0; y < image.height(); ++y) {
    rows.insert(rows.end(), image.Row(y), image.Row(y) + (image.width() + 7) / 8);
  }
  return rows;
}

EngineVector<uint8_t> Encode(const Bitmap& image, PictureCompression compression) {
  const EngineVector<uint8_t> rows = Packed(image);
  // The strip only points into `rows`, which has to outlive the coding below.
  const PackedRows strip{rows.data(), image.width(), image.height()};
  EngineVector<uint8_t> coded;
  if (IsFaxCompression(compression)) {
    FaxStripEncode(strip, compression, coded);
  } else {
    for (int y = 0; y < strip.count; ++y) {
      // Each row is packed by itself, so no packet runs from one row into the next.
      PackBitsRow({strip.Row(y), static_cast<size_t>(strip.RowBytes())}, coded);
    }
  }
  return coded;
}

// libtiff takes a plain function as its handler, which can't carry a list of its own, so the
// messages are collected here.
std::vector<std::string> g_complaints;
void Complain(const char*, const char* format, va_list values) {
  char text[200];
  vsnprintf(text, sizeof(text), format, values);
  g_complaints.emplace_back(text);
}

// libtiff's opinion of a strip.
Art Decode(const EngineVector<uint8_t>& strip, const Bitmap& image, uint16_t compression,
           uint32_t options) {
  const testkit::TemporaryFolder folder;
  const std::string path = folder.Path("strip.tif");
  TIFF* file = testkit::TiffCreate(path, image, compression, options);
  std::vector<uint8_t> bytes(strip.begin(), strip.end());
  bytes.resize(bytes.size() + 4);  // libtiff looks ahead, and miscounts where the data ends
  TIFFWriteRawStrip(file, 0, bytes.data(), static_cast<tmsize_t>(bytes.size()));
  // Closing writes the directory, without which the file couldn't be opened again below.
  TIFFClose(file);

  file = TIFFOpen(path.c_str(), "r");
  Bitmap decoded(image.width(), image.height());
  std::vector<uint8_t> row(static_cast<size_t>(TIFFScanlineSize(file)));
  for (int y = 0; y < image.height(); ++y) {
    // Rows depend on what was decoded before them in the strip, so they are asked for in order
    // from 0.
    EXPECT_EQ(TIFFReadScanline(file, row.data(), static_cast<uint32_t>(y)), 1);
    std::copy(row.begin(), row.end(), decoded.Row(y));
  }
  TIFFClose(file);
  return BitmapArt(decoded);
}

TEST(PictureCoders, LibtiffDecodesEveryStrip) {
  TIFFSetErrorHandler(Complain);
  TIFFSetWarningHandler(Complain);
  const struct {
    PictureCompression compression;
    uint16_t tiff_compression;
    uint32_t options;
  } coders[] = {
      {PictureCompression::kModifiedHuffman, COMPRESSION_CCITTRLE, 0},
      {PictureCompression::kGroup3, COMPRESSION_CCITTFAX3, 0},
      {PictureCompression::kGroup3Aligned, COMPRESSION_CCITTFAX3, GROUP3OPT_FILLBITS},
      {PictureCompression::kGroup4, COMPRESSION_CCITTFAX4, 0},
      {PictureCompression::kPackBits, COMPRESSION_PACKBITS, 0},
  };
  std::vector<Bitmap> images;
  // Widths up to 70 go through every number of used bits in a row's last byte.
  for (int width = 1; width <= 70; ++width) {
    images.push_back(RandomBitmap(width, 6, static_cast<unsigned>(width), width * 7 % 101));
  }
  // Long runs of either colour, and rows that begin black.
  Bitmap wide(31999, 4);
  for (const int y : {1, 2}) BitSpanSet(wide.Row(y), y == 1 ? 0 : 5000, 31998);
  // The 2560 white pixels in front are the longest run that a single make-up code of the fax
  // codings stands for. A terminating code for 0 pixels has to follow it.
  BitSpanSet(wide.Row(3), 2560, 2560 + 1791);
  images.push_back(std::move(wide));
  images.push_back(RandomBitmap(2480, 100, 5, 10));
  for (const auto& [compression, tiff_compression, options] : coders) {
    for (const Bitmap& image : images) {
      const EngineVector<uint8_t> strip = Encode(image, compression);
      ASSERT_EQ(Decode(strip, image, tiff_compression, options), BitmapArt(image))
          << tiff_compression << ' ' << image.width();
    }
  }
  // libtiff can get over some damage with no more than a warning, so equal pixels alone wouldn't
  // prove that a strip is well formed.
  EXPECT_EQ(g_complaints, std::vector<std::string>());
}

// The 13 bits of the white row fill two bytes in modified Huffman. Group 3 has an end-of-line
// code, 000000000001, before and after them, and the aligned kind puts in zeros so that these
// codes end with a byte. Group 4 needs one bit for a row like the white one above it, then two
// such codes: 25 bits in four bytes.
TEST(PictureCoders, EndsOfLinesAndStrips) {
  const Bitmap white(100, 1);
  const struct {
    PictureCompression compression;
    std::vector<uint8_t> coded;
  } cases[] = {
      // 64 and 36 pixels: 11011 00010101
      {PictureCompression::kModifiedHuffman, {0b11011000, 0b10101000}},
      {PictureCompression::kGroup3, {0x00, 0b00011101, 0b10001010, 0b10000000, 0b00001000}},
      {PictureCompression::kGroup3Aligned, {0x00, 0x01, 0b11011000, 0b10101000, 0x00, 0x01}},
      {PictureCompression::kGroup4, {0x80, 0x08, 0x00, 0x80}},
  };
  for (const auto& [compression, coded] : cases) {
    const EngineVector<uint8_t> strip = Encode(white, compression);
    EXPECT_EQ(std::vector<uint8_t>(strip.begin(), strip.end()), coded)
        << static_cast<int>(compression);
  }
}

TEST(PictureCoders, PackBitsPackets) {
  std::vector<uint8_t> different(300);
  // The values count up and wrap after 255, so no neighbours are equal and all bytes are literals:
  // 300 = 128 + 128 + 44, with the headers 127, 127 and 43.
  for (size_t i = 0; i < different.size(); ++i) different[i] = static_cast<uint8_t>(i);
  const auto sizes = [](std::span<const uint8_t> row) {
    EngineVector<uint8_t> coded;
    PackBitsRow(row, coded);
    std::vector<int> packets;
    for (size_t i = 0; i < coded.size();) {
      // Headers are signed: 0xFD is -3 and announces four equal bytes.
      const int packet = static_cast<int8_t>(coded[i]);
      packets.push_back(packet);
      // A negative header is followed by one byte, any other by one byte more than its value. With
      // the header itself that makes steps of 2 or of the value plus 2.
      i += packet < 0 ? 2 : static_cast<size_t>(packet) + 2;
    }
    return packets;
  };
  EXPECT_EQ(sizes(different), (std::vector<int>{127, 127, 43}));
  EXPECT_EQ(sizes(std::vector<uint8_t>{7}), (std::vector<int>{0}));
  EXPECT_EQ(sizes(std::vector<uint8_t>{7, 7}), (std::vector<int>{-1}));
  EXPECT_EQ(sizes(std::vector<uint8_t>{1, 7, 7, 7, 7, 2, 3}), (std::vector<int>{0, -3, 1}));
  // The first packet takes 128 bytes, header 1 - 128 = -127. The one left over gets 1 - 1 = 0,
  // which reads as a single literal.
  EXPECT_EQ(sizes(std::vector<uint8_t>(129, 7)), (std::vector<int>{-127, 0}));
}

}  // namespace
}  // namespace dorvane
