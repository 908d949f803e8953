/*
 * Draws a page of text in memory, dims it towards a leaning line as beside a book's spine, and
 * checks what becomes of it. One test sends it through MakePageScan and compares its ink with that
 * of an unshaded page. The others ask FindSpine directly: one shadow must be found, the rest must
 * not.
 */
#include "pagescan/book_spine.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 1200, kHeight = 1600;
constexpr uint32_t kPaper = 230, kInk = 40;
constexpr double kDarkest = 0.4;  // of the light is left at a spine

// Lines of text from one side of the picture to the other.
PixPointer Page() {
  std::string text;
  for (int line = 0; line < 22; ++line)
    text += "The letters of a line tell more than one of them does alone, or two of them\n";
  const testkit::PageImage image = testkit::DrawText(text).image;
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(page.get(), kPaper);
  for (int32_t y = 0; y < std::min(image.height, kHeight); ++y) {
    for (int32_t x = 0; x < std::min(image.width, kWidth); ++x) {
      if (image.Get(x, y)) pixSetPixel(page.get(), x, y, kInk);
    }
  }
  return page;
}

// The light falls off towards a line that leans a little.
void Shade(double spine, double reach, Pix* page) {
  // Over 1600 rows the line moves 32 pixels to the right, so a spine that starts at 110 ends at
  // 142.
  constexpr double kLean = 0.02;
  for (int32_t y = 0; y < pixGetHeight(page); ++y) {
    for (int32_t x = 0; x < pixGetWidth(page); ++x) {
      const double far = std::min(std::abs(x - spine - kLean * y) / reach, 1.0);
      uint32_t grey = 0;
      pixGetPixel(page, x, y, &grey);
      pixSetPixel(page, x, y, static_cast<uint32_t>(grey * (kDarkest + (1 - kDarkest) * far)));
    }
  }
}

int64_t InkIn(const PageScan& scan, double left, double right) {
  int64_t ink = 0;
  for (int32_t y = 0; y < scan.height; ++y) {
    for (auto x = static_cast<int32_t>(left * scan.width); x < right * scan.width; ++x) {
      ink += scan.bits[static_cast<size_t>(y * scan.row_bytes + x / 8)] >> (7 - x % 8) & 1;
    }
  }
  return ink;
}

TEST(BookSpine, StripBeyondItIsClearedAndItsShadowTakenFromThePage) {
  const PageScan plain = MakePageScan(Page());
  for (const bool is_right : {false, true}) {
    SCOPED_TRACE(is_right ? "right" : "left");
    const PixPointer page = Page();
    Shade(is_right ? 1050 : 110, 160, page.get());
    const PageScan scan = MakePageScan(Checked(pixClone(page.get())));
    ASSERT_EQ(scan.width, plain.width);
    const double strip = is_right ? 0.91 : 0, end = is_right ? 1 : 0.09;
    // Without ink here in the plain scan, the zero below would prove nothing.
    EXPECT_GT(InkIn(plain, strip, end), 0);
    EXPECT_EQ(InkIn(scan, strip, end), 0);
    // In the shadow, but clear of the leaning line: 0.13 of 1200 is 156, past its foot at 142, and
    // 0.87 is 1044, short of 1050.
    const double from = is_right ? 0.7 : 0.13, to = is_right ? 0.87 : 0.3;
    const auto ink = static_cast<double>(InkIn(plain, from, to));
    EXPECT_NEAR(static_cast<double>(InkIn(scan, from, to)), ink, ink / 10);
  }
}

TEST(BookSpine, IsFoundOnABookThatLiesOnItsSide) {
  const PixPointer page = Page();
  Shade(110, 160, page.get());
  const PixPointer turned = Checked(pixRotateOrth(page.get(), 1));
  const std::optional<BookSpine> spine = FindSpine(turned.get());
  ASSERT_TRUE(spine);
  EXPECT_FALSE(spine->side.is_upright);
  EXPECT_TRUE(spine->side.is_first);
  // The quarter turn clockwise brings the page's foot to the left, so the strip begins 142 wide
  // and narrows to 110.
  EXPECT_NEAR(spine->begin, 110 + 0.02 * kHeight, 12);
  EXPECT_NEAR(spine->end, 110, 12);
}

TEST(BookSpine, IsNoEdgeRuleOrMiddleOfTwoPages) {
  // A spine is looked for within 33 tiles of 8 pixels here, and 600 is farther in. Shadows of 4
  // and 20 pixels are over by the third tile, where a spine's page must still be dim. The last
  // case leaves a strip of 32 pixels at most, hardly lighter than the line.
  const struct {
    const char* name;
    double middle, reach;
  } kCases[] = {
      {"two pages", kWidth / 2.0, 160},
      {"a rule", 110, 4},
      {"a sharp fold", 110, 20},
      {"light from one side", 0, 900},
  };
  for (const auto& [name, middle, reach] : kCases) {
    SCOPED_TRACE(name);
    const PixPointer page = Page();
    Shade(middle, reach, page.get());
    EXPECT_FALSE(FindSpine(page.get()));
  }
}

// Its upper edge is darker than what follows on both sides, too.
TEST(BookSpine, IsNoEdgeOfAShadedPictureUnderAFewLines) {
  constexpr int32_t kLeft = 130, kTop = 250, kPictureWidth = 900, kPictureHeight = 300;
  const PixPointer page = Page();
  FillBox(page.get(), {0, kTop, kWidth, kHeight - kTop}, kPaper);
  for (int32_t y = 0; y < kPictureHeight; ++y) {
    const double from_middle = std::abs(2.0 * y / kPictureHeight - 1);
    FillBox(page.get(), {kLeft, kTop + y, kPictureWidth, 1},
            static_cast<uint32_t>(kPaper * (1 - 0.7 * from_middle)));
  }
  EXPECT_FALSE(FindSpine(page.get()));
}

TEST(BookSpine, IsNoSoftBandAcrossAPage) {
  // Shaded while turned and then turned back, the band lies along the lines of text, near the
  // lower edge, instead of across them.
  const PixPointer on_side = Checked(pixRotateOrth(Page().get(), 1));
  Shade(110, 160, on_side.get());
  EXPECT_FALSE(FindSpine(Checked(pixRotateOrth(on_side.get(), 3)).get()));
}

}  // namespace
}  // namespace dorvane
