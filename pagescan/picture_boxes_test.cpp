/*
 * Checks on drawn pages that a dark picture around dark text is erased to the last pixel and the
 * text is kept, both in the ink and in a grey copy. Pictures without text, with light letters on
 * the dark, or that are the head of a table must come out unchanged. The tests draw with Fill()
 * and Write(), and compare whole images with AreEqual().
 */
#include "pagescan/picture_boxes.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

void Fill(Pix* ink, const ShapeBox& box, int operation) {
  pixRasterop(ink, box.left, box.top, box.width, box.height, operation, nullptr, 0, 0);
}

// Two lines of as many letters.
void Write(Pix* ink, int32_t left, int32_t top, int32_t letters, int operation) {
  for (int32_t i = 0; i < letters; ++i) {
    for (const int32_t line : {0, 30}) {
      Fill(ink, {left + 12 * i, top + line, 3, 12}, operation);
      // With this foot, a letter is an L of 51 pixels in a box of 96. That is below three
      // quarters, so LightLetters() counts it when it is cleared from the dark.
      Fill(ink, {left + 12 * i, top + line + 9, 8, 3}, operation);
    }
  }
}

// A dark picture with a light box and a light spot, which has a speck.
PixPointer Picture() {
  PixPointer ink = Checked(pixCreate(600, 500, 1));
  Fill(ink.get(), {50, 50, 400, 400}, PIX_SET);
  Fill(ink.get(), {100, 300, 200, 100}, PIX_CLR);
  Fill(ink.get(), {350, 100, 40, 40}, PIX_CLR);
  Fill(ink.get(), {365, 115, 3, 3}, PIX_SET);
  return ink;
}

PixPointer Left(Pix* ink) {
  PixPointer left = Checked(pixCopy(nullptr, ink));
  // One image serves as both arguments. At 1 bit a pixel, the step that paints paper is skipped.
  RemovePicturesAroundPrint(left.get(), left.get());
  return left;
}

bool AreEqual(Pix* a, Pix* b) {
  return CountPixels(Checked(pixXor(nullptr, a, b)).get()) == 0;
}

TEST(PictureBoxes, LeaveOnlyTheirText) {
  const PixPointer ink = Picture(), text = Checked(pixCreateTemplate(ink.get()));
  for (Pix* const page : {ink.get(), text.get()}) Write(page, 130, 330, 10, PIX_SET);
  EXPECT_TRUE(AreEqual(Left(ink.get()).get(), text.get()));

  // Made before the ink changes below: white becomes kPaper, and black 0.
  const PixPointer grey = Checked(pixConvert1To8(nullptr, ink.get(), kPaper, 0));
  RemovePicturesAroundPrint(ink.get(), grey.get());
  EXPECT_TRUE(AreEqual(ink.get(), text.get()));
  EXPECT_TRUE(AreEqual(DarkerThan(grey.get(), kPaper).get(), text.get()));
}

TEST(PictureBoxes, OthersStay) {
  const PixPointer without_text = Picture();
  EXPECT_TRUE(AreEqual(Left(without_text.get()).get(), without_text.get()));

  struct Word {
    int32_t left, letters;
  };
  // Words of 4 and 5 letters are shorter than the usual row of 6, but light letters need just 4.
  const std::vector<Word> running_text = {{80, 20}}, head_of_table = {{80, 4}, {200, 5}, {320, 4}};
  for (const std::vector<Word>& words : {running_text, head_of_table}) {
    const PixPointer light_text = Picture();
    Write(light_text.get(), 130, 330, 10, PIX_SET);
    for (const auto& [left, letters] : words) Write(light_text.get(), left, 200, letters, PIX_CLR);
    EXPECT_TRUE(AreEqual(Left(light_text.get()).get(), light_text.get())) << words.size();
  }
}

// Its rules hang together with it, and there are more narrow cells than light letters.
TEST(PictureBoxes, TheDarkHeadOfATableStays) {
  const PixPointer table = Checked(pixCreate(600, 500, 1));
  Fill(table.get(), {50, 50, 400, 40}, PIX_SET);
  for (int32_t i = 0; i < 6; ++i) {
    Fill(table.get(), {70 + 12 * i, 64, 8, 12}, PIX_CLR);
    Fill(table.get(), {73 + 12 * i, 64, 5, 9}, PIX_SET);
  }
  for (int32_t top = 90; top < 450; top += 30) {
    Fill(table.get(), {50, top + 28, 400, 2}, PIX_SET);
    for (int32_t i = 0; i < 10; ++i) Fill(table.get(), {120 + 12 * i, top + 8, 8, 12}, PIX_SET);
  }
  // The left column gets twelve cells of 48 x 28 pixels, against six light letters. Each fills its
  // box, so LightLetters() drops it.
  for (const int32_t left : {50, 100, 448}) Fill(table.get(), {left, 50, 2, 400}, PIX_SET);
  EXPECT_TRUE(AreEqual(Left(table.get()).get(), table.get()));
}

}  // namespace
}  // namespace dorvane
