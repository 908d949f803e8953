/*
 * Checks how the ink of a glyph that may hold several letters rules texts in or out. Each test
 * draws its glyphs as rows of characters, with # for ink. The first asks one TouchingTops, which
 * measures when it is built and then answers for each text. The others call LacksHook, LacksBar
 * and LacksDot, which are false whenever their letter stands at neither end of the text.
 */
#include "engine/classify/touching_tops.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"

namespace dorvane {
namespace {

TEST(TouchingTops, TextsRiseWhereTheInkDoes) {
  const struct {
    std::vector<std::string> ink;
    std::vector<const char*> texts, others;
  } kCases[] = {
      {{"#......#",  // hi
        "#.......", "#.......", "####...#", "#..#...#", "#..#...#", "#..#...#", "########"},
       {"hi", "ki", "ti"},
       {"in", "th", "lu", "ri"}},
      {{"..#.....",  // th
        "..#.....", "..#.....", "########", "#.#....#", "#.#....#", "#.#....#", "#######."},
       {"th", "tt", "di"},
       {"ld"}},
      {{"########",  // rr
        "#...#...", "#...#...", "########"},
       {"rr", "rn"},
       {"ri"}}};
  for (const auto& [ink, texts, others] : kCases) {
    const testkit::DrawnLetter drawn(ink, 20, 100);
    // A fifth of 8 or of 4 rows comes to one row at most, so the top row alone is measured. In the
    // second glyph its ink is in column 2 of 8, which makes 25 percent at the left and 62 at the
    // right: "ld" fails because a last d allows 33, and "di" passes because a first d needs only
    // 13.
    const TouchingTops tops(drawn.letter);
    for (const char* text : texts) EXPECT_TRUE(tops.MayBe(text)) << text;
    for (const char* text : others) EXPECT_FALSE(tops.MayBe(text)) << text;
  }
}

TEST(TouchingTops, AnFBendsOverAtItsTop) {
  const struct {
    std::vector<std::string> ink;
    // Here the others are the texts that are denied. In the last glyph the serif sticks out by one
    // column on both sides of the stem, and 1 - 1 leaves no hook for an f.
    std::vector<const char*> texts, others;
  } kCases[] = {
      {{"..#....#..", "..#....#..", "##########", "..#....#..", "..#....#..", "..#....#..",
        "..#....#..", "..###..###"},
       {"tt"},
       {"ft", "ff", "tf"}},
      {{"..###..#..", "..#....#..", "##########", "..#....#..", "..#....#..", "..#....#..",
        "..#....#..", "..#....###"},
       {"ft", "tt"},
       {"ff"}},
      {{"###.###", ".#...#.", ".#...#.", ".#...#.", ".#...#.", ".#...#.", ".#...#.", "###.###"},
       {"Il"},
       {"fi", "fl"}}};
  for (const auto& [ink, texts, others] : kCases) {
    const testkit::DrawnLetter drawn(ink, 20, 100);
    for (const char* text : texts) EXPECT_FALSE(LacksHook(drawn.letter, text)) << text;
    for (const char* text : others) EXPECT_TRUE(LacksHook(drawn.letter, text)) << text;
  }
}

TEST(TouchingTops, ATHasABar) {
  const std::vector<std::string> kStems = {"##..##", ".#...#", ".#...#", ".#...#",
                                           ".#...#", ".#...#", ".#...#", ".#...#",
                                           ".#...#", ".#...#", ".#...#", ".#...#"};
  std::vector<std::string> with_bar = kStems;
  // Of 12 rows, 2 to 5 are searched for a bar and 6 to 9 give the stem's width, so this row counts
  // and the serifs in row 0 don't. At the left 3 * 3 >= 4 * 1 holds, at the right 3 * 1 doesn't.
  with_bar[3] = "###..#";
  const testkit::DrawnLetter stems(kStems, 20, 100), barred(with_bar, 20, 100);
  for (const char* text : {"tl", "lt", "tt"}) EXPECT_TRUE(LacksBar(stems.letter, text)) << text;
  EXPECT_FALSE(LacksBar(stems.letter, "ll"));
  EXPECT_FALSE(LacksBar(barred.letter, "tl"));
  EXPECT_TRUE(LacksBar(barred.letter, "lt"));
}

TEST(TouchingTops, AnIHasADot) {
  constexpr int kXHeight = 6;
  const std::vector<std::string> kStems = {"#..#", "#..#", "#..#", "#..#", "#..#",
                                           "#..#", "#..#", "#..#", "#..#", "####"};
  std::vector<std::string> with_dot = kStems;
  // Only the right stem is broken, so the i is denied in "il" but not in "li".
  with_dot[2] = with_dot[3] = "#...";
  const testkit::DrawnLetter stems(kStems, 20, 100), dotted(with_dot, 20, 100);
  EXPECT_TRUE(LacksDot(stems.letter, "li", kXHeight));
  EXPECT_FALSE(LacksDot(stems.letter, "ll", kXHeight));
  EXPECT_FALSE(LacksDot(stems.letter, "li", 0));
  EXPECT_FALSE(LacksDot(dotted.letter, "li", kXHeight));
  EXPECT_TRUE(LacksDot(dotted.letter, "il", kXHeight));
}

}  // namespace
}  // namespace dorvane
