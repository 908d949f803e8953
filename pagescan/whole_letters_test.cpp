#include "pagescan/whole_letters.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstdint>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kLetters = 80, kTextHeight = 20;

// Each an H, of a printer whose rows of dots hardly touch, or clean ones that stand close together.
// `pale` is what is between the rows, or behind as many letters as `touching`. Of four rows so many
// are dark.
PixPointer Print(bool is_dotted, int32_t pale, int32_t touching = kLetters, int32_t dark = 3) {
  constexpr int32_t kStep = 18, kWidth = 14, kStroke = 4, kInRow = 20, kLine = 50;
  PixPointer page = Checked(pixCreate(400, 240, 8));
  pixSetAllArbitrary(page.get(), kPaper);
  for (int32_t i = 0; i < kLetters; ++i) {
    const int32_t left = 20 + i % kInRow * kStep, top = 20 + i / kInRow * kLine;
    for (int32_t y = 0; y < kTextHeight; ++y) {
      for (int32_t x = 0; x < kStep; ++x) {
        const bool is_letter = x < kWidth && (x < kStroke || x >= kWidth - kStroke ||
                                              y / kStroke == kTextHeight / kStroke / 2);
        const bool is_pale =
            is_dotted ? is_letter && y % kStroke >= dark : x >= kWidth && i < touching;
        if (!is_letter && !is_pale) continue;
        pixSetPixel(page.get(), left + x, top + y, static_cast<l_uint32>(is_pale ? pale : 80));
      }
    }
  }
  return page;
}

TEST(WholeLetters, DotsJoinAndLettersStayApart) {
  struct Case {
    bool is_dotted;
    int32_t pale;
    int32_t dark;
    bool is_broken;
  };
  for (const auto& [is_dotted, pale, dark, is_broken] : {Case{true, 100, 3, false},
                                                         {true, 155, 3, true},
                                                         {true, 175, 1, true},
                                                         {false, 155, 3, false}}) {
    SCOPED_TRACE(testing::Message() << is_dotted << " " << pale);
    const PixPointer page = Print(is_dotted, pale, kLetters, dark);
    const PixPointer ink = Ink(page.get());
    const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
    EXPECT_EQ(HasBrokenLetters(shapes, MeasurePrint(shapes, ink.get())), is_broken);
    const PixPointer whole = Ink(page.get(), LimitsOfWholeLetters(page.get()));
    EXPECT_EQ(ShapeBoxes(whole.get()).size(), kLetters);
  }
}

// As the dark window of a program, within which the light of the page differs.
TEST(WholeLetters, ADarkGroundIsNoInk) {
  constexpr int kGround = 180;
  const PixPointer page = Print(true, 155);
  FillBox(page.get(), {20, 200, 360, 35}, kGround);
  EXPECT_LT(LimitsOfWholeLetters(page.get()).palest, kGround);
}

// Where more ink mends some of the letters in pieces, whole ones have lost theirs, too, and two
// that touch are a small price.
TEST(WholeLetters, WornPrintGetsThickStrokes) {
  const auto way_to_ground = [](bool is_worn, int32_t touching) {
    const PixPointer page = Print(false, 155, touching);
    for (const auto& [left, grey] : {std::pair(200, l_uint32{kPaper}), {300, 155}}) {
      if (is_worn) FillBox(page.get(), {left, 176, 100, 1}, grey);  // through five letters
    }
    return LimitsOfWholeLetters(page.get()).way_to_ground;
  };
  constexpr int kThin = InkLimits().way_to_ground;
  EXPECT_GT(way_to_ground(true, 1), kThin);
  EXPECT_EQ(way_to_ground(true, kLetters / 2), kThin);
  EXPECT_EQ(way_to_ground(false, 1), kThin);
}

}  // namespace
}  // namespace dorvane
