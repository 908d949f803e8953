/*
 * Puts a drawn heading on patterns of dots and counts the pixels that differ from it once the dots
 * are gone. The heading is both the stencil for the white letters and the expected result. Grey
 * pages go through WithoutDots, black and white ones through TellPrintFromDots, which changes them
 * in place.
 */
#include "pagescan/dotted_panels.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include "pagescan/dot_screen.h"
#include "testkit/pix.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

PixPointer Heading(double points = 18) {
  return testkit::ToPix(
      testkit::DrawPage({.width = 300, .height = 60, .margin = 15},
                        {{.runs = {{"Spring has come to the old town", {.points = points}}}}})
          .image);
}

// White words in a box of black dots, with paper around it. The rows of dots run aslant.
PixPointer OnDots(Pix* words) {
  constexpr l_int32 kPaper = 20, kStep = 3;
  PixPointer page = Checked(pixCreateTemplate(words));
  for (l_int32 y = kPaper; y < pixGetHeight(words) - kPaper; ++y) {
    for (l_int32 x = kPaper; x < pixGetWidth(words) - kPaper; ++x) {
      // Without the 900, x - y could fall below 0, where division rounds the other way and widens
      // a stripe. As a multiple of 6, it doesn't shift the pattern.
      pixSetPixel(page.get(), x, y, (x + y) / kStep % 2 == 0 || (x - y + 900) / kStep % 2 == 0);
    }
  }
  return Checked(pixSubtract(nullptr, page.get(), words));
}

int64_t Differences(Pix* a, Pix* b) {
  return CountPixels(Checked(pixXor(nullptr, a, b)).get());
}

TEST(DottedPanels, WhiteWordsOnDotsBecomeBlackOnPaper) {
  const PixPointer words = Heading();
  const PixPointer page = WithoutDots(Checked(pixConvertTo8(OnDots(words.get()).get(), 0)));
  const PixPointer ink = Checked(pixThresholdToBinary(page.get(), 128));
  // A blank page would differ by all pixels of the words, and fail.
  EXPECT_LT(Differences(ink.get(), words.get()), CountPixels(words.get()) / 4);
}

TEST(DottedPanels, BlackAndWhiteDotsRunTogetherAroundWhiteWords) {
  const PixPointer words = Heading();
  const PixPointer page = OnDots(words.get());
  TellPrintFromDots(page.get());
  // The letters are now holes in the black: paper that can't be reached from the border.
  const PixPointer light = Checked(pixHolesByFilling(page.get(), 4));
  EXPECT_LT(Differences(light.get(), words.get()), CountPixels(words.get()) / 4);
}

TEST(DottedPanels, ThinWhiteWordsStayWholeOnDarkDots) {
  constexpr l_int32 kPaper = 20, kStep = 3;
  const PixPointer words = Heading(9);
  const PixPointer page = Checked(pixCreateTemplate(words.get()));
  for (l_int32 y = kPaper; y < pixGetHeight(page.get()) - kPaper; ++y) {
    for (l_int32 x = kPaper; x < pixGetWidth(page.get()) - kPaper; ++x) {
      // One pixel of nine stays paper, about 255 / 9 = 28 from afar. That is dark enough for
      // SolidGround to try a reach of 1, which blurs thin strokes least.
      pixSetPixel(page.get(), x, y, x % kStep != 0 || y % kStep != 0);
    }
  }
  pixSubtract(page.get(), page.get(), words.get());
  TellPrintFromDots(page.get());
  const PixPointer light = Checked(pixHolesByFilling(page.get(), 4));
  EXPECT_LT(Differences(light.get(), words.get()), CountPixels(words.get()) / 4);
}

TEST(DottedPanels, SmallDotsLeaveBlackWords) {
  const PixPointer words = Heading();
  const PixPointer page = Checked(pixCopy(nullptr, words.get()));
  for (l_int32 y = 10; y < pixGetHeight(page.get()) - 10; y += 2) {
    // Starts at 11 for y = 10 and at 10 for y = 12. No two dots touch, so PrintWithoutDots can
    // erase them as shapes of one pixel.
    for (l_int32 x = 10 + y % 4 / 2; x < pixGetWidth(page.get()) - 10; x += 2) {
      pixSetPixel(page.get(), x, y, 1);
    }
  }
  TellPrintFromDots(page.get());
  EXPECT_LT(Differences(page.get(), words.get()), CountPixels(words.get()) / 4);
}

TEST(DottedPanels, BlackWordsOnDotsThatTouchStay) {
  const PixPointer words = Heading();
  const PixPointer blank = Checked(pixCreateTemplate(words.get()));
  // These dots hang together in a shape far larger than the 3 pixels that PrintWithoutDots erases.
  const PixPointer page = Checked(pixOr(nullptr, OnDots(blank.get()).get(), words.get()));
  const PixPointer before = Checked(pixCopy(nullptr, page.get()));
  TellPrintFromDots(page.get());
  EXPECT_EQ(Differences(page.get(), before.get()), 0);
}

}  // namespace
}  // namespace dorvane
