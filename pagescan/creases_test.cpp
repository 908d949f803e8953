/*
 * Draws a page of text, lays sharp lines or soft shadows over it, and counts the pixels that
 * differ from the plain page afterwards. Lines go through the whole of MakePageScan(), while the
 * shadows of folds are given to LightenFolds() alone. A last test makes sure that short pale stems
 * near the edges of a small picture aren't taken for creases.
 */
#include "pagescan/creases.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <utility>

#include "pagescan/page_scan.h"
#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 1500, kHeight = 1500;

PixPointer Page() {
  std::string text = "\n";
  for (int line = 0; line < 16; ++line)
    text += "The letters of a line tell where the sheet was folded\n";
  const testkit::PageImage image = testkit::DrawText(text).image;
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(page.get(), 230);
  // The drawn text may be larger or smaller than the page, so only the part that both share is
  // copied.
  for (int32_t y = 0; y < std::min(image.height, kHeight); ++y) {
    for (int32_t x = 0; x < std::min(image.width, kWidth); ++x) {
      if (image.Get(x, y)) pixSetPixel(page.get(), x, y, 30);
    }
  }
  pixSetResolution(page.get(), 300, 300);
  return page;
}

void DrawLine(Pix* page, int32_t x, int32_t y, int32_t end_x, int32_t end_y, uint32_t grey) {
  constexpr int32_t kThickness = 4;
  const PixPointer line = Checked(pixCreate(kWidth, kHeight, 1));
  pixRenderLine(line.get(), x, y, end_x, end_y, kThickness, L_SET_PIXELS);
  // This mask holds what is darker than 128, which is the print. Taken from the line, it leaves
  // letters at 30 where the line crosses them, and only the paper between them turns grey.
  const PixPointer paper = Checked(pixThresholdToBinary(page, 128));
  pixSetMasked(page, Checked(pixSubtract(nullptr, line.get(), paper.get())).get(), grey);
}

TEST(Creases, AreNoInk) {
  constexpr uint32_t kShadow = 130, kInk = 30;
  // The printed line takes the same way as the first case and differs in its grey alone. The pale
  // rule has the grey of a crease but ends 100 pixels from either side. So each of them lacks one
  // mark of a crease.
  const struct {
    const char* name;
    int32_t x, y, end_x, end_y;
    uint32_t grey;
    bool is_crease;
  } kCases[] = {
      {"across", 0, 700, kWidth, 720, kShadow, true},
      {"down", 400, 0, 410, kHeight, kShadow, true},
      {"from a corner", 0, 0, kWidth, kHeight, kShadow, true},
      {"printed line", 0, 700, kWidth, 720, kInk, false},
      {"pale rule within the page", 100, 1400, 1400, 1420, kShadow, false},
  };
  const PageScan plain = MakePageScan(Page());
  for (const auto& [name, x, y, end_x, end_y, grey, is_crease] : kCases) {
    SCOPED_TRACE(name);
    PixPointer page = Page();
    DrawLine(page.get(), x, y, end_x, end_y, grey);
    const PageScan scan = MakePageScan(std::move(page));
    ASSERT_EQ(scan.bits.size(), plain.bits.size());
    int32_t added = 0, lost = 0;
    for (size_t i = 0; i < scan.bits.size(); ++i) {
      // Bytes widen to int before the bits are counted. If they are signed, 0x80 becomes
      // 0xFFFFFF80 and would count as 25 bits without the mask.
      added += __builtin_popcount(scan.bits[i] & ~plain.bits[i] & 0xFF);
      lost += __builtin_popcount(plain.bits[i] & ~scan.bits[i] & 0xFF);
    }
    // A line four pixels thick across the page covers about 6000, less the letters on it, so 1000
    // lies well between a line that went and one that stayed.
    EXPECT_EQ(added < 1000, is_crease) << added;
    EXPECT_LT(lost, 500);
  }
}

// Folded paper lies in a soft shadow there, in which letters are darker, too.
TEST(Creases, FoldsLeaveTheLettersThatTheyCross) {
  constexpr int32_t kSlope = 100;
  const struct {
    bool is_across;
    int32_t reach;
    double shadow;
  } kCases[] = {{true, 12, 0.35}, {false, 12, 0.35}, {true, 28, 0.65}, {false, 28, 0.65}};
  const PixPointer plain = Page();
  const int32_t ink = CountPixels(DarkerThan(plain.get(), 128).get());
  for (const auto& [is_across, reach, shadow] : kCases) {
    const PixPointer page = Page();
    for (int32_t at = 0; at < kWidth; ++at) {
      for (int32_t beside = -reach; beside <= reach; ++beside) {
        const int32_t way = 610 + at / kSlope + beside;
        // The shadow is deepest in the middle and fades to nothing at `reach`. With 0.65, paper of
        // 230 falls to 80 in the middle and letters of 30 fall to 10.
        const double light = 1 - shadow * (1 - 1.0 * std::abs(beside) / reach);
        l_uint32 grey = 0;
        // Swapping the coordinates lets one loop draw folds in both directions.
        pixGetPixel(page.get(), is_across ? at : way, is_across ? way : at, &grey);
        pixSetPixel(page.get(), is_across ? at : way, is_across ? way : at,
                    static_cast<l_uint32>(light * grey));
      }
    }
    LightenFolds(page.get());
    const PixPointer changes = Checked(pixAbsDifference(page.get(), plain.get()));
    const int32_t same = CountPixels(DarkerThan(changes.get(), 25).get());
    // Small changes of grey are let pass. The pixels with larger ones must stay below a hundredth
    // of the print's.
    EXPECT_LT(kWidth * kHeight - same, ink / 100) << is_across << " " << shadow;
  }
}

// In a picture of a few words all stems run from edge to edge, and thin ones are pale.
TEST(Creases, AreLongerThanLetters) {
  // Stems are 24 rows high and begin 3 from the edge. By the measures of LinesToEdges() that is
  // near enough and more than a fifth of the sheet, so only the length asked for, ten times the
  // usual height, keeps them from being lines.
  constexpr int32_t kLineHeight = 30, kEdge = 3, kStem = 3;
  const auto ink_of = [](uint32_t grey_of_thin) {
    PixPointer words = Checked(pixCreate(200, kLineHeight, 8));
    pixSetAllArbitrary(words.get(), 255);
    pixSetResolution(words.get(), 300, 300);
    for (int32_t x = 10; x < 190; x += 12) {
      for (int32_t pixel = 0; pixel < kStem * (kLineHeight - 2 * kEdge); ++pixel) {
        // Of the 15 stems, those at 10, 70 and 130 get the paler grey.
        pixSetPixel(words.get(), x + pixel % kStem, kEdge + pixel / kStem,
                    x % 5 == 0 ? grey_of_thin : 30);
      }
    }
    int32_t ink = 0;
    for (const auto byte : MakePageScan(std::move(words)).bits) {
      ink += __builtin_popcount(byte & 0xFF);
    }
    return ink;
  };
  // The pale stems are a fifth of the ink. Without them 80 percent would be left, and more than 90
  // are asked for.
  EXPECT_GT(10 * ink_of(90), 9 * ink_of(30));
}

}  // namespace
}  // namespace dorvane
