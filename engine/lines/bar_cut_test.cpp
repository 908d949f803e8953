/*
 * Draws ink as rows of characters, takes eight-connected fragments from it, cuts out runs long
 * enough to be a bar and compares the picture of what is left. The first test passes no knowledge
 * of letter feet, so the cut has only the fragment itself to go by. The second first builds lines
 * from all fragments, so that LetterFeet can tell from the neighbours how far down the covered
 * letters went.
 */
#include "engine/lines/bar_cut.h"

#include <gtest/gtest.h>

#include "engine/fragments/region_query.h"
#include "engine/lines/fragment_split.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;

// Only the first fragment is looked at, so the ink of a drawing has to hang together by sides or
// corners. A drawing without ink makes at(0) throw.
Art WithoutBars(const Art& art) {
  const Bitmap image = testkit::BitmapFromArt(art);
  const FragmentVector whole = BitmapExtractFragments(image, IpConnectivity::kEight);
  Fragment& fragment = *whole.at(0);
  // Three quarters of the fragment's width, so 15 columns of 20 and 30 of 40. In the case of a bar
  // made of strokes, the stroke of 20 columns is therefore no long run by itself, and still has to
  // go with the bar.
  const int32_t bar_width = fragment.box.Width() * 3 / 4;
  return testkit::BitmapArt(
      CutBarsOut(fragment, FragmentExtractLongRuns(fragment, {0, 99}, bar_width), {}));
}

// The result keeps the size of the fragment's box, so a bar that is gone leaves rows of dots and
// the expected drawings are as high as the originals. A stroke that goes on below the bar is kept
// through it, while under a foot that ends on the bar nothing is left.
TEST(BarCut, LeavesWholeLetters) {
  const struct {
    const char* what;
    Art art, expected;
  } cases[] = {
      {"thin feet on the bar",
       {"..##......####......", "..##.....##..##.....", "..######..####......",
        "####################"},
       {"..##......####......", "..##.....##..##.....", "..######..####......",
        "...................."}},
      {"feet that show below it",
       {"..####......##......", ".##..##.....##......", "####################",
        "..####.....####....."},
       {"..####......##......", ".##..##.....##......", "..####.....####.....",
        "..####.....####....."}},
      {"a tail through it",
       {"..####......##......", ".##..##.....##......", "####################",
        "............##......", "............##......", "...........##......."},
       {"..####......##......", ".##..##.....##......", "............##......",
        "............##......", "............##......", "...........##......."}},
      {"the broken edges of one that lay askew",
       {"..##......##........", "..##......##........", "#####.....#####.....",
        "####################", ".....#####.....#####"},
       {"..##......##........", "..##......##........", "....................",
        "....................", "...................."}},
      {"the fringe of a worn one",
       {"..##......##........", "..##......##........", "..##########.#......",
        "####################", "....#......##....#.."},
       {"..##......##........", "..##......##........", "..##......##........",
        "....................", "...................."}},
      {"one that was made of strokes, some a little higher",
       {"..##..........................####......", "..##..........................####......",
        "####################..........####......", "########################################",
        "########################################"},
       {"..##..........................####......", "..##..........................####......",
        "..............................####......", "........................................",
        "........................................"}},
      {"one that bulges where no letter stands close above it",
       {".............##.....", ".............##.....", "####..#####..##..###",
        "####################", "####################"},
       {".............##.....", ".............##.....", ".............##.....",
        "....................", "...................."}},
  };
  for (const auto& test : cases) EXPECT_EQ(WithoutBars(test.art), test.expected) << test.what;
}

// The bar covers the last two rows of an o and an n. How far they went is seen beside them.
TEST(BarCut, LetsCoveredLettersEndWhereOthersDo) {
  // Three posts at the left, 4 columns wide, end in row 7, counted from 0. The bar fills rows 6 to
  // 8 and joins the two letters into one fragment. The letters therefore get back rows 6 and 7,
  // and row 8 becomes empty.
  const Art art = {
      "####..####..####....####....######......", "####..####..####...##..##...##..##......",
      "####..####..####..##....##..##..##......", "####..####..####..##....##..##..##......",
      "####..####..####...##..##...##..##......", "####..####..####....#..#....##..##......",
      "####..####..####..######################", "####..####..####..######################",
      "..................######################",
  };
  const Art expected = {
      "..####....######......", ".##..##...##..##......", "##....##..##..##......",
      "##....##..##..##......", ".##..##...##..##......", "..#..#....##..##......",
      "..####....##..##......", "..####....##..##......", "......................",
  };
  const Bitmap image = testkit::BitmapFromArt(art);
  FragmentVector fragments = BitmapExtractFragments(image, IpConnectivity::kEight);
  const LineBuildParams params = {.x_resolution = 100, .y_resolution = 100, .min_text_height = 4};
  ZoneLineList lines;
  const LineBuilder builder(params, {}, 1, fragments, {}, lines);
  Fragment& word = *fragments.back();
  // The word spans columns 18 to 39 and a post only 4 columns, so this makes sure that the last
  // fragment is the word. Its width also has to exceed the 20 columns asked of a bar below.
  ASSERT_EQ(word.box.Width(), 22);
  const FragmentVector bars = FragmentExtractLongRuns(word, {0, 99}, 20);
  EXPECT_EQ(testkit::BitmapArt(CutBarsOut(word, bars, LetterFeet(builder, fragments))), expected);
}

}  // namespace
}  // namespace dorvane
