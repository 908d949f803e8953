/*
 * Draws a line of text on a stripe just as large as the text, with paper around it, and checks
 * what WithoutHighlights() makes of it. Dark print on a darker stripe must end up on paper;
 * without a stripe, or with light print on a dark one, the same picture must come back. One helper
 * draws both the input and the wanted result, so they differ only in the grey of the stripe.
 */
#include "pagescan/highlights.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <vector>

#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kMargin = 60, kPaperGrey = 240;

// A line of print on a stripe that its letters reach the edges of, in light that falls off.
PixPointer Highlighted(const testkit::PageImage& words, int32_t stripe, int32_t print) {
  PixPointer page = Checked(pixCreate(words.width + 2 * kMargin, words.height + 2 * kMargin, 8));
  for (int32_t y = 0; y < pixGetHeight(page.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(page.get()); ++x) {
      const int32_t column = x - kMargin, row = y - kMargin;
      const bool is_inside = column >= 0 && row >= 0 && column < words.width && row < words.height;
      const int32_t grey = !is_inside ? kPaperGrey : words.Get(column, row) ? print : stripe;
      // Takes away up to a fifth towards the right: paper of 240 ends at 193 there, darker than a
      // yellow stripe of 200 in full light.
      const int32_t lit = grey - grey * x / (5 * pixGetWidth(page.get()));
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(lit));
    }
  }
  return Checked(pixBlockconv(page.get(), 1, 1));
}

TEST(Highlights, GoFromUnderTheirPrint) {
  const testkit::PageImage whole = testkit::DrawText("the gift of 4.7 pages").image;
  struct Case {
    const char* name;
    int32_t stripe, print;
    bool goes;
  };
  for (const Case& highlight : {Case{"yellow", 200, 20, true},
                                {"blue", 130, 20, true},
                                {"none", kPaperGrey, 20, false},
                                {"a button", 90, 240, false}}) {
    const PixPointer page = Highlighted(whole, highlight.stripe, highlight.print);
    std::vector<ShapeBox> places;
    // A clone is the same Pix with one more reference, so `page` outlives the call and the
    // pointers can be compared.
    const PixPointer clean = WithoutHighlights(Checked(pixClone(page.get())), &places);
    EXPECT_EQ(places.size(), highlight.goes ? 1U : 0U) << highlight.name;
    if (!highlight.goes) {
      EXPECT_EQ(clean.get(), page.get()) << highlight.name;
      continue;
    }
    const PixPointer wanted = Highlighted(whole, kPaperGrey, highlight.print);
    const PixPointer apart(pixAbsDifference(clean.get(), wanted.get()));
    constexpr int32_t kNearly = 25;
    const int64_t pixels = int64_t{pixGetWidth(page.get())} * pixGetHeight(page.get());
    // Small differences are dark in `apart`, so this counts the pixels that came out nearly as
    // wanted.
    EXPECT_GT(CountPixels(DarkerThan(apart.get(), kNearly).get()), pixels * 99 / 100)
        << highlight.name;
  }
}

}  // namespace
}  // namespace dorvane
