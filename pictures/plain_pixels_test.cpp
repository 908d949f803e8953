/*
 * Checks that greys read straight from plain pixel files match those of Leptonica's own reading.
 * Pictures are written to a temporary folder, read through GreyOf, and compared with what pixRead
 * and Grey make of the same file. Small files written by hand cover comments, two bytes a pixel
 * and content that must give null.
 */
#include "pictures/plain_pixels.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <memory>
#include <string>

#include "pictures/pix_parts.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

using testkit::TemporaryFolder;

using FilePointer = std::unique_ptr<std::FILE, decltype(&std::fclose)>;

PixPointer GreyOf(const std::string& path) {
  const FilePointer file(std::fopen(path.c_str(), "rb"), std::fclose);
  return GreyOfPlainPixels(PictureSource(file.get()));
}

TEST(PlainPixels, HaveTheGreysOfTheirColours) {
  const PixPointer colours(pixCreate(61, 45, 32));
  for (int32_t y = 0; y < 45; ++y) {
    for (int32_t x = 0; x < 61; ++x) {
      pixSetRGBPixel(colours.get(), x, y, 4 * x, 5 * y, x * y % 256);
    }
  }
  pixSetResolution(colours.get(), 150, 200);
  // A clone, since Grey takes over its pointer while the colours are still needed below.
  const PixPointer grey = Grey(PixPointer(pixClone(colours.get())));
  const PixPointer few(pixOctreeQuantNumColors(colours.get(), 100, 0));
  const TemporaryFolder folder;
  const std::string path = folder.Path("picture");
  for (const auto& [picture, format] : {std::pair(grey.get(), IFF_PNM),
                                        {colours.get(), IFF_PNM},
                                        {few.get(), IFF_BMP},
                                        {colours.get(), IFF_BMP}}) {
    SCOPED_TRACE(format);
    pixWrite(path.c_str(), picture, format);
    const PixPointer read = GreyOf(path);
    ASSERT_NE(read, nullptr);
    // Read from the written file, so what the format drops is missing on both sides.
    const PixPointer expected = Grey(PixPointer(pixRead(path.c_str())));
    l_int32 is_same = 0;
    pixEqual(read.get(), expected.get(), &is_same);
    EXPECT_TRUE(is_same);
    EXPECT_EQ(pixGetXRes(read.get()), pixGetXRes(expected.get()));
  }
}

TEST(PlainPixels, MayHaveFineGreysAndComments) {
  const TemporaryFolder folder;
  // Behind the # all is a comment up to the line's end, so the picture is 2 x 1, not 7 x 7.
  const std::string start = "P5 # 7 x 7\n2\n1 65535\n";
  const PixPointer read = GreyOf(folder.Write("fine.pgm", start + "\x12\x34\x56\x78"));
  ASSERT_NE(read, nullptr);
  // Of 0x1234 and 0x5678 the high bytes stay, side by side at the top of the first word.
  EXPECT_EQ(PixRow(read.get(), 0)[0] >> 16, 0x1256U);
  EXPECT_EQ(GreyOf(folder.Write("short.pgm", start + "\x12\x34\x56")), nullptr);
  EXPECT_EQ(GreyOf(folder.Write("below_0.pgm", "P5 -2 1 255\n\x12\x34")), nullptr);
}

}  // namespace
}  // namespace dorvane
