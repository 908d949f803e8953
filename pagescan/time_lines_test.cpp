/*
 * Draws five entries as rows of blocks and checks what RemoveTimeLines takes from the space at
 * their left. Each case marks a fresh Page through Fill and Dots, and takes the shapes right
 * before the call, so that they match the ink. The first test compares pixel counts, the second
 * looks at the answer alone.
 */
#include "pagescan/time_lines.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kStep = 80, kEntries = 5, kLine = 200;  // pixels

struct Page {
  Page() : ink(Checked(pixCreate(600, 500, 1))) {
    for (int32_t entry = 0; entry < kEntries; ++entry) {
      for (int32_t left = 300; left < 500; left += 20) Fill(left, Row(entry) - 7, 10, 14);
    }
  }
  static int32_t Row(int32_t entry) { return 50 + kStep * entry; }
  void Fill(int32_t left, int32_t top, int32_t width, int32_t height,
            int operation = PIX_SET) const {
    pixRasterop(ink.get(), left, top, width, height, operation, nullptr, 0, 0);
  }
  void Dots(int32_t radius, int operation = PIX_SET) const {
    for (int32_t entry = 0; entry < kEntries; ++entry) {
      for (int32_t y = -radius; y <= radius; ++y) {
        // Ends one past the half width of this row: for radius 12 and y = 0 at 13, which gives 25
        // pixels from 188.
        int32_t x = 0;
        while (x * x + y * y <= radius * radius) ++x;
        Fill(kLine - x + 1, Row(entry) + y, 2 * x - 1, 1, operation);
      }
    }
  }

  PixPointer ink;
};

TEST(TimeLines, GoWithTheirDots) {
  constexpr int64_t kText = kEntries * 10 * 10 * 14;
  const auto left_of = [](const Page& page) {
    RemoveTimeLines(ShapeBoxes(page.ink.get()), page.ink.get(), page.ink.get());
    return CountPixels(page.ink.get());
  };
  const auto draw_line = [](const Page& page, int operation = PIX_SET) {
    page.Fill(kLine - 2, 30, 5, kStep * kEntries, operation);
  };
  const Page through, rings, interrupted, cut, bullets;
  draw_line(through);
  through.Dots(12);
  EXPECT_EQ(left_of(through), kText);

  draw_line(rings);
  rings.Dots(12);
  rings.Dots(8, PIX_CLR);
  EXPECT_EQ(left_of(rings), kText);

  draw_line(interrupted);
  // Cleared before the dots are drawn, or they would go too. About 3 pixels of paper part each
  // from the line.
  interrupted.Dots(15, PIX_CLR);
  interrupted.Dots(12);
  EXPECT_EQ(left_of(interrupted), kText);

  cut.Dots(12);
  // Takes 5 columns out of each dot, which leaves two pieces.
  draw_line(cut, PIX_CLR);
  EXPECT_EQ(left_of(cut), kText);

  bullets.Dots(8);
  // Counted first, since the call changes the image even of a const Page.
  const int64_t with_bullets = CountPixels(bullets.ink.get());
  EXPECT_EQ(left_of(bullets), with_bullets);
}

// Strokes of letters side by side, in a column of short words.
TEST(TimeLines, LettersStay) {
  const Page page;
  for (int32_t entry = 0; entry < kEntries; ++entry) {
    // Ends at Row + 7, level with the blocks.
    page.Fill(kLine, Page::Row(entry) - 13, 4, 20);
    page.Fill(kLine + 12, Page::Row(entry) - 13, 4, 20);
  }
  EXPECT_FALSE(RemoveTimeLines(ShapeBoxes(page.ink.get()), page.ink.get(), page.ink.get()));
}

}  // namespace
}  // namespace dorvane
