#include "pagescan/ink.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Dark stems with a thin stroke from each to the next one, and a grey band below them.
TEST(InkToRead, HasThinStrokesButNoEdgesOfBands) {
  constexpr int32_t kStep = 16, kStem = 4, kThin = 40, kBandTop = 100;
  PixPointer page = Checked(pixCreate(320, 200, 8));
  for (int32_t y = 0; y < 200; ++y) {
    for (int32_t x = 0; x < 320; ++x) {
      const bool is_stem = y >= 20 && y < 60 && x % kStep < kStem;
      pixSetPixel(page.get(), x, y, is_stem ? 40 : y == kThin ? 155 : y >= kBandTop ? 172 : 230);
    }
  }
  const PixPointer ink = InkToRead(std::move(page));
  const auto is_ink = [&](int32_t x, int32_t y) {
    return GET_DATA_BIT(PixRow(ink.get(), y), x) != 0;
  };
  constexpr int32_t kBetween = 160 + 10;
  EXPECT_TRUE(is_ink(160, kThin));
  EXPECT_TRUE(is_ink(kBetween, kThin));
  EXPECT_FALSE(is_ink(kBetween, kThin + 2));
  EXPECT_FALSE(is_ink(kBetween, kBandTop));
}

}  // namespace
}  // namespace dorvane
