#include "pagescan/light_letters.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <utility>

#include "pagescan/page_scan.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// A poster on orange paper, with print of this grey, as the host gets it.
int64_t InkOfPoster(l_uint32 print) {
  constexpr l_uint32 kOrange = 170;
  constexpr int32_t kMargin = 200;
  const testkit::PageImage words = testkit::DrawText("Friday 19 July").image;
  PixPointer poster = Checked(pixCreate(words.width + 2 * kMargin, words.height + 2 * kMargin, 8));
  pixSetAllArbitrary(poster.get(), kOrange);
  pixSetResolution(poster.get(), 300, 300);
  for (int32_t y = 0; y < words.height; ++y) {
    for (int32_t x = 0; x < words.width; ++x) {
      if (words.Get(x, y)) pixSetPixel(poster.get(), kMargin + x, kMargin + y, print);
    }
  }
  int64_t ink = 0;
  for (const auto byte : MakePageScan(std::move(poster)).bits) {
    ink += __builtin_popcount(byte & 0xFF);
  }
  return ink;
}

TEST(LightLetters, OnColouredPaperAreInkAsDarkOnes) {
  const int64_t dark = InkOfPoster(20);
  ASSERT_GT(dark, 1000);
  EXPECT_NEAR(InkOfPoster(255), dark, dark / 10);
}

}  // namespace
}  // namespace dorvane
