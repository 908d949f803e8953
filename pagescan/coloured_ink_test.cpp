/*
 * Draws small pages of black bars, most of them crossed by a sloping stroke, and checks what
 * becomes of that stroke. Look() takes a page the whole way: to grey, to ink, to shapes, to the
 * places where strokes cross, and from the cleaned grey to ink again. Several tests do this with
 * and without the stroke and count the pixels in which the two inks differ. Others check that
 * lines in the manner of the print, such as rules of a table, stay.
 */
#include "pagescan/coloured_ink.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <utility>

#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 400, kHeight = 300;
// Red, green and blue fill the upper three bytes, as in Leptonica's pictures of 32 bits. kGrey has
// 140 in all three and kBlack has 24, so only paleness tells these two apart.
constexpr uint32_t kWhite = 0xFFFFFF00, kBlack = 0x18181800, kViolet = 0x5A3FB500,
                   kRed = 0xC8232C00, kBlue = 0x2446A800, kGreen = 0x2E7D4F00, kGrey = 0x8C8C8C00;

PixPointer Page(uint32_t ground) {
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 32));
  FillBox(page.get(), {0, 0, kWidth, kHeight}, ground);
  return page;
}

// Lines of letters that are bars.
void Write(Pix* page, uint32_t colour) {
  for (int32_t top = 40; top < 260; top += 40) {
    for (int32_t left = 40; left < 360; left += 12) FillBox(page, {left, top, 4, 16}, colour);
  }
}

// A stroke that climbs over the lines, under the print that was there before.
void DrawStroke(Pix* page, uint32_t colour, int32_t columns_to_a_row = 2, int32_t thickness = 8) {
  // With the defaults the top of the stroke climbs from row 210 to row 71 and crosses the lines at
  // 200, 160, 120 and 80. With four columns to a row it climbs from 225 to 156 only.
  for (int32_t x = 60; x < 340; ++x) {
    FillBox(page, {x, 240 - x / columns_to_a_row, 1, thickness}, colour);
  }
}

PixPointer InkOf(Pix* grey) {
  return DarkerThan(EvenlyLit(grey, LightOf(grey)).get(), kPaper * 2 / 3);
}

struct Result {
  bool has_place, has_changed;
  PixPointer ink;
};
Result Look(Pix* page) {
  // The clone is one more reference to the same picture, so the caller's page outlives the pointer
  // that is handed over.
  const PixPointer grey = Grey(Checked(pixClone(page)));
  PixPointer ink = InkOf(grey.get());
  const std::vector<ShapeBox> places = PlacesOfCrossedInk(ShapeBoxes(ink.get()), ink.get());
  const PixPointer without = WithoutColouredStrokes(page, places);
  // Null means that no stroke was found, and the first ink then stands as the result.
  if (without) ink = InkOf(without.get());
  return {!places.empty(), without != nullptr, std::move(ink)};
}

int64_t Differences(Pix* a, Pix* b) {
  return CountPixels(Checked(pixXor(nullptr, a, b)).get());
}

TEST(ColouredInk, LeavesThePrintThatItCrosses) {
  const struct {
    uint32_t colour;
    int32_t columns_to_a_row = 2, thickness = 8;
  } kCases[] = {{kViolet}, {kRed}, {kBlue}, {kGreen}, {kGrey}, {kGrey, 4, 14}};
  const PixPointer plain = Page(kWhite);
  Write(plain.get(), kBlack);
  const Result expected = Look(plain.get());
  EXPECT_FALSE(expected.has_place);
  for (const auto& [colour, columns_to_a_row, thickness] : kCases) {
    const PixPointer stamped = Page(kWhite);
    DrawStroke(stamped.get(), colour, columns_to_a_row, thickness);
    // Written after the stroke, so that the bars stay wholly black and their ink can be expected
    // back to the pixel.
    Write(stamped.get(), kBlack);
    const Result found = Look(stamped.get());
    EXPECT_TRUE(found.has_changed);
    EXPECT_EQ(Differences(found.ink.get(), expected.ink.get()), 0) << std::hex << colour;
  }
}

// As programs stamp a page: what lies below shows through a little.
TEST(ColouredInk, MayCoverThePrint) {
  constexpr float kOpacity = 0.75f;
  const PixPointer plain = Page(kWhite);
  Write(plain.get(), kBlack);
  const Result expected = Look(plain.get());
  for (const uint32_t colour : {kViolet, kRed, kBlue, kGreen}) {
    const PixPointer covered = Checked(pixCopy(nullptr, plain.get()));
    DrawStroke(covered.get(), colour);
    // Where both pictures agree, blending changes next to nothing. Under the red stroke the red
    // channel becomes 0.25 * 255 + 0.75 * 200, about 213, over paper, but 0.25 * 24 + 0.75 * 200 =
    // 156 over a bar. This difference is all that is left of the print there.
    const PixPointer stamped =
        Checked(pixBlendColor(nullptr, plain.get(), covered.get(), 0, 0, kOpacity, 0, 0));
    const Result found = Look(stamped.get());
    EXPECT_TRUE(found.has_changed);
    EXPECT_EQ(Differences(found.ink.get(), expected.ink.get()), 0) << std::hex << colour;
  }
}

// Words of a stamp would be read into the lines that they stand beside. Those of the page stay.
TEST(ColouredInk, GoesWithItsWordsBesideThePrint) {
  // The word fills rows 222 to 235, between the lines at 200 and 240, and doesn't touch the
  // stroke, which ends above row 213. The heading lies above all lines, far from the stroke.
  constexpr ShapeBox kWord = {70, 222, 40, 14}, kHeading = {40, 4, 300, 16};
  const auto ink_of = [&](bool has_heading) {
    const PixPointer page = Page(kWhite);
    DrawStroke(page.get(), kRed);
    Write(page.get(), kBlack);
    FillBox(page.get(), kWord, kRed);
    if (has_heading) FillBox(page.get(), kHeading, kRed);
    return Look(page.get()).ink;
  };
  const auto count = [](Pix* ink, const ShapeBox& box) {
    return CountPixels(Clipped(ink, box.left, box.top, box.width, box.height).get());
  };
  EXPECT_EQ(count(ink_of(false).get(), kWord), 0);
  const PixPointer with_heading = ink_of(true);
  // Red print elsewhere shows that the page itself uses this ink, so all 560 pixels of the word
  // must stay.
  EXPECT_EQ(count(with_heading.get(), kWord), kWord.width * kWord.height);
  EXPECT_EQ(count(with_heading.get(), kHeading), kHeading.width * kHeading.height);
}

// Those are as grey as the stroke, but level.
TEST(ColouredInk, LeavesPaleWordsBesideAGreyStroke) {
  constexpr int32_t kTop = 270, kWordHeight = 16;
  const auto words_of = [](bool has_stroke) {
    const PixPointer page = Page(kWhite);
    if (has_stroke) DrawStroke(page.get(), kGrey);
    Write(page.get(), kBlack);
    for (int32_t left = 40; left < 200; left += 12) {
      FillBox(page.get(), {left, kTop, 5, kWordHeight}, kGrey);
    }
    // The page goes in with 8 bits a pixel, so no colours can help to tell the stroke.
    const Result found = Look(Grey(Checked(pixClone(page.get()))).get());
    // Pale words alone must not pass for a stroke.
    EXPECT_EQ(found.has_changed, has_stroke);
    return Clipped(found.ink.get(), 0, kTop, kWidth, kWordHeight);
  };
  EXPECT_EQ(Differences(words_of(true).get(), words_of(false).get()), 0);
}

TEST(ColouredInk, RulesOfAGreyTableAreNoStroke) {
  const PixPointer page = Page(kWhite);
  // The rules at 52, 132 and 212 run through the lowest four rows of the lines at 40, 120 and 200,
  // so they hang together with letters just as a stroke does.
  for (int32_t top = 52; top < 260; top += 80) FillBox(page.get(), {30, top, 340, 4}, kGrey);
  for (const int32_t left : {30, 366}) FillBox(page.get(), {left, 52, 4, 164}, kGrey);
  Write(page.get(), kBlack);
  const Result found = Look(Grey(Checked(pixClone(page.get()))).get());
  EXPECT_TRUE(found.has_place);
  EXPECT_FALSE(found.has_changed);
}

TEST(ColouredInk, IsKnownInTheShade) {
  const auto print_of = [](bool is_stamped) {
    const PixPointer page = Page(kWhite);
    if (is_stamped) DrawStroke(page.get(), kRed);
    Write(page.get(), kBlack);
    // Each round darkens what the one before left, from its column to the right edge. White is 255
    // up to column 160, then 204, and from column 280 on 163.
    for (const auto& [left, shade] : {std::pair(160, 0.8f), {280, 0.8f}}) {
      const PixPointer dark = Checked(pixMultConstantColor(page.get(), shade, shade, shade));
      pixRasterop(page.get(), left, 0, kWidth, kHeight, PIX_SRC, dark.get(), left, 0);
    }
    return Look(page.get()).ink;
  };
  // The steps of the shade may cost a few pixels, but a bar has 64, so not one may be lost or
  // added whole.
  EXPECT_LT(Differences(print_of(true).get(), print_of(false).get()), 20);
}

TEST(ColouredInk, StaysWhereItIsThePrint) {
  const PixPointer violet = Page(kWhite), black = Page(kWhite), grey = Page(kWhite);
  DrawStroke(violet.get(), kViolet);
  Write(violet.get(), kViolet);
  DrawStroke(black.get(), kBlack);
  Write(black.get(), kBlack);
  DrawStroke(grey.get(), kGrey);
  Write(grey.get(), kGrey);
  for (Pix* const page : {violet.get(), black.get(), grey.get()}) {
    const Result found = Look(page);
    // The place is found, as the stroke joins the bars. It is the second step that must tell that
    // both are of one ink and return null.
    EXPECT_TRUE(found.has_place);
    EXPECT_FALSE(found.has_changed);
  }
}

}  // namespace
}  // namespace dorvane
