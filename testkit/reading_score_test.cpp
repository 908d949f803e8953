/*
 * Checks the scores and the printed kinds of mistakes against short texts whose results can be
 * worked out by hand. The first test goes through ScoreReading and PrintScore, the other two
 * through ScoreInAnyOrder, which may put the text in order before it is scored.
 */
#include "testkit/reading_score.h"

#include <gtest/gtest.h>

#include <sstream>

namespace dorvane::testkit {
namespace {

TEST(ReadingScore, TellsEachMistakeAndTheFewestChanges) {
  const struct {
    const char* truth;
    const char* read;
    int wrong;
    const char* kinds;
  } cases[] = {
      {"same  text \n\nhere\n", "same text\nhere", 0, ""},
      {"modern corner", "modem corner", 2, "rn as m"},
      {"a word", "aword", 1, "␣ as nothing"},
      {"two\nlines", "two lines", 1, "\\n as ␣"},
      {"", "dirt", 4, "nothing as dirt"},
      {"lost", "", 4, "lost as nothing"},
  };
  for (const auto& c : cases) {
    const ReadingScore score = ScoreReading(c.truth, c.read);
    EXPECT_EQ(score.wrong, c.wrong) << c.truth;
    std::ostringstream out;
    PrintScore("page", score, out);
    // An empty `kinds` is found in any output, so for the case without mistakes only the checks
    // before and after this one tell something.
    EXPECT_EQ(out.str().find(c.kinds) != std::string::npos, true) << out.str();
    // The wrong characters of each case stand side by side and so make up one mistake.
    EXPECT_EQ(score.mistakes.size(), c.wrong == 0 ? 0u : 1u) << c.truth;
  }
}

TEST(ReadingScore, WordsMayBeDividedAndCapitalsMayStandForAll) {
  const struct {
    const char* truth;
    const char* read;
    int wrong, letters, letters_right, words, words_right;
  } cases[] = {
      {"as it continued, he", "as it con-\ntinued. he", 1, 16, 15, 4, 4},
      {"TOTAL 4.20", "Total 4.20", 0, 9, 9, 2, 2},
      {"Total 4.20", "TOTAL 4.20", 4, 9, 5, 2, 1},
  };
  for (const auto& c : cases) {
    const ReadingScore score = ScoreInAnyOrder(c.truth, c.read);
    EXPECT_EQ(score.wrong, c.wrong) << c.truth;
    EXPECT_EQ(score.letters, c.letters) << c.truth;
    // The hyphen that divides "continued" isn't counted as a letter read, so the first case has 16
    // on both sides.
    EXPECT_EQ(score.letters_read, c.letters) << c.truth;
    EXPECT_EQ(score.letters_right, c.letters_right) << c.truth;
    EXPECT_EQ(score.words, c.words) << c.truth;
    EXPECT_EQ(score.words_right, c.words_right) << c.truth;
  }
  EXPECT_EQ(ScoreInAnyOrder("1 2 3 4 5 6", "6 5 4 3 2 1").letters_right, 6);
}

TEST(ReadingScore, TextInAnotherOrderIsRightButForItsJumps) {
  const std::string first = "The first column tells how it began,",
                    second = "the second how it went.", last = "And this is the foot.";
  const std::string truth = first + '\n' + second + '\n' + last;
  const struct {
    std::string read;
    // Of the 17 words 7 stand in the first sentence and 5 in each of the others, so 5 are moved
    // when one of these changes its place. Leaving out the second costs its 23 characters and a
    // space, 24.
    int wrong, words_right, jumps, words_moved, words_added;
  } cases[] = {
      {first + ' ' + second + ' ' + last, 0, 17, 0, 0, 0},
      {second + '\n' + first + '\n' + last, 0, 17, 2, 5, 0},
      {last + "\nThe first co1umn tells how it began,\n" + second, 1, 16, 1, 5, 0},
      {first + '\n' + last, 24, 12, 0, 0, 0},
      {first + '\n' + second + "\nsmudge\n" + last, 7, 17, 0, 0, 1},
  };
  for (const auto& c : cases) {
    const ReadingScore score = ScoreInAnyOrder(truth, c.read);
    EXPECT_EQ(score.wrong, c.wrong) << c.read;
    EXPECT_EQ(score.words_right, c.words_right) << c.read;
    EXPECT_EQ(score.jumps, c.jumps) << c.read;
    EXPECT_EQ(score.words_moved, c.words_moved) << c.read;
    EXPECT_EQ(score.words_added, c.words_added) << c.read;
  }
}

}  // namespace
}  // namespace dorvane::testkit
