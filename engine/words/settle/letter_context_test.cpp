/*
 * Checks that look-alike letters, figures and brackets are read by what stands beside them. Most
 * tests list the guesses for each letter with their confidences, set the piece counts or lower
 * edges that the rules ask for, and run the pass on that one word. The last test draws text and
 * reads the whole page.
 */
#include "engine/words/settle/letter_context.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

class LetterContext : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  testkit::WordReader reader_;
};

// In "Linux" nothing closes the bracket, and L is only 16 behind it, within the 60 allowed. In
// "nobly" there is no other guess, so the small letters on both sides make it an l. A later ]
// keeps the bracket in the other two.
TEST_F(LetterContext, LookAlikesAreToldByTheirNeighbours) {
  const struct {
    std::vector<std::string> letters;
    const char* text;
  } kCases[] = {
      {{"[ 732 L 716", "i 900", "n 900", "u 900", "x 900"}, "Linux"},
      {{"[ 732 L 716", "i 900", "n 900", "] 900"}, "[in]"},
      {{"n 900", "o 900", "b 900", "[ 793", "y 900"}, "nobly"},
      {{"a 900", "[ 793", "i 900", "] 900"}, "a[i]"},
  };
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->piece_count = 1;
    }
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(LetterContext, AnAccentThatTouchesItsLetterIsPartOfADigit) {
  for (const int pieces : {1, 2}) {
    MadeWord word({"\xF3 800 6 700"});
    word.letter(0).piece_count = static_cast<uint16_t>(pieces);
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), pieces == 1 ? "6" : "\xF3");

    // Here the \xF3 has no 6 among its guesses. The two digits before it let the pass put one in,
    // but only if the accent touches.
    MadeWord number({"3 900", "1 900", "\xF3 800", "0 900"});
    number.letter(2).piece_count = static_cast<uint16_t>(pieces);
    SettleByNeighbours(*number);
    EXPECT_EQ(number.Text() == "3160", pieces == 1);
  }
}

// In small print it touches in words, too.
TEST_F(LetterContext, NoDigitStandsAmongLetters) {
  const std::pair<std::vector<std::string>, const char*> kCases[] = {
      {{"D 900", "\xF3 800 6 700", "n 900"}, "D\xF3n"},
      {{"J 900", "o 900", "s 900", "\xE9 680 6 600"}, "Jos\xE9"},
      {{"B 900", "\xF3 800 6 700"}, "B6"}};
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    // All are in one piece, so it's the small n and s that keep the accents. "B6" has no small
    // letter, and its 6 is 100 behind, within 250.
    for (int i = 0; i < static_cast<int>(letters.size()); ++i) word.letter(i).piece_count = 1;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(LetterContext, EmptyBracketsReachBelowTheLine) {
  for (const int below : {0, 4}) {
    MadeWord word({"f 900", "u 900", "n 900", "O 780", "; 900"});
    // Twelve times the depth below the baseline must come to the letter's height: 12 * 4 = 48 is
    // enough, 0 is not.
    word.letter(3).box.bottom += below;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), below == 0 ? "funO;" : "fun();");
  }
}

// "\\draw[very thick]"
TEST_F(LetterContext, AnOpenBracketReachesBelowTheLine) {
  for (const int below : {0, 4}) {
    MadeWord word({"w 900", "[ 900", "v 900"});
    // On the baseline the unclosed bracket between small letters becomes an l; four rows lower it
    // is left alone.
    word.letter(1).box.bottom += below;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), below == 0 ? "wlv" : "w[v");
  }
}

// Few words begin with l and a consonant or end with a 1, but their feet and flags tell more.
TEST_F(LetterContext, NamesAreReadAsTheirStrokesLook) {
  const std::pair<const char*, const char*> kCases[] = {
      {"Liberation Mono", "ls asn1_node.c test1 xyzl // done\n"},
      {"Liberation Serif", "Old Iulvett was lazy.\n"}};
  for (const auto& [family, text] : kCases) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
    EXPECT_EQ(reader_.ReadTrueLines(page), text);
  }
}

}  // namespace
}  // namespace dorvane
