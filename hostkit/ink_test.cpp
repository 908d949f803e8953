/*
 * Draws a page of flat greys in memory and checks single pixels of the ink found on it.
 */
#include "hostkit/ink.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>

#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

// Dark stems, each with a thin stroke half way to the next one, and a grey band below them.
TEST(InkToRead, HasThinStrokesButNoEdgesOfBands) {
  // The thin stroke is at least 6 pixels from either stem, so Sharpen(), reaching 3, compares it
  // with paper.
  constexpr int32_t kStep = 16, kStem = 4, kThin = 10, kBandTop = 100;
  const PixPointer page = Checked(pixCreate(320, 200, 8));
  for (int32_t y = 0; y < 200; ++y) {
    for (int32_t x = 0; x < 320; ++x) {
      const int32_t in_step = x % kStep;
      const bool is_print = y >= 20 && y < 60;
      const uint32_t grey = y >= kBandTop                  ? 172
                            : is_print && in_step < kStem  ? 40
                            : is_print && in_step == kThin ? 155
                                                           : 230;
      pixSetPixel(page.get(), x, y, grey);
    }
  }
  const PixPointer ink = InkToRead(page.get());
  const auto is_ink = [&](int32_t x, int32_t y) {
    return GET_DATA_BIT(PixRow(ink.get(), y), x) != 0;
  };
  // 160 is a multiple of kStep, so a stem starts there.
  EXPECT_TRUE(is_ink(160 + 1, 40));
  EXPECT_TRUE(is_ink(160 + kThin, 40));
  EXPECT_FALSE(is_ink(160 + kThin - 2, 40));
  // Row 97 is paper, but row 103 is band: min(230, 172) is no paler than the edge, which Sharpen()
  // therefore leaves at 172.
  EXPECT_FALSE(is_ink(160, kBandTop));
}

}  // namespace
}  // namespace dorvane
