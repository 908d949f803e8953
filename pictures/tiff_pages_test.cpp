/*
 * Writes small TIFFs with libtiff or Leptonica into a temporary folder and checks what the page
 * reader makes of them. A test closes its TIFF, opens the path again with stdio, puts a
 * PictureSource on that file and looks at the Pix or JPEG that comes back. TIFFClose has to come
 * before the reading, as it writes out what is still pending. The cases run from codings, tiles,
 * transparency and byte orders to pages overwritten with wrong bytes.
 */
#include "pictures/tiff_pages.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>
#include <tiffio.h>

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "pictures/pix_parts.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

using testkit::TemporaryFolder;

// 48 x 48 pixels of many colours, in strips of 16 rows.
void WriteColours(const std::string& path, uint16_t compression, uint16_t colours) {
  TIFF* tiff = TIFFOpen(path.c_str(), "w");
  // TIFFSetField takes its values through varargs, where tags of 16 and of 32 bits both accept an
  // int, so one table serves them. The resolutions are doubles and are set apart.
  for (const auto& [tag, value] : {std::pair(TIFFTAG_IMAGEWIDTH, 48),
                                   {TIFFTAG_IMAGELENGTH, 48},
                                   {TIFFTAG_ROWSPERSTRIP, 16},
                                   {TIFFTAG_BITSPERSAMPLE, 8},
                                   {TIFFTAG_SAMPLESPERPIXEL, 3},
                                   {TIFFTAG_COMPRESSION, compression},
                                   {TIFFTAG_PHOTOMETRIC, colours},
                                   {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG},
                                   {TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER}}) {
    TIFFSetField(tiff, static_cast<uint32_t>(tag), value);
  }
  // The tag belongs to the JPEG codec, so the compression must be set before it. With
  // PHOTOMETRIC_YCBCR it makes libtiff convert the RGB rows itself; without it they would have to
  // be YCbCr already.
  if (compression == COMPRESSION_JPEG) {
    TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
  }
  // Per centimetre: 118.11 x 2.54 is about 300 to the inch, and 78.74 x 2.54 about 200.
  TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 118.11);
  TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 78.74);
  for (uint32_t y = 0; y < 48; ++y) {
    std::vector<uint8_t> row;
    for (uint32_t x = 0; x < 48; ++x) {
      // The first two reach 235 at most, but x * y wraps at 256: 47 * 47 = 2209 is stored as 161.
      for (const uint32_t value : {5 * x, 5 * y, x * y}) row.push_back(static_cast<uint8_t>(value));
    }
    TIFFWriteScanline(tiff, row.data(), y, 0);
  }
  TIFFClose(tiff);
}

using FilePointer = std::unique_ptr<std::FILE, decltype(&std::fclose)>;

// Each call makes its own source, so a test can read one open file twice, at full size and then at
// half.
PixPointer Read(std::FILE* file, Colours colours, int32_t times_smaller = 1) {
  PictureSource first_page(file);
  return ReadTiffPage(first_page, colours, times_smaller);
}

// The page is read straight to grey, while the expected picture is decoded in colour by Leptonica
// and greyed afterwards. Both ways must agree in every pixel, for JPEG too.
TEST(TiffPages, HaveTheGreysOfTheirColours) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("colours.tif");
  for (const auto& [compression, colours] : {std::pair(COMPRESSION_NONE, PHOTOMETRIC_RGB),
                                             {COMPRESSION_LZW, PHOTOMETRIC_RGB},
                                             {COMPRESSION_JPEG, PHOTOMETRIC_YCBCR}}) {
    WriteColours(path, static_cast<uint16_t>(compression), static_cast<uint16_t>(colours));
    const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
    const PixPointer read = Read(file.get(), Colours::kMayBecomeGrey);
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(pixGetDepth(read.get()), 8);
    const PixPointer expected = Grey(PixPointer(pixRead(path.c_str())));
    // pixEqual answers through the pointer and returns only whether it failed, so the 0 here lets
    // a failed comparison count as a difference.
    l_int32 is_same = 0;
    pixEqual(read.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same) << compression;
    EXPECT_EQ(pixGetXRes(read.get()), 300);
    EXPECT_EQ(pixGetYRes(read.get()), 200);
  }
}

// 48 rows in strips of 16 are three separately coded JPEG strips in the file. The stored data must
// decode as one JPEG of all the rows, with the same pixels that Leptonica gets from the TIFF.
TEST(TiffPages, HandOnTheirJpegsAsOne) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("colours.tif");
  WriteColours(path, COMPRESSION_JPEG, PHOTOMETRIC_RGB);
  const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
  PictureSource first_page(file.get());
  const StoredPicture stored = StoredTiffPage(first_page);
  ASSERT_EQ(stored.coding, PictureCoding::kJpeg);
  const PixPointer shown(pixReadMemJpeg(stored.data.data(), stored.data.size(), 0, 1, nullptr, 0));
  const PixPointer expected(pixRead(path.c_str()));
  l_int32 is_same = 0;
  pixEqual(shown.get(), expected.get(), &is_same);
  EXPECT_TRUE(is_same);
}

TEST(TiffPages, MayHaveTilesOfOneColour) {
  constexpr uint32_t kSide = 16, kRed = 10, kGreen = 200, kBlue = 90;
  const TemporaryFolder folder;
  const std::string path = folder.Path("tiles.tif");
  TIFF* tiff = TIFFOpen(path.c_str(), "w");
  for (const auto& [tag, value] : {std::pair(TIFFTAG_IMAGEWIDTH, kSide),
                                   {TIFFTAG_IMAGELENGTH, kSide},
                                   {TIFFTAG_TILEWIDTH, kSide},
                                   {TIFFTAG_TILELENGTH, kSide},
                                   {TIFFTAG_BITSPERSAMPLE, 8},
                                   {TIFFTAG_COMPRESSION, COMPRESSION_LZW},
                                   {TIFFTAG_SAMPLESPERPIXEL, 3},
                                   {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
                                   {TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE}}) {
    TIFFSetField(tiff, static_cast<uint32_t>(tag), value);
  }
  // With separate planes the tile numbers run through one colour after the other. The picture
  // fills a single tile, so tile 0 is all of red, 1 of green and 2 of blue.
  uint32_t tile = 0;
  for (const uint32_t colour : {kRed, kGreen, kBlue}) {
    std::vector<uint8_t> pixels(kSide * kSide, static_cast<uint8_t>(colour));
    TIFFWriteEncodedTile(tiff, tile++, pixels.data(), static_cast<tmsize_t>(pixels.size()));
  }
  TIFFClose(tiff);
  const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
  const PixPointer read = Read(file.get(), Colours::kKeep);
  ASSERT_NE(read, nullptr);
  l_int32 red = 0, green = 0, blue = 0;
  pixGetRGBPixel(read.get(), kSide - 1, kSide - 1, &red, &green, &blue);
  EXPECT_EQ(red, int{kRed});
  EXPECT_EQ(green, int{kGreen});
  EXPECT_EQ(blue, int{kBlue});
  const PixPointer small = Read(file.get(), Colours::kKeep, 2);
  ASSERT_NE(small, nullptr);
  EXPECT_EQ(pixGetWidth(small.get()), int{kSide / 2});
  // The top byte of a row's first word is the first pixel of an 8-bit Pix, but the red of a 32-bit
  // one, which would be 10 here. So the halved picture is expected in grey, although kKeep was
  // asked for.
  EXPECT_EQ(PixRow(small.get(), 0)[0] >> 24, Brightness(kRed, kGreen, kBlue));
}

// Half of white paper shows through a grey, also where the picture is made smaller. It may be
// stored as it is, or as dark as on black.
TEST(TiffPages, ShowWhitePaperThroughTheirColours) {
  // Over white, the grey gives 100 * 128 / 255, about 50, and the paper the other 127, so 177 is
  // expected, give or take 1 for rounding. The associated kind stores the 50 itself, the
  // unassociated one the full 100.
  constexpr uint8_t kGrey = 100, kHalf = 128;
  const TemporaryFolder folder;
  const std::string path = folder.Path("glass.tif");
  for (const int colours : {1, 3}) {
    for (const uint16_t kind : {EXTRASAMPLE_ASSOCALPHA, EXTRASAMPLE_UNASSALPHA}) {
      SCOPED_TRACE(testing::Message() << colours << " colours, " << kind);
      TIFF* tiff = TIFFOpen(path.c_str(), "w");
      for (const auto& [tag, value] :
           {std::pair(TIFFTAG_IMAGEWIDTH, 2),
            {TIFFTAG_IMAGELENGTH, 2},
            {TIFFTAG_BITSPERSAMPLE, 8},
            {TIFFTAG_SAMPLESPERPIXEL, colours + 1},
            {TIFFTAG_PHOTOMETRIC, colours == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB},
            {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}}) {
        TIFFSetField(tiff, static_cast<uint32_t>(tag), value);
      }
      TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &kind);
      const uint8_t stored = kind == EXTRASAMPLE_ASSOCALPHA ? kGrey * kHalf / 255 : kGrey;
      std::vector<uint8_t> row(static_cast<size_t>(2 * (colours + 1)), stored);
      // Alpha is the last sample of each of the two pixels: places 1 and 3 of a grey row, 3 and 7
      // of a coloured one.
      row[row.size() / 2 - 1] = row.back() = kHalf;
      for (uint32_t y = 0; y < 2; ++y) TIFFWriteScanline(tiff, row.data(), y, 0);
      TIFFClose(tiff);
      const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
      for (const int32_t times_smaller : {1, 2}) {
        const PixPointer shown =
            Grey(OnWhitePaper(Read(file.get(), Colours::kKeep, times_smaller)));
        EXPECT_NEAR(PixRow(shown.get(), 0)[0] >> 24, kGrey / 2 + 127, 1);
      }
    }
  }
}

// Each page is one white pixel, for which the file says 0. Places take 4 or 8 bytes, the lowest or
// the highest one first.
TEST(TiffPages, AreFoundInEveryKindOfFile) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("pages.tif");
  // The letters l and b choose the byte order, and 8 asks for a BigTIFF, with its places of 8
  // bytes.
  for (const char* mode : {"wl", "wb", "wl8", "wb8"}) {
    SCOPED_TRACE(mode);
    TIFF* tiff = TIFFOpen(path.c_str(), mode);
    // A depth of its own marks each page, so the list of depths at the end shows that all were
    // found, in order and none twice.
    for (const int bits : {1, 4, 8, 16}) {
      TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 1);
      TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
      TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
      TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
      uint16_t white = 0;
      TIFFWriteScanline(tiff, &white, 0, 0);
      TIFFWriteDirectory(tiff);
    }
    TIFFClose(tiff);
    const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
    std::vector<int> depths;
    for (const uint64_t place : TiffPages(file.get())) {
      PictureSource page(file.get(), place);
      const PixPointer read = ReadTiffPage(page, Colours::kKeep, 1);
      ASSERT_NE(read, nullptr);
      depths.push_back(pixGetDepth(read.get()));
      // In a 1-bit Pix 0 is white, but in deeper ones the highest value is. The file's 0 copied as
      // it stands would therefore turn black on all pages but the first.
      const PixPointer grey(pixConvertTo8(read.get(), 0));
      EXPECT_EQ(PixRow(grey.get(), 0)[0] >> 24, UINT8_MAX);
    }
    EXPECT_EQ(depths, (std::vector{1, 4, 8, 16}));
  }
}

// Few older faxes came without a fault.
TEST(TiffPages, OfFaxesMayLackALine) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("fax.tif");
  // One wrong byte must pass as an ordinary fault of a fax, while 60 in a row must be reported as
  // damage. A picture comes back in both cases.
  for (const size_t damaged_bytes : {1, 60}) {
    const PixPointer fax(pixCreate(48, 48, 1));
    for (int i = 0; i < 48; ++i) pixSetPixel(fax.get(), i * i % 48, i, 1);
    pixWriteTiff(path.c_str(), fax.get(), IFF_TIFF_G3, "w");
    // Mode r+b overwrites bytes in place and keeps the rest of the file, where w would empty it.
    const FilePointer file(std::fopen(path.c_str(), "r+b"), std::fclose);
    std::fseek(file.get(), 40, SEEK_SET);
    std::fputs(std::string(damaged_bytes, 'd').c_str(), file.get());
    PictureSource page(file.get());
    EXPECT_NE(ReadTiffPage(page, Colours::kKeep, 1), nullptr);
    EXPECT_EQ(page.IsDamaged(), damaged_bytes > 1);
  }
}

// Faxes and JPEGs are decoded whatever is in them.
TEST(TiffPages, AreReadAsFarAsTheyGo) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("damaged.tif");
  for (const auto& [compression, place] : {std::pair(COMPRESSION_ADOBE_DEFLATE, 40L),
                                           {COMPRESSION_JPEG, 700},
                                           {COMPRESSION_CCITTFAX4, 40}}) {
    SCOPED_TRACE(compression);
    if (compression == COMPRESSION_CCITTFAX4) {
      const PixPointer fax(pixCreate(48, 48, 1));
      for (int i = 0; i < 48; ++i) pixSetPixel(fax.get(), i * i % 48, i, 1);
      pixWriteTiff(path.c_str(), fax.get(), IFF_TIFF_G4, "w");
    } else {
      WriteColours(path, static_cast<uint16_t>(compression), PHOTOMETRIC_RGB);
    }
    const FilePointer file(std::fopen(path.c_str(), "r+b"), std::fclose);
    // The intact file comes first, since the damage stays in it for the later readings. The fseek
    // is also what C demands between reading a stream and writing to it.
    for (const bool is_damaged : {false, true}) {
      if (is_damaged) {
        std::fseek(file.get(), place, SEEK_SET);
        std::fputs("damaged", file.get());
      }
      for (const Colours colours : {Colours::kMayBecomeGrey, Colours::kKeep}) {
        // IsDamaged is asked after the reading, and of a new source each time, so that the answer
        // belongs to this reading alone.
        PictureSource page(file.get());
        EXPECT_NE(ReadTiffPage(page, colours, 1), nullptr);
        EXPECT_EQ(page.IsDamaged(), is_damaged);
      }
    }
  }
}

}  // namespace
}  // namespace dorvane
