/*
 * Checks that light letters on a dark disc become print, and that other round or light things
 * leave the picture as it was. Each case draws a disc above a row of text, clears a drawing out of
 * it, and compares the number of dark pixels after the call with the one worked out beforehand.
 */
#include "pagescan/discs.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kMiddle = 100, kRadius = 30;

struct Page {
  Page() : ink(Checked(pixCreate(400, 200, 1))) {
    // Fourteen boxes, 14 high, give the page a usual letter height for the disc to exceed.
    for (int32_t left = 20; left < 300; left += 20) Fill({left, 170, 10, 14}, PIX_SET);  // text
  }
  void Fill(const ShapeBox& box, int operation) const {
    pixRasterop(ink.get(), box.left, box.top, box.width, box.height, operation, nullptr, 0, 0);
  }
  void Ellipse(int32_t half_width, int32_t half_height, int operation) const {
    for (int32_t y = -half_height; y <= half_height; ++y) {
      int32_t x = 0;
      // Ends one past the last column that fits. In the middle row of the disc, x stops at 31, and
      // the row starts at 70 and is 61 wide.
      while (x * x * half_height * half_height + y * y * half_width * half_width <=
             half_width * half_width * half_height * half_height) {
        ++x;
      }
      Fill({kMiddle - x + 1, kMiddle + y, 2 * x - 1, 1}, operation);
    }
  }

  PixPointer ink;
};

// What stands on the disc; its place is from the disc's middle.
TEST(Discs, LettersOnThemBecomePrint) {
  const struct {
    const char* what;
    std::vector<ShapeBox> drawing;
    // Half the width and height of an ellipse cleared from the middle; 0 for none.
    int32_t hole_width, hole_height;
    bool has_neighbour;
    bool is_letter;
  } cases[] = {
      {"bars", {{-18, -10, 36, 6}, {-18, 4, 36, 6}}, 0, 0, false, false},
      {"a seven", {{-8, -12, 16, 5}, {3, -12, 5, 24}}, 0, 0, false, true},
      {"a bold O", {}, 12, 20, false, false},
      {"a bold letter of a headline", {{-18, -4, 36, 8}}, 0, 0, true, false},
      {"a large bullet", {}, 0, 0, false, false},
  };
  for (const auto& [what, drawing, hole_width, hole_height, has_neighbour, is_letter] :
       cases) {
    const Page page;
    page.Ellipse(kRadius, kRadius, PIX_SET);
    if (hole_width > 0) page.Ellipse(hole_width, hole_height, PIX_CLR);
    int64_t light = 0;
    for (const auto& [left, top, width, height] : drawing) {
      const PixPointer before = Checked(pixCopy(nullptr, page.ink.get()));
      page.Fill({kMiddle + left, kMiddle + top, width, height}, PIX_CLR);
      // Counted as the pixels that vanish, since boxes may overlap: the seven has 80 + 120 - 25 =
      // 175.
      light += CountPixels(before.get()) - CountPixels(page.ink.get());
    }
    // Leaves 5 pixels of paper beside the disc and is about as high, like the next letter of a
    // word.
    if (has_neighbour) page.Fill({kMiddle + kRadius + 6, kMiddle - 30, 12, 60}, PIX_SET);
    const std::vector<ShapeBox> shapes = ShapeBoxes(page.ink.get());
    const int64_t all = CountPixels(page.ink.get()), text = 14 * 10 * 14;

    const PixPointer even(pixConvert1To8(nullptr, page.ink.get(), kPaper, 0));
    EXPECT_EQ(TurnLettersOnDiscs(shapes, page.ink.get(), even.get()), is_letter) << what;
    const int64_t dark = CountPixels(DarkerThan(even.get(), kPaper / 2).get());
    // Of a turned disc only the letter stays dark: 1960 pixels of text and the 175 of the seven.
    // Otherwise the count is unchanged.
    EXPECT_EQ(dark, is_letter ? text + light : all) << what;
  }
}

}  // namespace
}  // namespace dorvane
