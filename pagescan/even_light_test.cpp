/*
 * Draws pages from a formula for each pixel's grey and checks what LightOf() tells of them. Both
 * tests go from the same white to the same dark, so the verdict hangs on how the grey changes:
 * within a pixel at panels, bit by bit in a shadow.
 */
#include "pagescan/even_light.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 600, kHeight = 800, kMargin = 100;
constexpr int32_t kWhite = 250, kDark = 95;

template <class GreyAt>
PixPointer Draw(GreyAt grey_at) {
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(grey_at(x, y)));
    }
  }
  return page;
}

// Light seems to fade along the gaps between panels that lie a little askew, as these leave the
// rows of the tiles in which it's measured.
TEST(EvenLight, PanelsWithGapsBetweenThemAreNoShadows) {
  constexpr int32_t kPanel = 120, kSlope = 100;
  for (const int32_t gap : {4, 7, 10, 14, 20}) {
    const PixPointer page = Draw([=](int32_t x, int32_t y) {
      const int32_t eighths = 8 * (y - kMargin) + 8 * x / kSlope;
      const bool is_beside =
          x < kMargin || x >= kWidth - kMargin || y < kMargin || y >= kHeight - kMargin;
      const int32_t in_row = eighths % (8 * (kPanel + gap));
      // One pixel at a panel's lower edge is a blend, which moves the slanted edge by eighths: at
      // x = 150, y = 218, in_row is 956, covered 4 and the grey 172.
      const int32_t covered = std::clamp(in_row - 8 * kPanel + 8, 0, 8);
      return is_beside ? kWhite : kDark + (kWhite - kDark) * covered / 8;
    });
    const PaperLight light = LightOf(page.get());
    EXPECT_FALSE(light.is_uneven) << gap;
    EXPECT_TRUE(light.has_grounds) << gap;
  }
}

TEST(EvenLight, SoftShadowsAsDarkAreTold) {
  constexpr int32_t kSoft = 80;  // pixels
  const PixPointer page = Draw([=](int32_t x, int32_t y) {
    // Depth from the nearest side, less the margin: 40 pixels in, the grey is 173, and from 80 on
    // it stays 95.
    const int32_t inside = std::min({x, y, kWidth - x, kHeight - y}) - kMargin;
    return kWhite - (kWhite - kDark) * std::clamp(inside, 0, kSoft) / kSoft;
  });
  EXPECT_TRUE(LightOf(page.get()).is_uneven);
}

}  // namespace
}  // namespace dorvane
