/*
 * Checks that the same readings give different words in clear and in worn print. The table is
 * verified three times: with no words counted, after many that read well, and after a few that had
 * to be mended. The counts are shared by the whole process, so they are cleared before and after.
 */
#include "engine/words/verify/print_clarity.h"

#include <gtest/gtest.h>

#include "engine/runtime/reading_state.h"
#include "engine/words/verify/word_verification.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;
using Readings = std::vector<std::string>;

// Each string is one letter, with its readings and their confidences in turn.
std::string Verified(const Readings& letters, RunMode mode) {
  MadeWord word(letters);
  VerifyWord(word.get(), mode);
  return word.Text();
}

TEST(PrintClarity, ClearLettersOfNamesStand) {
  // The scores lie around the limits of IsClearlyOther. An m at 650 is above the 600 that clear
  // print asks for but below the 700 of worn print, so "Kem" stands only in the former; at 808 it
  // stands in both.
  const struct {
    Readings letters;
    const char *in_clear_print, *in_worn_print;
  } kCases[] = {
      {{"K 890", "e 707", "m 808 rn 658"}, "Kem", "Kem"},
      {{"K 890", "e 707", "m 650 rn 600"}, "Kem", "Kern"},
      {{"M 900", "i 900", "s 900", "l 900", "a 900", "v 670 y 603"}, "Mislav", "Mislay"},
      {{"J 726 l 640", "e 700", "s 900", "s 900", "e 900", "n 900"}, "Jessen", "lessen"},
      {{"C 878", "h 867", "r 843", "i 693", "s 901", "t 912", "a 978", "l 571 ! 18"},
       "Christal",
       "Christa!"},
      // What isn't clear, which stroke it is, and words in small letters are mended as ever.
      {{"E 900", "n 900", "g 900", "l 900", "i 900", "s 900", "b 475 h 371"}, "English", "English"},
      {{"A 900", "p 900", "r 900", "I 726 l 700 i 690", "l 900"}, "April", "April"},
      {{"b 900", "o 900", "m 840 rn 740"}, "born", "born"},
  };
  testkit::WordReader reader;
  reader.SelectEnglish();
  ReadingState::ForgetAll();
  const auto expect_all = [&](bool is_clear) {
    for (const auto& [letters, in_clear_print, in_worn_print] : kCases) {
      EXPECT_EQ(Verified(letters, kLaterRun), is_clear ? in_clear_print : in_worn_print);
    }
  };
  constexpr int kManyWords = 100;
  // Nothing is counted yet, and 0 + 50 is less than 100, so print doesn't pass as clear.
  expect_all(false);
  for (int i = 0; i < kManyWords; ++i) {
    Verified({"h 900", "o 800", "u 700", "s 700", "e 600"}, kFirstRun);
  }
  // Now 100 + 50 is at least 100 * (0 + 1).
  expect_all(true);
  // Five words in which a c has to become an e: 105 + 50 is far below 100 * (5 + 1), so the print
  // counts as worn again.
  for (int i = 0; i < kManyWords / 20; ++i) {
    Verified({"h 900", "o 800", "u 700", "s 700", "c 600 e 590"}, kFirstRun);
  }
  expect_all(false);
  ReadingState::ForgetAll();
}

}  // namespace
}  // namespace dorvane
