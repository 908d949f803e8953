/*
 * Checks that TellBowlFromArch decides between h and b by the drawing and not by the order of the
 * guesses.
 */
#include "engine/words/broken_letters.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(BrokenLetters, TheLegOfAnHGoesStraightDown) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::vector<std::string> h = {"##......", "##......", "##......", "##......",
                                      "##.####.", "###...##", "##....##", "##....##",
                                      "##....##", "##....##", "##....##", "##....##"};
  std::vector<std::string> b = h;  // without its foot
  // Only the last two rows differ: the right leg turns in towards the stem and closes the bowl.
  b[10] = "##..##..";
  b[11] = "##.##...";
  for (const auto& [art, text] : {std::pair(h, "h"), std::pair(b, "b")}) {
    // Each drawing is tried with either letter in front, at 661 against 562, so in two of the four
    // cases the readings have to change places.
    for (const char* first : {"h", "b"}) {
      testkit::DrawnLetter letter(art);
      GuessInsert(letter.letter, "h", nullptr, *first == 'h' ? 661 : 562, kFromClassifier);
      GuessInsert(letter.letter, "b", nullptr, *first == 'b' ? 661 : 562, kFromClassifier);
      TellBowlFromArch(letter.letter);
      EXPECT_EQ(letter.letter.Text(), text) << first;
    }
  }
}

}  // namespace
}  // namespace dorvane
