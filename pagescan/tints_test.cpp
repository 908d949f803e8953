/*
 * Checks FindTints on drawn pages of text and on plain panels set pixel by pixel. The first test
 * turns each drawing into 8 bits of grey, darkens it in place for every second run, and compares
 * the box found with its place in points. The second puts a panel at either side of the page and
 * measures in pixels.
 */
#include "pagescan/tints.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "pictures/pix_parts.h"
#include "testkit/document.h"

namespace dorvane {
namespace {

using testkit::Colour;

constexpr Colour kTint = {232, 236, 228};
constexpr char kText[] = "Soup and roll\nMain meal\nJacket potato\nTea with milk";

// Light that falls off towards the foot of the page.
void Shade(Pix* grey) {
  const int32_t height = pixGetHeight(grey);
  for (int32_t y = 0; y < height; ++y) {
    uint32_t* const row = PixRow(grey, y);
    for (int32_t x = 0; x < pixGetWidth(grey); ++x) {
      // The factor falls from 1 in the first row to just over 2/3 in the last, so 240 becomes 200
      // halfway down. Tint and paper in a row keep their proportion, but for rounding.
      SET_DATA_BYTE(row, x, GET_DATA_BYTE(row, x) * (3 * height - y) / (3 * height));
    }
  }
}

TEST(Tints, AreFoundBelowText) {
  const testkit::DocumentPart text = {.text = kText};
  const testkit::DocumentPart boxed = {
      .text = kText, .ground = kTint, .padding = 10, .left = 100, .width = 200, .top = 100};
  const testkit::DocumentPart headline = {.text = "HEADLINE", .size = 4, .style = "Bold"};
  const struct {
    const char* name;
    testkit::Document page;
    bool has_tint;
  } kCases[] = {
      {"a box", {.least_height = 400, .parts = {text, boxed, text}}, true},
      {"text", {.least_height = 400, .parts = {text, text}}, false},
      {"heavy print", {.least_height = 400, .parts = {headline, headline}}, false},
  };
  for (const auto& [name, page, has_tint] : kCases) {
    for (const bool is_shaded : {false, true}) {
      SCOPED_TRACE(std::string(name) + (is_shaded ? " in the shade" : ""));
      constexpr int kDpi = 150;
      const PixPointer drawn = Checked(pixConvertTo8(testkit::Draw(page, kDpi).picture.get(), 0));
      if (is_shaded) Shade(drawn.get());
      const std::vector<ShapeBox> tints = FindTints(drawn.get());
      // Ends the whole test on a wrong count, so that tints[0] is not read from an empty list.
      ASSERT_EQ(tints.size(), has_tint ? 1u : 0u);
      if (!has_tint) continue;
      const auto are_near = [](int pixels, int points) {
        constexpr int kPlay = 6;
        // At 150 dots an inch a tile of 8 pixels is 3.84 points, so the play is about a tile and a
        // half.
        return std::abs(72 * pixels / kDpi - points) <= kPlay;
      };
      EXPECT_PRED2(are_near, tints[0].left, 136);
      EXPECT_PRED2(are_near, tints[0].top, 136);
      EXPECT_PRED2(are_near, tints[0].Right(), 336);
      EXPECT_PRED2(are_near, tints[0].Bottom(), 208);
    }
  }
}

// Only its inner edge has paper beside it.
TEST(Tints, AreFoundAtTheSideOfThePage) {
  // The panel is 40 tiles wide and the play two tiles. As it runs from head to foot, three of its
  // sides have no ground beyond them, and it is found by its height and its one lighter side.
  constexpr int32_t kWidth = 1000, kHeight = 1400, kPanel = 320, kPlay = 16;
  for (const bool is_right : {false, true}) {
    const PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
    pixSetAllArbitrary(page.get(), 250);
    const int32_t left = is_right ? kWidth - kPanel : 0;
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = left; x < left + kPanel; ++x) pixSetPixel(page.get(), x, y, 230);
    }
    const std::vector<ShapeBox> tints = FindTints(page.get());
    // The paper is even ground as well, but what lies beside it is darker, so it does not count.
    ASSERT_EQ(tints.size(), 1u);
    EXPECT_NEAR(tints[0].left, left, kPlay);
    EXPECT_NEAR(tints[0].Right(), left + kPanel, kPlay);
    EXPECT_NEAR(tints[0].height, kHeight, kPlay);
  }
}

}  // namespace
}  // namespace dorvane
