#include "testkit/overlay.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <array>
#include <filesystem>

namespace dorvane::testkit {
namespace {

TEST(Overlay, DrawsOverTheShownPart) {
  PageImage page(100, 50);
  page.Set(42, 21);
  Overlay picture(page, {40, 20, 59, 39}, 2);
  picture.Tint({40, 20, 44, 24}, kGreen);
  picture.Box({42, 21, 42, 21}, kRed);
  picture.Fill({57, 20, 57, 20}, kBlue);
  picture.Line(50, 30, 70, 30, kBlue);          // leaves the picture on the right
  picture.Label(-1000, 30, "far away", kBlue);  // and this one is never seen

  const std::string path = std::filesystem::temp_directory_path() / "dorvane_overlay_test.png";
  picture.WritePng(path);
  PIX* pix = pixRead(path.c_str());
  std::filesystem::remove(path);
  ASSERT_NE(pix, nullptr);
  ASSERT_EQ(pixGetWidth(pix), 40);
  const auto colour_at = [&](int x, int y) {
    l_int32 red = 0, green = 0, blue = 0;
    pixGetRGBPixel(pix, x, y, &red, &green, &blue);
    return std::array<int, 3>{red, green, blue};
  };
  const std::array<int, 3> red = {kRed.red, kRed.green, kRed.blue};
  const std::array<int, 3> blue = {kBlue.red, kBlue.green, kBlue.blue};
  EXPECT_EQ(colour_at(3, 1), red);  // around the pixel, two wide at (4, 2)
  EXPECT_EQ(colour_at(6, 4), red);
  EXPECT_NE(colour_at(4, 2), red);
  EXPECT_LT(colour_at(4, 2)[0], colour_at(0, 0)[0]);  // ink stays darker than tinted paper
  EXPECT_EQ(colour_at(35, 1), blue);
  EXPECT_EQ(colour_at(21, 21), blue);
  EXPECT_EQ(colour_at(39, 21), blue);
  EXPECT_EQ(colour_at(20, 24), (std::array<int, 3>{255, 255, 255}));
  pixDestroy(&pix);
}

}  // namespace
}  // namespace dorvane::testkit
