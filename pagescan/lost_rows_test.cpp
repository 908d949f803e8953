/*
 * Draws pages of five rows with a white one in the middle, and checks what FillLostRows makes of
 * it. As it needs two rows on each side, the middle one is the only row it can fill here.
 */
#include "pagescan/lost_rows.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include "testkit/pix.h"

namespace dorvane {
namespace {

using testkit::PageImage;

TEST(LostRows, OnlyCutLettersAreFilled) {
  // A stroke counts where all four rows around the white one are black, and four strokes are
  // needed. The letters share six, which begin at columns 0, 6, 11, 17, 26 and 31; the feet and
  // heads share two, at 10 and 31; the rule and the dots share none, as their outer rows are
  // white.
  const struct {
    const char* what;
    PageImage page;
    const char* row;  // what the white one in the middle becomes
  } cases[] = {
      {"letters",
       PageImage::FromText({
           "##....##..##.....##.......######..",
           "##....##..##.....##......##....##.",
           "..................................",
           "##....##..##.....##......##....##.",
           "##....##...##...##.......##....##.",
       }),
       "##....##..##.....##......##....##."},
      {"the feet of a line, and the heads of another",
       PageImage::FromText({
           "##....##..##.....##......##....##.",
           "##....##..##.....##......##....##.",
           "..................................",
           "...##.....##..##....##.........##.",
           "...##.....##..##....##.........##.",
       }),
       ".................................."},
      {"a double rule",
       PageImage::FromText({
           "..................................",
           "##################################",
           "..................................",
           "##################################",
           "..................................",
       }),
       ".................................."},
      {"a screen of dots",
       PageImage::FromText({
           "..................................",
           "#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.",
           "..................................",
           "#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.",
           "..................................",
       }),
       ".................................."},
  };
  for (const auto& [what, page, row] : cases) {
    PageImage filled = page;
    // The other rows stay as drawn, so a change to one of them fails as well. `row` must have as
    // many characters as the page is wide.
    for (int x = 0; x < page.width; ++x) filled.Set(x, 2, row[x] == '#');
    const PixPointer ink = testkit::ToPix(page);
    FillLostRows(ink.get());
    l_int32 is_same = 0;
    pixEqual(ink.get(), testkit::ToPix(filled).get(), &is_same);
    EXPECT_TRUE(is_same) << what;
  }
}

}  // namespace
}  // namespace dorvane
