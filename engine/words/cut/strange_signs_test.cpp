/*
 * Checks on drawn shapes that form alone decides: each sign to be changed has a look-alike with
 * the same first guess that must keep its reading.
 */
#include "engine/words/cut/strange_signs.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(StrangeSigns, AreNoOthers) {
  const testkit::WordReader reader;
  const std::vector<std::string> o = {"..####..", "##....##", "##....##", "##....##",
                                      "##....##", "##....##", "##....##", "..####.."};
  // White reaches 7 of 8 rows up the middle, where two thirds are enough; the O has ink there in
  // its last row.
  const std::vector<std::string> omega = {"..####..", ".##..##.", "##....##", "##....##",
                                          "##....##", ".#....#.", ".#....#.", "###..###"};
  // Ink fills 8 of the 24 pixels around a wave, not over 6 in 10 as in a bar.
  const std::vector<std::string> waves = {".##....#", "#..#..#.", "....##..", "........",
                                          ".oo....o", "o..o..o.", "....oo.."};
  const std::vector<std::string> bars = {"########", "........", "........", "oooooooo"};
  const std::vector<std::string> wave = {".####....", "######..#", "#########", "#..######",
                                         "....####."};
  // Its column centres stray from a sloping line by a variance of about 0.06, those of the wave by
  // 0.28; the limit is 0.12.
  const std::vector<std::string> dash = {"....#####", "#########", "#########", "#########",
                                         "####....."};
  const struct {
    const std::vector<std::string>& art;
    const char *first, *second, *text;
  } kCases[] = {{o, "0", "O", "0"},    {omega, "0", "O", "\x02"}, {waves, "=", "-", "\x02"},
                {bars, "=", "-", "="}, {wave, "~", "-", "~"},     {dash, "~", "_", "-"}};
  for (const auto& [art, first, second, text] : kCases) {
    testkit::DrawnLetter letter(art);
    GuessInsert(letter.letter, first, nullptr, 591, kFromClassifier);
    // A sign left unread must lose this weaker guess too.
    GuessInsert(letter.letter, second, nullptr, 562, kFromClassifier);
    SettleStrangeSigns(letter.letter);
    EXPECT_EQ(letter.letter.Text(), text) << first;
  }
}

}  // namespace
}  // namespace dorvane
