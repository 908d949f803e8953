/*
 * Draws small letters as text and checks which upper part NnGlyphTopCrop cuts from them, with and
 * without a horn.
 */
#include "engine/classify/glyph_top.h"

#include <gtest/gtest.h>

#include "testkit/page_image.h"

namespace dorvane {
namespace {

using testkit::PageImage;

PageImage Top(const PageImage& letter, bool has_horn = false) {
  ByteMap glyph(letter.width, letter.height);
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) glyph.Row(y)[x] = letter.Get(x, y);
  }
  const ByteMap top = NnGlyphTopCrop(glyph, has_horn);
  PageImage image(top.width, top.height);
  for (int y = 0; y < top.height; ++y) {
    for (int x = 0; x < top.width; ++x) image.Set(x, y, top.Row(y)[x] != 0);
  }
  return image;
}

TEST(GlyphTop, IsWhatStandsAboveAGapOrANeck) {
  const PageImage accent = PageImage::FromText({".##", "##.", "#.."});
  // Of 10 rows, the search looks at 1 to 4. Row 3 is the first without ink, so rows 0 to 2 remain.
  EXPECT_EQ(Top(PageImage::FromText({"....##", "...##.", "...#..", "......", "......", ".####.",
                                     "##..##", "######", "##....", ".####."})),
            accent);
  const PageImage touching =
      PageImage::FromText({"...##.", "..##..", "..#...", "..#...", ".####.", "##..##", "######",
                           "##....", "##..##", ".####."});
  // The neck is row 3, the last narrow one. It stays with the accent, since the row above it is
  // solid too.
  EXPECT_EQ(Top(touching), PageImage::FromText({".##", "##.", "#..", "#.."}));
  const PageImage plain =
      PageImage::FromText({".####.", "##..##", "######", "##....", "##..##", ".####."});
  // Here the outline widens only after row 0, where the search begins, and that doesn't count as a
  // neck.
  EXPECT_EQ(Top(plain), PageImage());
}

TEST(GlyphTop, LeavesTheHornOut) {
  const PageImage letter = PageImage::FromText({
      "....##......",
      "...##.......",
      "..##......##",
      "..........##",
      ".########.#.",
      "##......##..",
      "##......##..",
      "##......##..",
      "##......##..",
      ".########...",
  });
  // Both calls cut at the neck in row 3. The horn reaches into row 2, where it's cleared from
  // column 10 on; otherwise the crop spans columns 2 to 11.
  EXPECT_EQ(Top(letter, true), PageImage::FromText({"..##", ".##.", "##.."}));
  EXPECT_EQ(Top(letter, false).width, 10);
}

}  // namespace
}  // namespace dorvane
