/*
 * Checks the page image against bytes worked out by hand, against its packed and grey forms, and
 * against a PNG read back with Leptonica.
 */
#include "testkit/page_image.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <filesystem>

namespace dorvane::testkit {
namespace {

TEST(PageImage, KeepsTheEnginesPixelOrder) {
  const PageImage image = PageImage::FromText({"#.......#", ".#"});
  EXPECT_EQ(image.stride, 4u);
  // The ninth pixel opens the second byte, hence another 0x80; the second row starts at byte 4,
  // and its second pixel is 0x40.
  EXPECT_EQ(image.bytes, (std::vector<uint8_t>{0x80, 0x80, 0, 0, 0x40, 0, 0, 0}));
  EXPECT_EQ(image.ToText(), "#.......#\n.#.......\n");
}

TEST(PageImage, PackedImagesAndGreyOnesCarryTheSamePixels) {
  const PackedImage packed = PackedImage::Random(77, 9, 1, 40, 5);
  const PageImage image = PageImage::FromPacked(packed);
  EXPECT_TRUE(image.ToPacked(3).SamePixels(packed));
  // Ink becomes 255 and paper 0, so the default level of 128 gives back the same bits.
  EXPECT_EQ(GreyImage(image).Threshold(), image);
}

TEST(PageImage, InkBoxIsTightWithinItsRegion) {
  PageImage image(50, 20);
  image.Fill({10, 5, 39, 8});
  image.Set(45, 19);
  EXPECT_EQ(image.InkBox(), (Rect{10, 5, 45, 19}));
  // The region cuts the filled box at row 7 and column 30, and its own overhang past the image is
  // clipped.
  EXPECT_EQ(image.InkBox({-5, 7, 30, 100}), (Rect{10, 7, 30, 8}));
  EXPECT_TRUE(image.InkBox({0, 0, 9, 19}).IsEmpty());
  EXPECT_EQ(image.InkCount(), 30 * 4 + 1);
}

TEST(PageImage, PngHoldsThePixelsAndTheResolution) {
  const PageImage image = PageImage::FromPacked(PackedImage::Random(45, 7, 2));
  const std::string path = std::filesystem::temp_directory_path() / "dorvane_page_image_test.png";
  image.WritePng(path, 300);
  PIX* pix = pixRead(path.c_str());
  // Removed before the assertion, which would leave the test and the file behind.
  std::filesystem::remove(path);
  ASSERT_NE(pix, nullptr);
  EXPECT_EQ(pixGetXRes(pix), 300);
  PageImage read(pixGetWidth(pix), pixGetHeight(pix));
  for (int y = 0; y < read.height; ++y) {
    for (int x = 0; x < read.width; ++x) {
      l_uint32 ink = 0;
      pixGetPixel(pix, x, y, &ink);
      read.Set(x, y, ink != 0);
    }
  }
  pixDestroy(&pix);
  EXPECT_EQ(read, image);
  EXPECT_THROW(image.WritePng("/nowhere/page.png"), std::runtime_error);
}

}  // namespace
}  // namespace dorvane::testkit
