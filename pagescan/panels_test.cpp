/*
 * Draws a page with coloured grounds, passes it through WithoutPanels and compares the result with
 * a second drawing that shows what should come out. Where a ground should go, that second drawing
 * has black ink on white in its place, and DifferentPixels leaves room for a few pixels at the
 * edges. Where nothing may change, the result is held against the drawn picture itself, in the
 * last two tests with pixEqual, which allows no difference at all.
 */
#include "pagescan/panels.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "testkit/document.h"

namespace dorvane {
namespace {

using testkit::Colour;
using testkit::Document;
using testkit::kBlack;
using testkit::kBlue;
using testkit::kWhite;

constexpr Colour kGrey = {120, 120, 120}, kSilver = {190, 190, 190};

PixPointer Grey(const Document& document) {
  // The 0 asks for a picture without a colour map, so that the byte of a pixel is its grey.
  return Checked(pixConvertTo8(testkit::Draw(document, 150).picture.get(), 0));
}

// Those that differ enough to be ink in one picture and paper in the other.
int DifferentPixels(Pix* a, Pix* b) {
  const PixPointer difference = Checked(pixAbsDifference(a, b));
  // This sets the pixels whose difference is below 100, those that are much alike, hence the
  // subtraction from the whole area below. A change from 255 to 120 is 135 and counts as
  // different; one from 255 to 190 is 65 and doesn't.
  const PixPointer small = Checked(pixThresholdToBinary(difference.get(), 100));
  l_int32 count = 0;
  pixCountPixels(small.get(), &count, nullptr);
  return pixGetWidth(a) * pixGetHeight(a) - count;
}

TEST(Panels, PrintStandsOnPaper) {
  Document page = {
      .width = 300,
      .parts = {
          {.text = "notes.txt - Editor", .ink = kWhite, .ground = kBlue, .padding = 6},
          {.text = "Name\tSize", .tabs = {0, 120}, .ink = kBlack, .ground = kSilver, .padding = 5},
          {.text = "What stands on paper stays", .space = 10},
          {.text = "  Typing gypsy jargon", .ink = kWhite, .ground = kBlue, .space = 0},
          {.text = "Judging by quality", .space = 0},
          {.text = "OK", .ink = kWhite, .ground = kGrey, .padding = 5, .left = 60, .width = 60},
          {.text = "VAT", .ink = kWhite, .ground = kBlue, .padding = 1, .width = 24},
          {.text = "Dim words on a\nbox of two lines",
           .ink = kSilver,
           .ground = kBlack,
           .padding = 8},
          {.text = " ", .ground = kGrey, .padding = 4},
          {.text = "below an empty band"},
      }};
  const PixPointer drawn = Grey(page);
  for (testkit::DocumentPart& part : page.parts) {
    part.ink = kBlack;
    // Parts without a ground keep none. Only colours change, so both drawings have the same layout
    // and can be compared pixel by pixel.
    if (part.ground) part.ground = kWhite;
  }
  const PixPointer plain = Grey(page);
  // Were both drawings nearly alike from the start, the comparison below would prove nothing.
  ASSERT_GT(DifferentPixels(drawn.get(), plain.get()), 10'000);
  // A tail that reaches the edge of its band loses a row.
  std::vector<ShapeBox> with_light_print;
  // pixClone adds a reference to the same picture and copies no pixels; the call takes that one,
  // and `drawn` keeps its own.
  const PixPointer found =
      WithoutPanels(Checked(pixClone(drawn.get())), PanelPrint::kAny, &with_light_print);
  EXPECT_LT(DifferentPixels(found.get(), plain.get()), 20);
  // Light print stands on five grounds: the title, the line on gypsy jargon, OK, VAT and the
  // silver words on black. The row in black on silver has dark print and the empty band has none,
  // so neither counts.
  EXPECT_EQ(with_light_print.size(), 5u);
}

// A letter by itself might be anything, were it not for the cell beside it.
TEST(Panels, CellsOfATablesHeadGoTogether) {
  const auto head = [](const char* first, Colour ink, Colour ground) {
    const auto cell = [&](const char* text, double left, double width) {
      // With the same `top` the cells stand side by side, 2 apart: the first ends at 80 and the
      // next begins at 82.
      return testkit::DocumentPart{.text = text,
                                   .ink = ink,
                                   .ground = ground,
                                   .padding = 6,
                                   .left = left,
                                   .width = width,
                                   .top = 0};
    };
    return Grey(
        {.width = 300,
         .parts = {cell(first, 0, 80), cell("A", 82, 40), cell(" ", 124, 40), cell("B", 166, 40)}});
  };
  // With "Stop" the whole row goes to paper, its single letters and the empty cell too. With "A"
  // no cell has more than a letter, so the row has to stay as drawn.
  for (const auto& [first, are_laid_on_paper] : {std::pair("Stop", true), {"A", false}}) {
    const PixPointer drawn = head(first, kWhite, kBlue), plain = head(first, kBlack, kWhite);
    const PixPointer found = WithoutPanels(Checked(pixClone(drawn.get())));
    EXPECT_LT(DifferentPixels(found.get(), (are_laid_on_paper ? plain : drawn).get()), 20) << first;
  }
}

// Whose colour goes on around the rest of it, as a frame.
TEST(Panels, HeadOfABoxStandsOnPaper) {
  const auto box_with_head = [](Colour ink, Colour ground) {
    // The blue box lies under both drawings, and only the colours of its head differ. So the frame
    // has to stay blue while the head becomes paper.
    return Grey(
        {.width = 300,
         .parts = {{.text = "\n\n\n\n", .ground = kBlue, .padding = 6},
                   {.text = "Boarding pass", .ink = ink, .ground = ground, .padding = 6, .top = 0},
                   {.text = "Gate 12\nSeat 11F",
                    .ground = kWhite,
                    .padding = 8,
                    .left = 3,
                    .width = 222,
                    .top = 24.4}}});
  };
  const PixPointer drawn = box_with_head(kWhite, kBlue), plain = box_with_head(kBlack, kWhite);
  ASSERT_GT(DifferentPixels(drawn.get(), plain.get()), 10'000);
  EXPECT_LT(DifferentPixels(WithoutPanels(Checked(pixClone(drawn.get()))).get(), plain.get()), 100);
}

TEST(Panels, AllElseStays) {
  const Document heavy = {.width = 300,
                          .parts = {{.text = "B8Og&%EZ", .size = 6, .style = "Bold"}}};
  const Document eight = {
      .width = 300, .font = "Roboto", .parts = {{.text = "8", .size = 4, .style = "Bold"}}};
  const Document serifs = {.width = 300,
                           .font = "Nimbus Mono PS",
                           .parts = {{.text = "E H K R", .size = 4, .style = "Bold"}}};
  // This ground is lighter than the paper around it, so it's no panel.
  const Document sheet = {
      .width = 300,
      .paper = kGrey,
      .parts = {{.text = "A sheet\non a table", .ground = kWhite, .padding = 20}}};
  const Document rings = {.width = 300,  // with a stroke, as many tills print a nought
                          .font = "Liberation Mono",
                          .parts = {{.text = "Ø Ø Ø", .size = 3, .style = "Bold"}}};
  for (const Document* document : {&heavy, &eight, &serifs, &rings, &sheet}) {
    SCOPED_TRACE(document->parts[0].text);
    const PixPointer drawn = Grey(*document);
    l_int32 is_same = 0;
    pixEqual(drawn.get(), WithoutPanels(Checked(pixClone(drawn.get()))).get(), &is_same);
    EXPECT_TRUE(is_same);
  }
}

TEST(Panels, HeavyLettersThatTouchStay) {
  // Each pixel takes the darkest grey of the 5 by 5 around it, so strokes grow by two pixels to
  // each side and neighbouring letters join.
  constexpr l_int32 kThicker = 5;  // pixels
  const PixPointer drawn =
      Grey({.width = 300, .font = "DejaVu Serif", .parts = {{.text = "connected"}}});
  const PixPointer heavy = Checked(pixErodeGray(drawn.get(), kThicker, kThicker));
  l_int32 is_same = 0;
  pixEqual(heavy.get(), WithoutPanels(Checked(pixClone(heavy.get()))).get(), &is_same);
  EXPECT_TRUE(is_same);
}

}  // namespace
}  // namespace dorvane
