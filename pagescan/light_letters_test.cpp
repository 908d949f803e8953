/*
 * Paints grey pages pixel by pixel from a mask of drawn words, lets PrintOnGrounds work on them,
 * and counts the pixels that are dark afterwards. Two pictures take part in these tests: the page
 * as it was, from which PrintOnGrounds is made, and `even`, which its methods change in place. The
 * count is held against the ink of the mask, or against dark print that went the same way. The
 * first test goes through the whole of MakePageScan instead.
 */
#include "pagescan/light_letters.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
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
  // A Pix fresh from pixCreate states no resolution.
  pixSetResolution(poster.get(), 300, 300);
  for (int32_t y = 0; y < words.height; ++y) {
    for (int32_t x = 0; x < words.width; ++x) {
      if (words.Get(x, y)) pixSetPixel(poster.get(), kMargin + x, kMargin + y, print);
    }
  }
  int64_t ink = 0;
  for (const auto byte : MakePageScan(std::move(poster)).bits) {
    // Without the mask a signed byte would be widened with 24 more ones: 0x80 would count as 25
    // pixels, not 1.
    ink += __builtin_popcount(byte & 0xFF);
  }
  return ink;
}

// Both posters bear the same letters on a ground of 170. One print is 150 darker than that, the
// other 85 lighter.
TEST(LightLetters, OnColouredPaperAreInkAsDarkOnes) {
  const int64_t dark = InkOfPoster(20);
  // Two blank results would be equal, too, so the yardstick must have ink.
  ASSERT_GT(dark, 1000);
  EXPECT_NEAR(InkOfPoster(255), dark, dark / 10);
}

// Counts greys below 100 in the rows from `top` up to but without `bottom`, so that the halves of
// a page share no row. The page must have 8 bits a pixel.
int64_t DarkPixels(Pix* page, int32_t top, int32_t bottom) {
  int64_t dark = 0;
  for (int32_t y = top; y < bottom; ++y) {
    for (int32_t x = 0; x < pixGetWidth(page); ++x) dark += GET_DATA_BYTE(PixRow(page, y), x) < 100;
  }
  return dark;
}

// A panel gets lighter at its foot until it's the paper below, with light words above, and dark
// ones there.
TEST(LightLetters, OnPanelWithoutEdgeAreInkAsDarkOnesBeside) {
  constexpr int32_t kMargin = 150, kPanel = 80, kPaperBelow = 180;
  const testkit::PageImage words = testkit::DrawText("Friday 19 July").image;
  const int32_t middle = words.height + 2 * kMargin;
  const PixPointer page = Checked(pixCreate(words.width + 2 * kMargin, 2 * middle, 8));
  // Takes places on the page, and is false in the margins. The lower words are the same mask asked
  // for with `middle` taken off y.
  const auto print_at = [&](int32_t x, int32_t y) {
    x -= kMargin;
    y -= kMargin;
    return x >= 0 && y >= 0 && x < words.width && y < words.height && words.Get(x, y);
  };
  for (int32_t y = 0; y < 2 * middle; ++y) {
    // The ground is 80 down to 75 rows above the middle, then gains one grey every two rows, and
    // is 180 from 125 rows below the middle. The words end 150 rows above it and begin again 150
    // rows below it, so both stand on level ground.
    const int32_t ground = std::clamp(kPanel + (y - middle + kMargin / 2) / 2, kPanel, kPaperBelow);
    for (int32_t x = 0; x < pixGetWidth(page.get()); ++x) {
      const int32_t grey = print_at(x, y) ? 2 * kPanel : print_at(x, y - middle) ? 20 : ground;
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(grey));
    }
  }
  // The light isn't evened here. The panel's own 80 would count as dark, so the upper half can
  // match only when its ground gets lighter as well as its letters darker. It must be a copy,
  // since a clone shares its pixels with the page.
  const PixPointer even = Checked(pixCopy(nullptr, page.get()));
  PrintOnGrounds(Checked(pixClone(page.get()))).DarkenOnPanels(even.get());
  const int64_t dark = DarkPixels(even.get(), middle, 2 * middle);
  ASSERT_GT(dark, 1000);
  EXPECT_NEAR(DarkPixels(even.get(), 0, middle), dark, dark / 10);
}

// Where a panel was taken for paper, its grain was lit up. A photograph has dark spots, too.
TEST(LightLetters, StandOutFromGrainAndSpots) {
  constexpr int32_t kMargin = 150, kSpot = 40;
  constexpr l_uint32 kPanel = 70, kDark = 25, kPrint = 170;
  const testkit::PageImage words = testkit::DrawText("Friday 19 July").image;
  const PixPointer page =
      Checked(pixCreate(words.width + 2 * kMargin, words.height + 2 * kMargin, 8));
  const PixPointer even = Checked(pixCreateTemplate(page.get()));
  for (int32_t y = 0; y < pixGetHeight(page.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(page.get()); ++x) {
      const int32_t column = x - kMargin, row = y - kMargin;
      const bool is_print = column >= 0 && row >= 0 && column < words.width && row < words.height &&
                            words.Get(column, row);
      // A square from 40 to 79 both ways. It lies within the margin of 150 and touches no letter.
      const bool is_in_spot = std::max(x, y) < 2 * kSpot && std::min(x, y) >= kSpot;
      pixSetPixel(page.get(), x, y, is_print ? kPrint : is_in_spot ? kDark : kPanel);
      // The letters are black already, but so many pixels of grain at 90, one in four along each
      // row, count as dark with them.
      pixSetPixel(even.get(), x, y, is_print ? 0 : (x + y) % 4 == 0 ? 90 : kPaper);
    }
  }
  PrintOnGrounds(Checked(pixClone(page.get()))).DarkenOnPanels(even.get());
  // Equal, not just near: all the grain has to go, the spot must add nothing, and the letters may
  // neither grow nor shrink.
  EXPECT_EQ(DarkPixels(even.get(), 0, pixGetHeight(even.get())), words.InkCount());
}

// In even light such a panel is paper, and its letters are no darker.
TEST(LightLetters, MayStandInTheShade) {
  constexpr int32_t kMargin = 150, kPanel = 110, kPrint = 190;
  const testkit::PageImage words = testkit::DrawText("Friday 19 July").image;
  const int32_t width = words.width + 2 * kMargin;
  const PixPointer page = Checked(pixCreate(width, words.height + 2 * kMargin, 8));
  const PixPointer even = Checked(pixCreateTemplate(page.get()));
  // Nothing is dark at first, so the letters can come only from the grey page.
  pixSetAllArbitrary(even.get(), kPaper);
  for (int32_t y = 0; y < pixGetHeight(page.get()); ++y) {
    for (int32_t x = 0; x < width; ++x) {
      const int32_t column = x - kMargin, row = y - kMargin;
      const bool is_print = column >= 0 && row >= 0 && column < words.width && row < words.height &&
                            words.Get(column, row);
      // The light falls to half from left to right: the panel goes from 110 to 55, and print from
      // 190 to 95. Print at the right edge would thus be darker than the ground at the left, and
      // no single grey parts the two.
      const int32_t grey = (is_print ? kPrint : kPanel) * (2 * width - x) / (2 * width);
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(grey));
    }
  }
  const std::vector<ShapeBox> panels =
      PrintOnGrounds(Checked(pixClone(page.get()))).DarkenOnPanels(even.get());
  // Stops here when there is no panel, as the next line reads the first one.
  ASSERT_EQ(panels.size(), 1u);
  EXPECT_NEAR(panels[0].width, width, kMargin / 5);
  EXPECT_NEAR(DarkPixels(even.get(), 0, pixGetHeight(even.get())), words.InkCount(),
              words.InkCount() / 50);
}

// Where a panel became paper already, its letters are as dark as they should be. Photographs beside
// it aren't its ground, though its edge isn't level.
TEST(LightLetters, AreLeftAloneOncePanelIsPaper) {
  constexpr int32_t kMargin = 150, kSlope = 40;
  constexpr l_uint32 kPanel = 80, kWhite = 250, kPhotograph = 90;
  const testkit::PageImage words = testkit::DrawText("Friday 19 July").image;
  const int32_t foot = words.height + 2 * kMargin;
  const PixPointer page = Checked(pixCreate(words.width + 2 * kMargin, 3 * foot, 8));
  const PixPointer even = Checked(pixCreateTemplate(page.get()));
  for (int32_t y = 0; y < 3 * foot; ++y) {
    for (int32_t x = 0; x < pixGetWidth(page.get()); ++x) {
      const int32_t column = x - kMargin, row = y - kMargin;
      const bool is_print = column >= 0 && row >= 0 && column < words.width && row < words.height &&
                            words.Get(column, row);
      // The edge climbs one row every 40 columns to the right. The photograph begins below a line
      // parallel to it, one `foot` further down, with white between them.
      const int32_t edge = foot - x / kSlope;
      const bool is_panel = y<edge, is_photograph = y> edge + foot;
      pixSetPixel(page.get(), x, y,
                  is_photograph           ? kPhotograph
                  : is_panel && !is_print ? kPanel
                                          : kWhite);
      // The photograph keeps its 90 and counts as neither paper nor black, so it would show if it
      // were lit up or darkened.
      pixSetPixel(even.get(), x, y, is_photograph ? kPhotograph : is_print ? 0 : kPaper);
    }
  }
  const PixPointer before = Checked(pixCopy(nullptr, even.get()));
  PrintOnGrounds(Checked(pixClone(page.get()))).DarkenOnPanels(even.get());
  // Stays 0 if the comparison itself fails, which then counts as a difference.
  l_int32 is_same = 0;
  pixEqual(before.get(), even.get(), &is_same);
  EXPECT_TRUE(is_same);
}

// Strokes that fill the tiles of a ground are no ground of their own, as a white box on it is.
TEST(LightLetters, LargeOnesAreInkAndABoxBesideThemIsPaper) {
  constexpr int32_t kMargin = 250, kTimes = 7, kInBox = 30;
  constexpr l_uint32 kPanel = 80, kWhite = 220, kBlack = 20;
  const testkit::PageImage words = testkit::DrawText("Menu", {.weight = 0.6, .tracking = 1}).image;
  const int32_t width = kTimes * words.width, height = kTimes * words.height;
  // The upper part holds the words at seven times their size, in white on the panel. Below it
  // comes a white box as large as those words, with the same words in black at their own size.
  const int32_t top_of_box = height + 2 * kMargin;
  const PixPointer page = Checked(pixCreate(width + 2 * kMargin, 2 * top_of_box, 8));
  pixSetAllArbitrary(page.get(), kPanel);
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      // Dividing by 7 makes a block of 7 x 7 out of each pixel of the mask.
      if (words.Get(x / kTimes, y / kTimes)) {
        pixSetPixel(page.get(), kMargin + x, kMargin + y, kWhite);
      }
      const int32_t column = x - kInBox, row = y - kInBox;
      const bool is_print = column >= 0 && row >= 0 && column < words.width && row < words.height &&
                            words.Get(column, row);
      pixSetPixel(page.get(), kMargin + x, top_of_box + y, is_print ? kBlack : kWhite);
    }
  }
  const PixPointer even = Checked(pixCopy(nullptr, page.get()));
  PrintOnGrounds(Checked(pixClone(page.get()))).DarkenOnPanels(even.get());
  const int64_t large = kTimes * kTimes * words.InkCount();
  // Stops halfway between the large letters and the box, so that what happens at the edge of the
  // box doesn't count.
  EXPECT_NEAR(DarkPixels(even.get(), 0, top_of_box - kMargin / 2), large, large / 50);
  const PixPointer in_box =
      Clipped(even.get(), kMargin + kInBox, top_of_box + kInBox, words.width, words.height);
  // Were the box taken for a stroke, it would turn black and the count would be far higher.
  EXPECT_EQ(DarkPixels(in_box.get(), 0, words.height), words.InkCount());
}

// Strokes wider than a tile of the light's map pass for shade there. Shadows are as dark, but soft.
TEST(LightLetters, LargeOnesInColourAreInkAndShadowsAreNot) {
  constexpr int32_t kMargin = 150, kTimes = 7, kPaperGrey = 220, kPrint = 150;
  constexpr l_int32 kSoft = 40;  // pixels
  const testkit::PageImage words = testkit::DrawText("Menu").image;
  PixPointer page = Checked(
      pixCreate(kTimes * words.width + 2 * kMargin, kTimes * words.height + 2 * kMargin, 8));
  pixSetAllArbitrary(page.get(), kPaperGrey);
  for (int32_t y = 0; y < kTimes * words.height; ++y) {
    for (int32_t x = 0; x < kTimes * words.width; ++x) {
      if (words.Get(x / kTimes, y / kTimes)) {
        pixSetPixel(page.get(), kMargin + x, kMargin + y, kPrint);
      }
    }
  }
  // Print at 150 isn't below 100 by itself, so what is counted has been darkened on the way. The
  // light is evened first, as DarkenLarge works on the result of that, while PrintOnGrounds sees
  // the page as it was.
  const auto dark_pixels = [](Pix* lit) {
    const PixPointer even = EvenlyLit(lit, LightOf(lit));
    PrintOnGrounds(Checked(pixClone(lit))).DarkenLarge(even.get());
    return DarkPixels(even.get(), 0, pixGetHeight(even.get()));
  };
  const int64_t print = kTimes * kTimes * words.InkCount();
  EXPECT_NEAR(dark_pixels(page.get()), print, print / 10);
  // Each pixel becomes the mean of the 81 x 81 around it. A step of 70 greys at the edge of a
  // stroke is spread over 81 pixels, less than one grey for each, and leaves a shadow with no
  // edge.
  page = Checked(pixBlockconv(page.get(), kSoft, kSoft));
  EXPECT_EQ(dark_pixels(page.get()), 0);
}

}  // namespace
}  // namespace dorvane
