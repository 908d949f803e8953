// Files whose pictures are larger than there is room for.
#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <utility>

#include "hostkit/host_page.h"
#include "hostkit/image_file.h"
#include "pictures/pix_parts.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

using testkit::TemporaryFolder;

// Around all ink, in pixels of the scan.
HostRect InkBox(const PageScan& scan) {
  // Starts inside out so that the first ink pixel sets all four sides: ink at (10, 20) alone gives
  // {10, 20, 11, 21}. Right and bottom lie one past the ink, and a scan without ink keeps the
  // inverted box.
  HostRect box = {scan.width, scan.height, 0, 0};
  for (int32_t y = 0; y < scan.height; ++y) {
    for (int32_t x = 0; x < scan.width; ++x) {
      // Eight pixels share a byte, the leftmost in the highest bit: x = 10 is in byte 1 of its
      // row, under 0x80 >> 2.
      const auto byte = static_cast<size_t>(y * int64_t{scan.row_bytes} + x / 8);
      if ((scan.bits[byte] & 0x80 >> x % 8) == 0) continue;
      box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1),
             std::max(box.bottom, y + 1)};
    }
  }
  return box;
}

// The headers of pictures with 20000 x 20000 pixels, and next to nothing behind them.
TEST(HugePictures, AFewBytesTakeNoRoomForWhatTheyClaim) {
  const TemporaryFolder folder;
  const PixPointer small(pixCreate(16, 16, 8));
  pixWrite(folder.Path("small.jpg").c_str(), small.get(), IFF_JFIF_JPEG);
  std::ifstream written(folder.Path("small.jpg"), std::ios::binary);
  std::string jpeg(std::istreambuf_iterator<char>(written), {});
  const size_t frame = jpeg.find("\xFF\xC0");
  ASSERT_NE(frame, std::string::npos);
  // The marker takes two bytes, the length two and the precision one, so height and width start at
  // frame + 5, highest byte first: 0x4E20 is 20000.
  jpeg.replace(frame + 5, 4, "\x4E\x20\x4E\x20");
  // A GIF has the lowest byte first. The length is given because the literal holds zero bytes, and
  // the string would end at the first of them.
  const std::string gif("GIF89a\x20\x4E\x20\x4E\0\0\0", 13);
  const std::string too_large =
      " can't be read at its size of 20000 x 20000 pixels: its kind of file has to be decoded as a "
      "whole";

  // The GIF is refused for its size before its pixels are looked at. The PPM would need 1.2
  // billion bytes of pixels and has 1000.
  const struct {
    const char* name;
    std::string content, problem;
  } kCases[] = {
      {"claims.jpg", jpeg, " is a damaged image"},
      {"claims.gif", gif + std::string(100, '\0'), too_large},
      {"claims.ppm", "P6\n20000 20000\n255\n" + std::string(1000, 'x'), " is a damaged image"},
  };
  for (const auto& [name, content, problem] : kCases) {
    const std::string path = folder.Write(name, content);
    std::string message;
    try {
      ImageFile(path).ReadPage(0);
    } catch (const std::runtime_error& error) {
      message = error.what();
    }
    EXPECT_EQ(message, path + problem);
  }
}

// Whichever way it is stored, and its places are told as they are in the file.
TEST(HugePictures, APageIsMadeSmallerWhileItIsDecoded) {
  // 72,908,100 pixels are just above the 72 million that TimesTooLarge() allows in grey, so
  // halving the sides once is enough. The odd width doesn't halve evenly.
  constexpr int32_t kWidth = 9001, kHeight = 8100, kLetter = 90;
  PixPointer page(pixCreate(kWidth, kHeight, 8));
  pixSetAll(page.get());
  for (int32_t i = 0; i < 20; ++i) {
    // The gaps are as wide as the letters. The last letter starts at 4000 + 38 * 90 = 7420 and
    // ends at 7510, the right side expected below.
    Box* letter = boxCreate(4000 + 2 * i * kLetter, 6000, kLetter, kLetter);
    pixClearInRect(page.get(), letter);
    boxDestroy(&letter);
  }
  pixSetResolution(page.get(), 1200, 1200);
  const TemporaryFolder folder;
  for (const auto& [name, format] : {std::pair{"page.png", IFF_PNG},
                                     {"page.jpg", IFF_JFIF_JPEG},
                                     {"page.tif", IFF_TIFF_LZW},
                                     {"page.pgm", IFF_PNM},
                                     {"page.bmp", IFF_BMP},
                                     {"page.webp", IFF_WEBP},
                                     {"page.jp2", IFF_JP2}}) {
    SCOPED_TRACE(name);
    const std::string path = folder.Path(name);
    if (format == IFF_JP2) {  // else it has grey clouds around the letters
      constexpr l_int32 kLossless = 100, kLevels = 5;
      pixWriteJp2k(path.c_str(), page.get(), kLossless, kLevels, 0, 0);
    } else {
      pixWrite(path.c_str(), page.get(), format);
    }
    const ImageFile file(path);
    EXPECT_EQ(file.ReadPicture(0).times_smaller, 2);
    PageScan scan = file.ReadPage(0);
    // Measured before the scan is moved into the HostPage.
    const HostRect ink = InkBox(scan);
    const HostRect in_file = HostPage(std::move(scan)).ToFile(ink);
    // Eight pixels of the file are four of the halved picture.
    EXPECT_NEAR(in_file.left, 4000, 8);
    EXPECT_NEAR(in_file.top, 6000, 8);
    EXPECT_NEAR(in_file.right, 4000 + 39 * kLetter, 8);
    EXPECT_NEAR(in_file.bottom, 6000 + kLetter, 8);
  }
}

}  // namespace
}  // namespace dorvane
