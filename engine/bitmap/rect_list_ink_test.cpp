/*
 * Runs the merge on masks drawn as text and checks what it leaves in both the list and the mask.
 * The first test sends one row of three boxes through a table of masks and size limits; the second
 * tries a stack that is joined because it nearly fills its bounds, and a list with nothing to
 * join.
 */
#include "engine/bitmap/rect_list_ink.h"

#include <gtest/gtest.h>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;

// One pixel of the mask stands for 4 by 4 of the boxes.
TEST(RectListMergeBlankGaps, JoinsBoxesUpToTheNextInk) {
  // At a shift of 2 these lie over mask columns 0 to 1, 4 to 5 and 9 to 10, in rows 0 and 1. The
  // third mask row is below them, so ink there tests the margin of one pixel.
  const Rect a = {0, 0, 7, 7}, b = {16, 0, 23, 7}, c = {36, 0, 43, 7};
  const RectList all = {a, b, c};
  const struct {
    const char* name;
    Art mask;
    // The boxes are 8 by 8, so 7 and 7 are exceeded both ways, 7 and 8 in width alone.
    int32_t width, height;  // of boxes that stay apart
    RectList merged;
    Art left;
  } cases[] = {
      {"ink in the second gap",
       {"##..##..###.", "##..##...##.", "............"},
       100,
       100,
       {{0, 0, 23, 7}, c},
       {"######..###.", "######...##.", "............"}},
      {"ink beside the second gap",
       {"##..##...##.", "##..##...##.", ".......#...."},
       100,
       100,
       {{0, 0, 23, 7}, c},
       {"######...##.", "######...##.", ".......#...."}},
      {"blank",
       {"##..##...##.", "##..##...##.", "............"},
       100,
       100,
       {{0, 0, 43, 7}},
       {"###########.", "###########.", "............"}},
      {"large boxes",
       {"##..##...##.", "##..##...##.", "............"},
       7,
       7,
       all,
       {"##..##...##.", "##..##...##.", "............"}},
      {"large, but not high",
       {"##..##...##.", "##..##...##.", "............"},
       7,
       8,
       {{0, 0, 43, 7}},
       {"###########.", "###########.", "............"}},
  };
  for (const auto& [name, art, width, height, merged, left] : cases) {
    SCOPED_TRACE(name);
    Bitmap mask = testkit::BitmapFromArt(art);
    mask.TurnTo(PixelOrder::kLibrary);
    RectList list = all;
    RectListMergeBlankGaps(list, width, height, {mask, 2, 2});
    EXPECT_EQ(list, merged);
    EXPECT_EQ(testkit::BitmapArt(mask), left);
  }
}

TEST(RectListMergeBlankGaps, JoinsWhatNearlyFillsItsBounds) {
  Bitmap mask = testkit::BitmapFromArt({"####", "####", "####"});
  const ReducedMask reduced{mask, 3, 3};
  // They cover 32 * 11 + 32 * 12 = 736 of the 768 pixels in their bounds.
  RectList stack = {{0, 0, 31, 10}, {0, 12, 31, 23}};  // too large to be joined one by one
  RectListMergeBlankGaps(stack, 20, 8, reduced);
  EXPECT_EQ(stack, (RectList{{0, 0, 31, 23}}));

  Bitmap untouched = testkit::BitmapFromArt({"#.#"});
  RectList single = {{0, 0, 0, 0}};
  RectListMergeBlankGaps(single, 1, 1, {untouched});
  EXPECT_EQ(single.size(), 1u);
  EXPECT_EQ(testkit::BitmapArt(untouched), (Art{"#.#"}));
}

}  // namespace
}  // namespace dorvane
