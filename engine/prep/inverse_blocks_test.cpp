/*
 * Draws black blocks of different contents on a page and checks, at five resolutions, which of
 * them FindLongStrokes puts into inverse_block_mask. A drawn image becomes the current page
 * through ZonedPage, PageLevelsBuild reduces it, and only then are the blocks looked for. The
 * second test does without levels: it hands InverseBlocksFillDots a block mask drawn by hand and
 * compares the page with one that never had dots.
 */
#include "engine/prep/inverse_blocks.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_strips.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

enum class Content { kWhiteText, kNothing, kWindow, kGrain };

struct Block {
  // Right and bottom belong to the box, so DrawBlocks scales right + 1 and takes 1 off again: at
  // 300 dpi, 599 becomes 600 * 3 - 1 = 1799, the last column of the page.
  Rect box;  // in hundredths of an inch
  Content content;
};

// In the middle of the page and at its corners. A window is white space within white text.
constexpr Block kBlocks[] = {
    {{200, 60, 560, 120}, Content::kWhiteText},  {{0, 0, 150, 40}, Content::kWhiteText},
    {{430, 760, 599, 799}, Content::kWhiteText}, {{200, 200, 560, 260}, Content::kNothing},
    {{200, 340, 560, 470}, Content::kWindow},    {{200, 540, 560, 700}, Content::kGrain}};

testkit::PageImage DrawBlocks(int dpi) {
  testkit::PageImage page(6 * dpi, 8 * dpi);
  const auto pixels = [dpi](int length) { return length * dpi / 100; };
  const testkit::TextPage letters = testkit::DrawText("White letters", {.points = 16}, dpi);
  Rect ink;
  for (const testkit::TrueChar& letter : letters.chars) BoxUnion(ink, letter.box);
  const auto write = [&](int left, int top) {
    for (int y = ink.top; y <= ink.bottom; ++y) {
      for (int x = ink.left; x <= ink.right; ++x) {
        if (!letters.image.Get(x, y)) continue;
        page.Set(pixels(left) + x - ink.left, pixels(top) + y - ink.top, false);
      }
    }
  };
  std::mt19937 random(1);
  for (const auto& [box, content] : kBlocks) {
    const Rect block = {pixels(box.left), pixels(box.top), pixels(box.right + 1) - 1,
                        pixels(box.bottom + 1) - 1};
    page.Fill(block);
    if (content == Content::kWhiteText) write(box.left + 10, box.top + 10);
    if (content == Content::kWindow) {
      write(box.left + 10, box.top + 10);
      // The window begins 50 below the block's top, under the letters: these start at 10, and 16
      // points are about 22 hundredths of an inch.
      for (int y = pixels(box.top + 50); y < pixels(box.bottom - 20); ++y) {
        for (int x = pixels(box.left + 50); x < pixels(box.right - 50); ++x) page.Set(x, y, false);
      }
    }
    if (content == Content::kGrain) {
      for (int y = block.top; y <= block.bottom; ++y) {
        for (int x = block.left; x <= block.right; ++x) {
          if (random() % 8 == 0) page.Set(x, y, false);
        }
      }
    }
  }
  return page;
}

TEST(InverseBlocks, AreDarkAndHoldWhiteLetters) {
  for (const int dpi : {100, 200, 300, 400, 600}) {
    const testkit::ZonedPage page(DrawBlocks(dpi), dpi);
    const PrepMaskParams params = PrepMaskParamsBuild(*WorkingResolutionOf(dpi, dpi), false);
    PrepBitmaps bitmaps(CurrentPage(), params.resolution);
    bitmaps.page_level1_strict = BitmapCloneBlank(bitmaps.page_level1);
    bitmaps.page_level2 = BitmapCloneBlank(bitmaps.solid_mask);
    PageLevelsBuild(CurrentPage(), params, bitmaps);
    ASSERT_TRUE(FindLongStrokes(PageRows(CurrentPage(), 0, 8 * dpi), params, nullptr, bitmaps));
    const int shift = params.resolution.shifts.x + 1;
    for (const auto& [box, content] : kBlocks) {
      const Rect reduced = {box.left * dpi / 100 >> shift, box.top * dpi / 100 >> shift,
                            box.right * dpi / 100 >> shift, box.bottom * dpi / 100 >> shift};
      // In whole percents, rounded down, so blocks of other content may have less than 1 percent.
      // A value such as 50 fails for each kind of block, in one check or the other.
      const int64_t covered =
          RectCountInk(reduced, bitmaps.inverse_block_mask) * 100 / RectArea(reduced);
      EXPECT_EQ(covered >= 90, content == Content::kWhiteText) << dpi << " " << box.top;
      EXPECT_EQ(covered > 0, content == Content::kWhiteText) << dpi << " " << box.top;
    }
  }
}

TEST(InverseBlocks, LoseTheDotsOfAScreenButNoLetters) {
  constexpr Rect kBlock = {160, 160, 639, 319}, kStroke = {300, 200, 303, 279};
  Bitmap clean(800, 800);
  RowsFillBox(clean, kBlock);
  RowsClearBox(clean, kStroke);
  Bitmap screened = BitmapClone(clean);
  for (int y = kBlock.top + 3; y < kBlock.bottom; y += 6) {
    for (int x = kBlock.left + 1; x < kBlock.right; x += 6) {
      // Dots keep clear of the stroke, the nearest beginning at 287 and 311, so none can widen it.
      if (x < 290 || x > 310) RowsClearBox(screened, {x, y, x + 1, y + 1});
    }
  }
  const testkit::ZonedPage page(std::move(screened));
  Bitmap blocks(100, 100), image = PageRows(CurrentPage(), 0, 800);
  // Cells 21 to 78 are pixels 168 to 631, while the ground goes from 160 to 639. The dots at 161
  // lie outside the mask and have to go as well, or the count below is too low.
  RowsFillBox(blocks, {21, 21, 78, 38});  // they end a little within the ground
  InverseBlocksFillDots(blocks, {3, 3}, image);
  EXPECT_EQ(BitmapCountPixels(image), BitmapCountPixels(clean));
}

}  // namespace
}  // namespace dorvane
