/*
 * Draws pages pixel by pixel, sends them through WithoutDots() and looks at the greys that come
 * back. Where print stands on dots, letters must stay dark while the ground around them turns
 * pale. Small print, grain and leaders must come back equal in every pixel, as must text beside a
 * dotted picture. The drawn page is kept and a copy handed over where the two are compared, so
 * that a picture is never held against itself.
 */
#include "pagescan/dot_screen.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>
#include <utility>

#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// Greys up to kPale count as dark and those above as lost, so the checks for ink and for dots
// share one limit.
constexpr l_uint32 kWhite = 255, kPale = 170;

testkit::GreyImage Words(int dpi) {
  return testkit::DrawPage(
             {.width = 250, .dpi = dpi},
             {{.runs = {{"For office use only. Fee $3.50, paid in full; i.e. nothing is due."}},
               .width = 220}})
      .ink;
}

// Black print on a box of square dots, a third of their pitch, or on white paper without a pitch.
PixPointer OnDots(const testkit::GreyImage& words, int pitch) {
  constexpr int kMargin = 12;
  PixPointer page(pixCreate(words.width, words.height, 8));
  // With a pitch of 5 the remainders 0 and 1 pass, so dots are two pixels wide; with 2 or 3 only 0
  // does. The pitch is tested first, as a pitch of 0 must not reach the modulo.
  const auto is_dot = [=](int at, int size) {
    return pitch > 0 && 3 * (at % pitch) < pitch && at >= kMargin && at < size - kMargin;
  };
  for (int y = 0; y < words.height; ++y) {
    for (int x = 0; x < words.width; ++x) {
      const l_uint32 ground = is_dot(x, words.width) && is_dot(y, words.height) ? 90 : kWhite;
      // The darker of ground and print wins, so the grey rim of a letter never brightens a dot
      // beneath it.
      pixSetPixel(page.get(), x, y, std::min(ground, kWhite - words.Row(y)[x]));
    }
  }
  return page;
}

// Grey letters may lose their rim, but no dot is left that could pass for a full stop.
TEST(DotScreen, LettersAndTheirMarksStayWhereDotsGo) {
  for (const auto& [dpi, pitch] :
       {std::pair(75, 5), {96, 2}, {150, 3}, {200, 3}, {300, 3}, {300, 5}}) {
    SCOPED_TRACE(std::to_string(dpi) + " dpi, dots every " + std::to_string(pitch));
    const testkit::GreyImage words = Words(dpi);
    const PixPointer page = WithoutDots(OnDots(words, pitch));
    // Even the palest ink within three pixels rules a pixel out. What smoothing spreads around
    // letters is thus not taken for dots.
    const auto is_apart = [&](int x, int y) {
      constexpr int kRim = 3;
      for (int near_y = std::max(y - kRim, 0); near_y <= std::min(y + kRim, words.height - 1);
           ++near_y) {
        const uint8_t* row = words.Row(near_y);
        const auto end = row + std::min(x + kRim + 1, words.width);
        if (std::any_of(row + std::max(x - kRim, 0), end, [](int ink) { return ink > 0; })) {
          return false;
        }
      }
      return true;
    };
    int black = 0, lost = 0, dots = 0;
    for (int y = 0; y < words.height; ++y) {
      for (int x = 0; x < words.width; ++x) {
        l_uint32 grey = 0;
        pixGetPixel(page.get(), x, y, &grey);
        // Only full ink counts, as the rims of letters are grey from the start.
        const bool is_black = words.Row(y)[x] == 255;
        black += is_black;
        lost += is_black && grey > kPale;
        dots += grey <= kPale && is_apart(x, y);
      }
    }
    // At most one pixel in fifteen may be lost: of 3000 black ones, 200.
    EXPECT_LE(15 * lost, black);
    EXPECT_EQ(dots, 0);
  }
}

// Pictures of screens and of other files were scaled: their dots stand at no whole number of
// pixels.
TEST(DotScreen, HeadingsStayOnNarrowGroundsThatWereScaled) {
  constexpr int kTop = 20, kBottom = 66, kPaperBelow = 40;
  // Dots then start at columns 0, 7, 13, 19 and 25, so their distance changes between seven and
  // six pixels.
  constexpr double kStep = 6.2;
  const testkit::GreyImage words =
      testkit::DrawPage({.margin = 2, .dpi = 240}, {{.runs = {{"FY2012A"}}}}).ink;
  const int width = 4 * words.width;
  const PixPointer page(pixCreate(width, kBottom + kPaperBelow, 8));
  pixSetAll(page.get());
  for (int y = kTop; y < kBottom; ++y) {
    for (int x = 0; x < width; ++x) {
      const bool is_dot = std::fmod(x, kStep) < 2 && std::fmod(y, kStep) < 2;
      if (is_dot) pixSetPixel(page.get(), x, y, 0);
    }
  }
  int black = 0, lost = 0, dots = 0;
  const auto for_each_letter = [&](auto visit) {
    // Rows of the letters that would reach below the ground are skipped. Drawing and checking both
    // go through here, and so visit the same pixels.
    for (int y = 0; y < words.height && kTop + y < kBottom; ++y) {
      for (int x = 0; x < words.width; ++x) {
        // The word ends at the right edge, with nothing but dots on the three quarters before it.
        // The ground must be carried on from there to the letters.
        if (words.Row(y)[x] == 255) visit(width - words.width + x, kTop + y);
      }
    }
  };
  for_each_letter([&](int x, int y) { pixSetPixel(page.get(), x, y, 0); });
  const PixPointer cleaned = WithoutDots(PixPointer(pixCopy(nullptr, page.get())));
  const auto is_dark = [&](int x, int y) {
    l_uint32 grey = 0;
    pixGetPixel(cleaned.get(), x, y, &grey);
    return grey <= kPale;
  };
  for_each_letter([&](int x, int y) {
    ++black;
    lost += !is_dark(x, y);
  });
  for (int y = kTop; y < kBottom; ++y) {
    for (int x = 0; x < width - words.width; ++x) dots += is_dark(x, y);
  }
  // Without letters the next check would hold as 0 <= 0.
  EXPECT_GT(black, 100);
  EXPECT_LE(3 * lost, black);
  EXPECT_EQ(dots, 0);
}

// Dots that fall between the pixels of a scan are paler than others.
TEST(DotScreen, CoarseDotsMayDiffer) {
  // The width has to stay above the 1600 pixels of kFewPixels in dot_screen.cpp. In smaller
  // pictures IsAmongStrokes() is true for every cell, and coarse dots would have to pass as fine
  // ones.
  constexpr int kWidth = 1700, kHeight = 300, kStep = 40, kStroke = 6;
  constexpr ShapeBox kWord = {400, 130, 400, 40};
  constexpr double kPitch = 9.4;
  const PixPointer page(pixCreate(kWidth, kHeight, 8));
  pixSetAll(page.get());
  const auto is_stroke = [&](int x, int y) {
    return x >= kWord.left && x < kWord.Right() && x % kStep < kStroke && y >= kWord.top &&
           y < kWord.Bottom();
  };
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // The sum runs from 0 to 4, which gives greys from 90 to 210. The dot at x = 20, y = 10 is
      // third across and second down: 2 + 1 makes it 180.
      const int paler = static_cast<int>(x / kPitch) % 5 % 3 + static_cast<int>(y / kPitch) % 7 % 3;
      const bool is_dot = std::fmod(x, kPitch) < 3 && std::fmod(y, kPitch) < 3;
      if (is_dot) pixSetPixel(page.get(), x, y, static_cast<l_uint32>(90 + 30 * paler));
      if (is_stroke(x, y)) pixSetPixel(page.get(), x, y, 0);
    }
  }
  const PixPointer cleaned = WithoutDots(PixPointer(pixCopy(nullptr, page.get())));
  int dots = 0, lost = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      l_uint32 grey = 0;
      pixGetPixel(cleaned.get(), x, y, &grey);
      // The whole word is left out with a rim of three pixels, so the ground between its strokes
      // isn't checked for dots.
      const bool is_apart = x < kWord.left - 3 || x > kWord.Right() + 3 || y < kWord.top - 3 ||
                            y > kWord.Bottom() + 3;
      dots += is_apart && grey <= kPale;
      lost += is_stroke(x, y) && grey > kPale;
    }
  }
  EXPECT_EQ(dots, 0);
  EXPECT_EQ(lost, 0);
}

TEST(DotScreen, SmallPrintOnPaperStaysAsItIs) {
  for (const int dpi : {75, 100, 200}) {
    SCOPED_TRACE(dpi);
    const PixPointer page = OnDots(Words(dpi), 0);
    l_int32 is_same = 0;
    pixEqual(page.get(), WithoutDots(PixPointer(pixCopy(nullptr, page.get()))).get(), &is_same);
    // is_same starts at 0, so a comparison that can't be made fails too.
    EXPECT_TRUE(is_same);
  }
}

// As cameras leave it in dim light.
TEST(DotScreen, StrongGrainStaysAsItIs) {
  constexpr int kPaper = 200;
  // The fixed seed repeats the same grain on each run with the same standard library.
  std::mt19937 random(1);
  // Among the 64 pixels of a cell this spread easily exceeds kBusy, so contrast alone can't tell
  // grain from dots.
  std::normal_distribution<> grain(0, 26);
  const PixPointer page(pixCreate(600, 400, 8));
  for (int y = 0; y < 400; ++y) {
    for (int x = 0; x < 600; ++x) {
      // Paper lies just 55 below white, about twice the spread, so many values would leave the 8
      // bits without the clamp.
      const int grey = std::clamp(kPaper + static_cast<int>(grain(random)), 0, 255);
      pixSetPixel(page.get(), x, y, static_cast<l_uint32>(grey));
    }
  }
  l_int32 is_same = 0;
  pixEqual(page.get(), WithoutDots(PixPointer(pixCopy(nullptr, page.get()))).get(), &is_same);
  EXPECT_TRUE(is_same);
}

TEST(DotScreen, TextRightBesideAPictureStaysAsItIs) {
  // The line is five cells high and the picture 25. Letters start right at its edge, without paper
  // between, so only the lack of dots above and below keeps the ground from running on into them.
  constexpr int kPicture = 200, kLineTop = 80, kLineBottom = 120, kStems = 9;
  constexpr double kStep = 5.3;
  constexpr int kEdge = 40;  // where dots may share their places with letters
  const PixPointer page(pixCreate(600, kPicture, 8));
  pixSetAll(page.get());
  for (int y = 0; y < kPicture; ++y) {
    for (int x = 0; x < 600; ++x) {
      const bool is_dot = x < kPicture && std::fmod(x, kStep) < 2 && std::fmod(y, kStep) < 2;
      const bool is_letter = x >= kPicture && x % kStems < 4 && y >= kLineTop && y < kLineBottom;
      if (is_dot || is_letter) pixSetPixel(page.get(), x, y, 0);
    }
  }
  const auto text = [](Pix* picture) {
    return Clipped(picture, kPicture + kEdge, 0, 600 - kPicture - kEdge, kPicture);
  };
  const PixPointer without = WithoutDots(Checked(pixCopy(nullptr, page.get())));
  l_int32 is_same = 0;
  pixEqual(without.get(), page.get(), &is_same);
  // Shows that the dots were found at all; otherwise the next comparison would hold for a page
  // left untouched.
  EXPECT_FALSE(is_same);
  pixEqual(text(without.get()).get(), text(page.get()).get(), &is_same);
  EXPECT_TRUE(is_same);
}

// Tables of contents have more dots than letters, and in small pictures their lines are close.
TEST(DotScreen, LeadersStayAsTheyAre) {
  // White gaps are 7 pixels across and 16 down. IsAmongLeaders() asks for more than twice the
  // narrower gap, so lines only 16 pixels apart, with gaps of 14, would no longer count as
  // leaders.
  constexpr int kSide = 400, kDot = 2, kStep = 9, kLine = 18;
  const PixPointer page(pixCreate(kSide, kSide, 8));
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < kSide; ++x) {
      const bool is_dot = x % kStep < kDot && y % kLine < kDot;
      pixSetPixel(page.get(), x, y, is_dot ? 0 : kWhite);
    }
  }
  l_int32 is_same = 0;
  pixEqual(page.get(), WithoutDots(PixPointer(pixCopy(nullptr, page.get()))).get(), &is_same);
  EXPECT_TRUE(is_same);
}

}  // namespace
}  // namespace dorvane
