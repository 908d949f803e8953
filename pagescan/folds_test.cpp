/*
 * Lays a slanting shadow over a page of text, has LightenFolds() take it out and compares the
 * result with the page as it was before. Folds run along rows and along columns, each narrow and
 * pale or wide and dark.
 */
#include "pagescan/folds.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 1500, kHeight = 1500;

PixPointer Page() {
  std::string text = "\n";
  for (int line = 0; line < 16; ++line)
    text += "The letters of a line tell where the sheet was folded\n";
  const testkit::PageImage image = testkit::DrawText(text).image;
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(page.get(), 230);
  // The drawn text may be larger or smaller than the page, so only what both share is copied.
  for (int32_t y = 0; y < std::min(image.height, kHeight); ++y) {
    for (int32_t x = 0; x < std::min(image.width, kWidth); ++x) {
      if (image.Get(x, y)) pixSetPixel(page.get(), x, y, 30);
    }
  }
  return page;
}

// Folded paper lies in a soft shadow there, in which letters are darker, too.
TEST(Folds, LeaveTheLettersThatTheyCross) {
  constexpr int32_t kSlope = 100;
  const struct {
    bool is_across;
    int32_t reach;
    double shadow;
  } kCases[] = {{true, 12, 0.35}, {false, 12, 0.35}, {true, 28, 0.65}, {false, 28, 0.65}};
  const PixPointer plain = Page();
  const int32_t ink = CountPixels(DarkerThan(plain.get(), 128).get());
  for (const auto& [is_across, reach, shadow] : kCases) {
    const PixPointer page = Page();
    // One loop serves both directions because the page is square.
    for (int32_t at = 0; at < kWidth; ++at) {
      for (int32_t beside = -reach; beside <= reach; ++beside) {
        const int32_t way = 610 + at / kSlope + beside;
        // Darkest in the middle and gone at the reach: with 0.35, paper of 230 falls to 149 there,
        // with 0.65 to 80.
        const double light = 1 - shadow * (1 - 1.0 * std::abs(beside) / reach);
        l_uint32 grey = 0;
        pixGetPixel(page.get(), is_across ? at : way, is_across ? way : at, &grey);
        pixSetPixel(page.get(), is_across ? at : way, is_across ? way : at,
                    static_cast<l_uint32>(light * grey));
      }
    }
    LightenFolds(page.get());
    const PixPointer changes = Checked(pixAbsDifference(page.get(), plain.get()));
    // Small differences from rounding pass. Pixels further off must be fewer than a hundredth of
    // the ink, so lost letters would show.
    const int32_t same = CountPixels(DarkerThan(changes.get(), 25).get());
    EXPECT_LT(kWidth * kHeight - same, ink / 100) << is_across << " " << shadow;
  }
}

}  // namespace
}  // namespace dorvane
