/*
 * Checks the measures of a letter's ink on small drawn letters and on bare glyphs. A drawn letter
 * has blobs placed on the page, so its results are page columns; a letter without blobs is
 * measured through its glyph, offset by its box. The expected numbers can be counted off the art
 * by hand.
 */
#include "engine/classify/letter_shape.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;

// The art's corner lies at column 20, row 100, so the third row's ink at 0, 3 and 4 reaches from
// 20 to 24.
TEST(LetterShape, EachRowReachesFromItsFirstInkToItsLast) {
  DrawnLetter drawn({"..o..", ".....", "#..##", ".#..."}, 20, 100);
  const EngineVector<int32_t> left = {22, -1, 20, 21};
  const EngineVector<int32_t> right = {22, -1, 24, 21};
  EXPECT_EQ(LetterLeftProfile(drawn.letter), left);
  EXPECT_EQ(LetterRightProfile(drawn.letter), right);

  // The box keeps rows 101 and 102 and columns 21 to 23. Of the second row's ink at 20, 23 and 24
  // only 23 is left.
  drawn.letter.box = {21, 101, 23, 102};
  EXPECT_EQ(LetterRowExtents(drawn.letter), (EngineVector<InkExtent>{{}, {23, 23}}))
      << "only the ink inside the box counts";
  // A removed blob stays in the letter's list but gives no ink.
  drawn.blobs.front().flags |= kBlobRemoved;
  EXPECT_FALSE(LetterRowExtents(drawn.letter)[1].HasInk());
}

TEST(LetterShape, AGlyphServesWhereThereAreNoBlobs) {
  Letter letter;
  letter.box = {50, 10, 53, 11};
  letter.glyph.Reset(4, 2);
  // Glyph columns 1 and 3 become page columns 51 and 53. Their value 7 counts as one pixel each.
  letter.glyph.Row(1)[1] = letter.glyph.Row(1)[3] = 7;
  EXPECT_EQ(LetterRowExtents(letter), (EngineVector<InkExtent>{{}, {51, 53}}));
  EXPECT_EQ(LetterPixelCount(letter), 2);
}

// Four columns of pixels make three of cells, so each pixel has 3 x 2 parts.
TEST(LetterShape, InkIsPartedIntoCellsWithoutBeingDrawn) {
  DrawnLetter drawn({"oo.##", "....#", ".....", "##..."}, 20, 100);
  drawn.letter.box = {21, 100, 24, 103};  // only the ink inside the box counts
  const auto cells_of = [](const Letter& letter) {
    std::vector<uint32_t> cells;
    LetterInkGrid(letter, 3, 2).ForEachCell([&](uint32_t ink) { cells.push_back(ink); });
    return cells;
  };
  // A cell is 4 parts wide and 4 high. In the top row, pixel 2 covers parts 6 to 8: two fall to
  // the middle cell, 2 x 2 = 4, and one to the last, which gets (1 + 3) x 2 from that row and 6
  // from the next, 14 in all.
  EXPECT_EQ(cells_of(drawn.letter), (std::vector<uint32_t>{6, 4, 14, 6, 0, 0}));
  Letter letter;
  ByteMapFromRuns(drawn.letter, letter.glyph);
  EXPECT_EQ(cells_of(letter), cells_of(drawn.letter));
}

// Glyphs of headlines are wider than what is looked at in one go.
TEST(LetterShape, RunsOfWideGlyphsAreWhole) {
  constexpr int kSide = 150, kStroke = 40;
  // The strokes start at the left edge, at two places within and so that the last ends on the
  // final column, 149.
  for (const int first : {0, 30, 64, kSide - kStroke}) {
    Letter letter;
    letter.box = {0, 0, kSide - 1, kSide - 1};
    letter.glyph.Reset(kSide, kSide);
    for (int y = 0; y < kSide; ++y) std::fill_n(letter.glyph.Row(y) + first, kStroke, uint8_t{200});
    LetterStrokeWidth(letter);
    EXPECT_EQ(letter.stroke_width, kStroke) << first;
  }
}

TEST(LetterShape, StrokeWidthIsTheMedianOfTheShortRuns) {
  struct Case {
    const char* what;
    std::vector<std::string> art;
    int width;
  };
  const Case cases[] = {
      {"the crossbar doesn't count",
       {"##...##", "##...##", "##...##", "#######", "##...##", "##...##", "###..##"},
       2},
      {"a bar has long runs only", {"########", "########"}, 2},
      // 0 before, 3 of length 1, 5 of length 2: the middle is the first of the twos.
      {"right behind shorter runs", {"#.#.#...", "##.##.##", "##.##..."}, 1},
      {"nothing", {"..", ".."}, 0},
  };
  for (const Case& test : cases) {
    DrawnLetter drawn(test.art);
    LetterStrokeWidth(drawn.letter);
    EXPECT_EQ(drawn.letter.stroke_width, test.width) << test.what;
  }
}

}  // namespace
}  // namespace dorvane
