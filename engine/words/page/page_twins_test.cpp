/*
 * Prints words in an installed font, notes them under chosen readings that may be wrong, and
 * checks which corrections follow from the page's own B, 8, S and 5. Noted words gather in shared
 * state, so a test reads all words of its page before it asks for Settled.
 */
#include "engine/words/page/page_twins.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "engine/runtime/reading_state.h"
#include "testkit/font.h"
#include "testkit/made_word.h"
#include "testkit/printed_letters.h"
#include "testkit/settled_text.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

class PageTwinsOf : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }
  void TearDown() override { ReadingState::ForgetAll(); }

  void Read(std::string_view printed, std::string_view readings) {
    testkit::Font font({.font = testkit::InstalledFont("Liberation Serif"), .points = 10}, 300);
    testkit::MadeWord word = testkit::MadeWord::Of(readings);
    testkit::PrintLetters(word, printed, font, seed_);
    NotePageTwins(*word);
  }

  static std::string Settled() { return testkit::SettledText(SettlePageTwins()); }

  testkit::WordReader reader_;
  int seed_ = 0;
};

TEST_F(PageTwinsOf, CodesLookLikeCapitalsOfWordsAndFiguresOfNumbers) {
  const struct {
    const char *printed, *read, *settled;
  } kCases[] = {
      {"B12.", "812.", "8 is B\n"}, {"812.", "B12.", "B is 8\n"}, {"812.", "812.", ""},
      {"B", "8", "8 is B\n"},       {"S,", "8,", "8 is S\n"},     {"5S", "SS", "S is 5\n"},
      {"805th", "805th", ""},
  };
  for (const auto& [printed, read, settled] : kCases) {
    // The B of Bolts and the S of Street stand before small letters, and the six figures of
    // 580,850 are enough to prove each 5 and 8.
    for (const char* word : {"Bolts", "Oslo", "Street", "580,850"}) Read(word, word);
    Read(printed, read);
    EXPECT_EQ(Settled(), settled) << printed;
    // TearDown runs only after the whole table, so without this the next row would still have
    // these words.
    ReadingState::ForgetAll();
  }
}

// "MS" may be "M5" itself.
TEST_F(PageTwinsOf, ShortWordsProveNothing) {
  Read("M5", "MS");
  Read("5", "5");
  EXPECT_EQ(Settled(), "");
}

}  // namespace
}  // namespace dorvane
