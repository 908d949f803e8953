/*
 * Draws letters as rows of dots and hashes and checks which reading comes first after TellMFromRn
 * or DropLettersOfOnes. Each case gives its letter two guesses, at 700 and 650, so that the first
 * one leads until the function under test changes that. The characters are loaded before the cases
 * and freed after them, and each letter frees its own contents at the end of its turn.
 */
#include "engine/classify/stems_of_m.h"

#include <gtest/gtest.h>

#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/glyph_image.h"
#include "testkit/page_image.h"

namespace dorvane {
namespace {

TEST(StemsOfM, AnRKeepsTheNFartherOff) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 'm', .char_class = kSmallLetter},
                                       {.code = 'n', .char_class = kSmallLetter},
                                       {.code = 'r', .char_class = kSmallLetter},
                                       {.code = 'w', .char_class = kSmallLetter}}));
  // The stems of the first case begin at columns 1, 6 and 11, 5 apart both times, and prove an m.
  // Those of the second begin at 1, 7 and 12, first 6 and then 5 apart, and prove rn. In the last
  // case they stand 5 apart again, so that spacing alone would say m.
  const struct {
    const char *top, *stems, *feet;
    const char *first, *second, *text;
  } kCases[] = {
      {"####.###..###..", ".##...##...##..", "####.####.####.", "rn", "m", "m"},
      {"####.####..###..", ".##....##...##..", "##########.####.", "m", "rn", "rn"},
      {"####.####..###..", ".##.........##..", "##########.####.", "m", "rn", "m"},  // worn
      {"####.####..###..", ".##....##...##..", "##########.####.", "w", "rn", "w"},
      {"###.##.###..###.", ".##...##...##...", "####.####.####..", "m", "rn", "rn"},  // its arm
  };
  for (const auto& [top, stems, feet, first, second, text] : kCases) {
    Letter letter;
    letter.glyph = testkit::GlyphFromImage(testkit::PageImage::FromText(
        {top, top, stems, stems, stems, stems, stems, stems, stems, feet}));
    GuessInsert(letter, first, nullptr, 700, kFromClassifier);
    GuessInsert(letter, second, nullptr, 650, kFromClassifier);
    TellMFromRn(letter);
    EXPECT_EQ(letter.Text(), text) << stems;
    LetterFreeContents(letter);
  }
  CharacterSetsFree();
}

TEST(StemsOfM, OnesOnJoinedFeetAreNoLetter) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = '1', .char_class = kDigit},
                                       {.code = 'U', .char_class = kCapital},
                                       {.code = 'l', .char_class = kSmallLetter},
                                       {.code = 'm', .char_class = kSmallLetter}}));
  constexpr int kXHeight = 9;
  const struct {
    const char *top, *stems, *feet;
    int x_height;
    const char *first, *second, *text;
  } kCases[] = {
      {".###...###.", "...#.....#.", "###########", kXHeight, "U", "ll", "ll"},
      {".###...###...###.", "...#.....#.....#.", "#################", kXHeight, "m", "m", "111"},
      {".###...###...###.", "...#.....#.....#.", "#################", 12, "m", "m", "m"},  // worn
      {"...#.....#.", "...#.....#.", "###########", kXHeight, "U", "ll", "U"},
      {".#########.", "...#.....#.", "###########", kXHeight, "U", "ll", "U"},
      {".###...###.", "...#.....#.", "..##.....##", kXHeight, "U", "ll", "U"},
  };
  for (const auto& [top, stems, feet, x_height, first, second, text] : kCases) {
    Letter letter;
    // Twelve rows in all: the letter is clearly higher than an x of 9, but no higher than one of
    // 12.
    letter.glyph = testkit::GlyphFromImage(testkit::PageImage::FromText(
        {top, top, top, stems, stems, stems, stems, stems, stems, stems, stems, feet}));
    letter.box = {0, 0, letter.glyph.width - 1, letter.glyph.height - 1};
    GuessInsert(letter, first, nullptr, 700, kFromClassifier);
    GuessInsert(letter, second, nullptr, 650, kFromClassifier);
    // No case inserts 111, so where m is the one reading, the function has to write a 1 for each
    // stem itself.
    DropLettersOfOnes(letter, x_height);
    EXPECT_EQ(letter.Text(), text) << top << ' ' << feet;
    LetterFreeContents(letter);
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
