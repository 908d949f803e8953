/*
 * Tests the decoder with strips that libtiff encodes from made pages, with codes written out by
 * hand and with strips changed at random. Decode is the way through for nearly all of it: it calls
 * DecodeRow until it has enough rows or gets another result than kRow, and hands each finished row
 * on as the one above. RowsOf gives the same form of the page to compare with. Input stays in the
 * decoder between calls, so going on after a pause takes the same decoder and stream.
 */
#include "engine/zones/fax_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "testkit/bitmap_art.h"
#include "testkit/delivery.h"
#include "testkit/tiff_strip.h"

namespace dorvane {
namespace {

using Bytes = std::vector<uint8_t>;
using testkit::Delivery;

struct TiffCoding {
  const char* name;
  FaxCoding coding;
  uint16_t compression;
  uint32_t options;
};
constexpr TiffCoding kCodings[] = {
    {"modified Huffman", FaxCoding::kModifiedHuffman, COMPRESSION_CCITTRLE, 0},
    {"Group 3", FaxCoding::kGroup3, COMPRESSION_CCITTFAX3, 0},
    {"Group 3 with fill", FaxCoding::kGroup3, COMPRESSION_CCITTFAX3, GROUP3OPT_FILLBITS},
    {"Group 3 in two dimensions", FaxCoding::kGroup3TwoDimensional, COMPRESSION_CCITTFAX3,
     GROUP3OPT_2DENCODING},
    {"the same with fill", FaxCoding::kGroup3TwoDimensional, COMPRESSION_CCITTFAX3,
     GROUP3OPT_2DENCODING | GROUP3OPT_FILLBITS},
    {"Group 4", FaxCoding::kGroup4, COMPRESSION_CCITTFAX4, 0}};

Bytes Encode(const Bitmap& image, const TiffCoding& coding, uint16_t fill_order) {
  return testkit::TiffStrip(image, coding.compression, coding.options, fill_order);
}

// The rows that come out, and what stopped them.
struct Decoded {
  std::vector<Bytes> rows;
  // Stays kRow when the number of rows ends the loop.
  FaxResult result = FaxResult::kRow;
};
Decoded Decode(CcittFaxDecoder& decoder, EngineStream& stream, int width, int most_rows) {
  Decoded decoded;
  while (static_cast<int>(decoded.rows.size()) < most_rows) {
    // A byte that DecodeRow failed to write would keep this pattern and show up in the comparison.
    Bytes row(static_cast<size_t>(width + 7) / 8, 0xAA);
    const uint8_t* above = decoded.rows.empty() ? nullptr : decoded.rows.back().data();
    decoded.result = decoder.DecodeRow(stream, row.data(), above);
    if (decoded.result != FaxResult::kRow) break;
    decoded.rows.push_back(std::move(row));
  }
  return decoded;
}

std::vector<Bytes> RowsOf(const Bitmap& image) {
  std::vector<Bytes> rows;
  for (int y = 0; y < image.height(); ++y) {
    // The spare bits of the last byte are compared as well, so they must be alike on both sides.
    rows.emplace_back(image.Row(y), image.Row(y) + (image.width() + 7) / 8);
  }
  return rows;
}

// Rows of long and short runs, each like the one above but for a few changes.
Bitmap RandomPage(int width, int height, unsigned seed) {
  Bitmap page(width, height);
  std::mt19937 random(seed);
  // From 0 to end - 1. A plain remainder gives the same page for a seed with any standard library,
  // which a standard distribution needn't.
  const auto pick = [&random](int end) { return static_cast<int>(random() % unsigned(end)); };
  for (int y = 0; y < height; ++y) {
    // About seven rows in eight start as a copy, which gives the codings by the row above
    // something to refer to.
    if (y > 0 && pick(8) != 0) std::memcpy(page.Row(y), page.Row(y - 1), size_t(width + 7) / 8);
    for (int i = pick(5); i > 0; --i) {
      const int first = pick(width);
      // About one run in three may reach across the page; the others have at most 9 pixels. The
      // end is held inside the row, so the spare bits aren't touched.
      const int last = std::min(first + pick(pick(3) == 0 ? width : 9), width - 1);
      pick(2) == 0 ? BitSpanSet(page.Row(y), first, last) : BitSpanClear(page.Row(y), first, last);
    }
  }
  return page;
}

TEST(FaxDecoder, ReadsWhatLibtiffWrites) {
  for (const TiffCoding& coding : kCodings) {
    // Rows of 1 and 7 pixels don't fill a byte. At 9001, a run may exceed 2560, the longest that
    // one code can tell, and takes several.
    for (const int width : {1, 7, 64, 1728, 9001}) {
      // Widths 64 and 1728 are sent with the lowest bit first, the odd ones with the highest, so
      // both ways of reading bytes are used.
      const uint16_t order = width % 2 != 0 ? FILLORDER_MSB2LSB : FILLORDER_LSB2MSB;
      const Bitmap page = width == 64 ? testkit::RandomBitmap(width, 40, 1)
                                      : RandomPage(width, 120, static_cast<unsigned>(width));
      const Bytes strip = Encode(page, coding, order);
      Delivery stream(strip);
      CcittFaxDecoder decoder(coding.coding, width, page.height(), order == FILLORDER_LSB2MSB);
      const Decoded decoded = Decode(decoder, stream, width, page.height());
      ASSERT_TRUE(decoded.rows == RowsOf(page))
          << coding.name << ", " << width << " pixels, " << decoded.rows.size() << " rows";
      Bytes row(static_cast<size_t>(width + 7) / 8);
      // What the encoder has put behind the last row, such as padding or closing codes, must not
      // come out as another row.
      EXPECT_EQ(decoder.DecodeRow(stream, row.data(), nullptr), FaxResult::kEnd) << coding.name;
    }
  }
}

TEST(FaxDecoder, GoesOnWhereTheStreamWasCut) {
  const Bitmap page = RandomPage(500, 30, 3);
  for (const TiffCoding& coding : kCodings) {
    const Bytes strip = Encode(page, coding, FILLORDER_MSB2LSB);
    for (const size_t piece : {1, 2, 7, 50}) {
      Delivery stream(strip, 0);
      CcittFaxDecoder decoder(coding.coding, 500, page.height());
      std::vector<Bytes> rows;
      // Each pause is answered with one more piece, so with single bytes a row is begun many times
      // over. Decode starts with no row above after a pause, which matters only for damaged rows,
      // and here are none.
      while (static_cast<int>(rows.size()) < page.height()) {
        const Decoded more = Decode(decoder, stream, 500, page.height());
        rows.insert(rows.end(), more.rows.begin(), more.rows.end());
        if (more.result != FaxResult::kPaused) break;
        stream.Deliver(piece);
      }
      ASSERT_TRUE(rows == RowsOf(page)) << coding.name << " in pieces of " << piece;
    }
  }
}

// Codes as they are sent, padded to whole bytes.
Bytes Bits(const std::string& codes) {
  Bytes bytes;
  size_t count = 0;
  for (const char bit : codes) {
    if (bit == ' ') continue;
    if (count % 8 == 0) bytes.push_back(0);
    if (bit == '1') bytes.back() = static_cast<uint8_t>(bytes.back() | 0x80 >> count % 8);
    ++count;
  }
  return bytes;
}

TEST(FaxDecoder, DamagedRowsShowTheOneAbove) {
  const std::string eol = " 000000000001 ";
  const std::string row_a = "1011 011 ";  // 4 white, 4 black
  const std::string row_b = "00110101 000101 ";
  // After 4 white, no black code begins with eight zeros. The row is damaged there, and the search
  // for the next end of line starts.
  const std::string bad = "1011 00000000 1111 ";
  const std::string too_long = "00111 ";
  // Two changes at offset 0: below row_a they fall on 4 and 8 again.
  const std::string above = "1 1 ";  // as the row above
  const uint8_t a = 0x0F, b = 0xFF;
  // In \"up to a row of its own\", the row behind the bad one has the tag 0 and is lost with it,
  // so four coded rows give three.
  const struct {
    const char* name;
    FaxCoding coding;
    std::string codes;
    Bytes rows;
    FaxResult result;
  } kCases[] = {
      {"one in three",
       FaxCoding::kGroup3,
       eol + row_a + eol + bad + eol + row_b,
       {a, a, b},
       FaxResult::kEnd},
      {"the first", FaxCoding::kGroup3, eol + too_long + eol + row_b, {0, b}, FaxResult::kEnd},
      {"end of line inside",
       FaxCoding::kGroup3,
       eol + row_a + eol + "1011" + eol + row_b,
       {a, a, b},
       FaxResult::kEnd},
      {"the last", FaxCoding::kGroup3, eol + row_a + eol + bad, {a}, FaxResult::kEnd},
      {"too many",
       FaxCoding::kGroup3,
       eol + bad + eol + bad + eol + bad + eol + row_a,
       {0, 0},
       FaxResult::kUndecodable},
      {"up to a row of its own",
       FaxCoding::kGroup3TwoDimensional,
       eol + "1" + row_a + eol + "0" + bad + eol + "0" + above + eol + "1" + row_b,
       {a, a, b},
       FaxResult::kEnd},
      {"no ends of lines", FaxCoding::kModifiedHuffman, bad + row_a, {}, FaxResult::kUndecodable},
      {"no ends of lines",
       FaxCoding::kGroup4,
       "001" + row_a + "0000001",
       {a},
       FaxResult::kUndecodable},
      {"a change before the last one",
       FaxCoding::kGroup4,
       "001 1100 10  001 0111 11 0000010",
       {0x07},
       FaxResult::kUndecodable},
      {"end of block",
       FaxCoding::kGroup4,
       "001" + row_a + above + eol + eol,
       {a, a},
       FaxResult::kEnd},
      {"end of block inside",
       FaxCoding::kGroup4,
       "001" + row_a + "1" + eol + eol,
       {a},
       FaxResult::kUndecodable},
  };
  for (const auto& c : kCases) {
    const Bytes data = Bits(c.codes);
    Delivery stream(data);
    // 8 pixels make one byte a row. 4 rows allow 2 damaged ones, so in \"too many\" the third ends
    // the decoding before row_a is reached.
    CcittFaxDecoder decoder(c.coding, 8, 4);
    const Decoded decoded = Decode(decoder, stream, 8, 9);
    Bytes rows;
    for (const Bytes& row : decoded.rows) rows.push_back(row[0]);
    EXPECT_EQ(rows, c.rows) << c.name;
    EXPECT_EQ(decoded.result, c.result) << c.name;
  }
}

TEST(FaxDecoder, EachStripStandsByItself) {
  const Bitmap page = RandomPage(300, 20, 9);
  for (const TiffCoding& coding : kCodings) {
    const Bytes strip = Encode(page, coding, FILLORDER_MSB2LSB);
    CcittFaxDecoder decoder(coding.coding, 300, 40);
    for (int i = 0; i < 2; ++i) {
      Delivery stream(strip);
      EXPECT_TRUE(Decode(decoder, stream, 300, 20).rows == RowsOf(page)) << coding.name;
      // Without this, bits left from the first strip would be read in front of the second, and its
      // first row might refer to the last one of the first.
      decoder.Restart();
    }
  }
}

TEST(FaxDecoder, MutatedStripsDoNoHarm) {
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 2'000;
  const int width = 200, height = 24;
  std::vector<Bytes> strips;
  for (const TiffCoding& coding : kCodings) {
    strips.push_back(Encode(RandomPage(width, height, 4), coding, FILLORDER_MSB2LSB));
  }
  std::mt19937 random(11);
  int unharmed = 0;
  for (int round = 0; round < rounds; ++round) {
    const size_t coding = random() % strips.size();
    Bytes strip = strips[coding];
    for (unsigned i = random() % 6 + 1; i > 0; --i) {
      const auto at = strip.begin() + random() % static_cast<long>(strip.size());
      const auto length = std::min<long>(random() % 20, strip.end() - at);
      switch (random() % 4) {
        case 0:
          *at = static_cast<uint8_t>(random());
          break;
        case 1:
          *at = static_cast<uint8_t>(*at ^ 1u << random() % 8);
          break;
        case 2:
          std::fill_n(at, length, static_cast<uint8_t>(random() % 2 * 255));
          break;
        default:
          // At least one byte stays, as the next change takes a remainder by the size of the
          // strip.
          strip.erase(at, at + std::min<long>(length, static_cast<long>(strip.size()) - 1));
      }
    }
    Delivery stream(strip);
    CcittFaxDecoder decoder(kCodings[coding].coding, width, height);
    // The limit is far above the 24 rows that were encoded, so reaching it means that rows come
    // without using up data.
    const Decoded decoded = Decode(decoder, stream, width, 1000);
    ASSERT_NE(decoded.result, FaxResult::kPaused);
    ASSERT_LT(decoded.rows.size(), 1000u) << "the data never end";
    unharmed += decoded.result == FaxResult::kEnd ? 1 : 0;
  }
  // Counted are the strips that came to kEnd, with damaged rows or without. If nearly all stopped
  // early, the later rows would hardly be tested.
  EXPECT_GT(unharmed, rounds / 10);
}

}  // namespace
}  // namespace dorvane
