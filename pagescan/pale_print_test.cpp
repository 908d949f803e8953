/*
 * Paints drawn masks of text, grain and stains in chosen greys on a square page and passes it to
 * MakePageScan(), not to SettlePalePrint() alone. The mask of the page's own print is also the
 * expected answer, since ShownAndAdded() compares it with the scan pixel by pixel. Print that must
 * stay has to be shown to at least 0.9; where something else must vanish, what is added may be at
 * most 0.1 of that print.
 */
#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <string>
#include <utility>

#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// Five inches a side at the 300 pixels an inch that the tests set.
constexpr l_int32 kWidth = 1500, kHeight = 1500, kPaperGrey = 240;

// The ink of these lines, each of them repeated.
PixPointer Lines(const std::string& line, int count, double line_spacing = 1.2) {
  std::string text;
  // The line end comes on top of those in `line`, so a text that ends in one leaves a blank line
  // before its next copy.
  for (int i = 0; i < count; ++i) text += line + "\n";
  const testkit::PageImage image =
      testkit::DrawPage({}, {{.runs = {{text}}, .line_spacing = line_spacing}}).image;
  PixPointer ink = Checked(pixCreate(kWidth, kHeight, 1));
  // What is drawn beyond the canvas is cut off, and a smaller drawing leaves the rest blank, so
  // all masks have one size and can be laid over each other.
  for (int y = 0; y < std::min(image.height, kHeight); ++y) {
    for (int x = 0; x < std::min(image.width, kWidth); ++x) {
      pixSetPixel(ink.get(), x, y, image.Get(x, y));
    }
  }
  return ink;
}

// As close to each other across as down, such as grain that a shadow was lit up with.
PixPointer Stains() {
  // Neighbours in a row share head and foot, as letters do, but their widths differ by 3 or 6
  // pixels. Alignment calls only those alike that differ by 1 at most, so these can't be dismissed
  // as printed dots; that they are as close down as across has to tell.
  constexpr int kStep = 24, kCount = 10, kHigh = 12, kWide[] = {12, 15, 18};
  PixPointer ink = Checked(pixCreate(kWidth, kHeight, 1));
  for (int row = 0; row < kCount; ++row) {
    for (int column = 0; column < kCount; ++column) {
      pixRasterop(ink.get(), 500 + kStep * column, 500 + kStep * row, kWide[(row + column) % 3],
                  kHigh, PIX_SET, nullptr, 0, 0);
    }
  }
  return ink;
}

// Grain of paper, far more of it than there are letters.
PixPointer Grain() {
  // A stroke 4 pixels high and, one blank column away, a single pixel: two shapes at each place,
  // both lower than kLowest.
  constexpr int kStep = 32;
  PixPointer ink = Checked(pixCreate(kWidth, kHeight, 1));
  for (int y = 0; y < kHeight; y += kStep) {
    for (int x = 0; x < kWidth; x += kStep) {
      pixRasterop(ink.get(), x, y, 1, 4, PIX_SET, nullptr, 0, 0);
      pixSetPixel(ink.get(), x + 2, y, 1);
    }
  }
  return ink;
}

// Smaller than the letters that it touches.
PixPointer Blot(const PixPointer& text) {
  constexpr int kSide = 8;
  // The text must have some ink, as there is no first shape otherwise.
  const ShapeBox letter = ShapeBoxes(text.get()).front();
  PixPointer ink = Checked(pixCreate(kWidth, kHeight, 1));
  pixRasterop(ink.get(), letter.Right(), letter.Bottom() - kSide, kSide, kSide, PIX_SET, nullptr, 0,
              0);
  return ink;
}

// The whole canvas is flipped, so text from its left side ends up on the right.
PixPointer Mirrored(const PixPointer& ink) {
  return Checked(pixFlipLR(nullptr, ink.get()));
}

PixPointer Lowered(const PixPointer& ink, int rows) {
  return Checked(pixTranslate(nullptr, ink.get(), 0, rows, L_BRING_IN_WHITE));
}

// How much of `expected` a scan shows, and how much else beside it, both for one of its pixels.
std::pair<double, double> ShownAndAdded(const PageScan& scan, Pix* expected) {
  int64_t shown = 0, added = 0;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // Places are those of the picture, so the scan must have kept its size and position. For x =
      // 10 this is the second byte of the row, and the shift by 5 picks its bit 0x20.
      const size_t byte = static_cast<size_t>(y * scan.row_bytes + x / 8);
      if ((scan.bits[byte] >> (7 - x % 8) & 1) == 0) continue;
      l_uint32 is_expected = 0;
      pixGetPixel(expected, x, y, &is_expected);
      ++(is_expected ? shown : added);
    }
  }
  // With a blank `expected` this is 1, so `added` is a plain count and a single stray pixel
  // exceeds the limit of 0.1.
  const double all = static_cast<double>(std::max<int64_t>(CountPixels(expected), 1));
  return {static_cast<double>(shown) / all, static_cast<double>(added) / all};
}

TEST(PalePrint, IsReadUnlessItBelongsToTheBack) {
  const PixPointer none = Checked(pixCreate(kWidth, kHeight, 1));
  const PixPointer text = Lines("The letters of a line tell how it is to be read", 8);
  const PixPointer more = Lines("Another page has been printed behind them, and it shows", 16);
  // These stops have figures close on both sides, while HasMirroredStops() counts only marks with
  // a gap of half a letter's height on one side.
  const PixPointer figures = Lines("TOTAL 1,480.25 LESS 371.90 TAX 64.17", 12);
  // A mark close behind a letter at its head looks like a mirrored stop. If HasMirroredStops()
  // counted them on an upright page, 12 would be enough: 12 * 12 is more than 4 * 12.
  const PixPointer feet = Lines("LADDER 12'", 12, 1.5);
  // Capitals and figures nearly all share both head and foot, and there are no stops, so
  // AreMirrored() has nothing to go by and blur must tell.
  const PixPointer either_way = Lines("HOUSE MAXIMUM WITH 808", 8);
  const PixPointer full = Lines("The letters of a line tell how it is to be read", 16);
  // The scan is compared with this mask as it lies, so the page must not be turned upright.
  const PixPointer upside_down = Checked(pixRotate180(nullptr, text.get()));
  const PixPointer on_side = Checked(pixRotateOrth(figures.get(), 1));
  const struct {
    const char* name;
    const PixPointer& front;
    int front_grey;
    PixPointer back;
    int back_grey;
    int blur = 0;  // pixels to each side
    int back_blur = 0;
  } kCases[] = {
      {"faint page", text, 222, Mirrored(none), 0},
      {"faint figures", figures, 222, Mirrored(none), 0},
      {"faint figures out of focus", figures, 222, Mirrored(none), 0, 1},
      {"faint figures on their side", on_side, 222, Mirrored(none), 0},
      {"faint page upside down", upside_down, 222, Mirrored(none), 0},
      {"faint figures in grain", figures, 222, Grain(), 227},
      {"faint lines that end in a mark at the head", feet, 222, Mirrored(none), 0},
      {"faint page with a dark blot", text, 222, Blot(text), 20},
      {"stains", none, 0, Stains(), 215},
      {"back of an empty page", none, 0, Mirrored(more), 215},
      {"back of half a page", text, 30, Mirrored(more), 190},
      {"dark back of half a page", text, 30, Mirrored(more), 150},
      {"back between the lines of a page", full, 30, Lowered(Mirrored(more), 34), 208},
      {"blurred back that could be either way", text, 30, Lowered(either_way, 800), 150, 0, 3},
  };
  for (const auto& [name, front, front_grey, back, back_grey, blur, back_blur] : kCases) {
    SCOPED_TRACE(name);
    PixPointer picture = Checked(pixCreate(kWidth, kHeight, 8));
    pixSetAllArbitrary(picture.get(), kPaperGrey);
    pixSetMasked(picture.get(), back.get(), static_cast<l_uint32>(back_grey));
    // Only the back is on the picture yet, so this blur spares the front; the later one softens
    // both. A blur of 0 changes nothing.
    picture = Checked(pixBlockconvGray(picture.get(), nullptr, back_blur, back_blur));
    pixSetMasked(picture.get(), front.get(), static_cast<l_uint32>(front_grey));
    picture = Checked(pixBlockconvGray(picture.get(), nullptr, blur, blur));
    pixSetResolution(picture.get(), 300, 300);
    const auto [shown, added] = ShownAndAdded(MakePageScan(std::move(picture)), front.get());
    EXPECT_GE(shown, front.get() == none.get() ? 0 : 0.9);
    EXPECT_LE(added, 0.1);
  }
}

TEST(PalePrint, IsReadInAShadow) {
  const PixPointer text = Lines("The letters of a line tell how it is to be read", 16);
  PixPointer picture = Checked(pixCreate(kWidth, kHeight, 8));
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      l_uint32 is_ink = 0;
      pixGetPixel(text.get(), x, y, &is_ink);
      // Full light up to x = 309, then darker down to 40 percent from x = 900 on. There paper is
      // 96 and ink 86, both far darker than the ink of 216 in the light.
      const int32_t percent = std::clamp(130 - x / 10, 40, 100);
      pixSetPixel(picture.get(), x, y, static_cast<l_uint32>((is_ink ? 216 : 240) * percent / 100));
    }
  }
  pixSetResolution(picture.get(), 300, 300);
  EXPECT_GE(ShownAndAdded(MakePageScan(std::move(picture)), text.get()).first, 0.9);
}

TEST(PalePrint, GreyTextBelowBlackHeadingsIsRead) {
  const struct {
    const char* name;
    const char *headings, *text;  // each leaves blank lines for the other
    double line_spacing = 1.2;
  } kCases[] = {
      {"letters that hang below their line", "Паром\n\n\n",
       "\nВдруг струг. Кругом гул, суд, труд. Друг руку.\nГрусть руки друг. Круг рук, друг. Сук, "
       "груз."},
      {"a heading over each line", "The ferry on the river\n",
       "\nThe northern bank at seven, loaded with crates", 1.04},
  };
  for (const auto& [name, headings, text, line_spacing] : kCases) {
    SCOPED_TRACE(name);
    constexpr int kCount = 8;
    const PixPointer grey = Lines(text, kCount, line_spacing);
    PixPointer picture = Checked(pixCreate(kWidth, kHeight, 8));
    pixSetAllArbitrary(picture.get(), 255);
    pixSetMasked(picture.get(), Lines(headings, kCount, line_spacing).get(), 0);
    pixSetMasked(picture.get(), grey.get(), 178);
    pixSetResolution(picture.get(), 300, 300);
    // Only the share shown counts, as the black headings aren't in `grey` and would be taken for
    // added ink.
    EXPECT_GE(ShownAndAdded(MakePageScan(std::move(picture)), grey.get()).first, 0.9);
  }
}

// The heading of a table may have a ground that is hardly darker than the paper.
TEST(PalePrint, GrainOfPaleGroundsIsNone) {
  constexpr int kGrain = 4, kDarker = 16, kTop = 600, kHigh = 70;
  const PixPointer text = Lines("Part            Description           Each", 12, 2);
  PixPointer picture = Checked(pixCreate(kWidth, kHeight, 8));
  uint32_t random = 1;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      int grey = y >= kTop && y < kTop + kHigh ? kPaperGrey - kDarker : kPaperGrey;
      for (int i = 0; i < 4; ++i) {  // most are near the middle
        // Unsigned overflow wraps, so each run gets the same grain. Four steps of -2 to 1 make
        // paper 232 to 244 and the ground 216 to 228, which never overlap.
        random = random * 1'103'515'245 + 12'345;
        grey += static_cast<int>((random >> 16) % kGrain) - kGrain / 2;
      }
      pixSetPixel(picture.get(), x, y, static_cast<l_uint32>(grey));
    }
  }
  pixSetMasked(picture.get(), text.get(), 40);
  pixSetResolution(picture.get(), 300, 300);
  EXPECT_LE(ShownAndAdded(MakePageScan(std::move(picture)), text.get()).second, 0.1);
}

// As in small print on grey paper. The letters without a stem stand on none of the dark lines.
TEST(PalePrint, LettersWhoseStemsAloneAreDarkStay) {
  const PixPointer print = Lines("One hundred pounds hidden in the mill, vxwzvxz", 16);
  // Only strokes at least 2 pixels wide and 9 high survive, and they lose 8 rows, so their ends no
  // longer match those of the pale letters beside them.
  const PixPointer stems = Checked(pixErodeBrick(nullptr, print.get(), 2, 9));
  PixPointer picture = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(picture.get(), kPaperGrey);
  pixSetMasked(picture.get(), print.get(), 156);
  // Painted last, over the paler print: 90 is below kDark, while 156 is above kPale.
  pixSetMasked(picture.get(), stems.get(), 90);
  pixSetResolution(picture.get(), 300, 300);
  EXPECT_GE(ShownAndAdded(MakePageScan(std::move(picture)), print.get()).first, 0.9);
}

}  // namespace
}  // namespace dorvane
