#include "engine/words/page/page_letters.h"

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

class PageLettersOf : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }
  void TearDown() override { ReadingState::ForgetAll(); }

  // Each letter may read as the other one, too.
  void Read(std::string_view printed, std::string_view readings, int other = 0) {
    testkit::Font font(
        {.font = testkit::InstalledFont("Liberation Serif", "Italic"), .points = points_}, 300);
    testkit::MadeWord word = testkit::MadeWord::Of(readings);
    word.line().references.is_known = true;
    word.line().references.x_height = static_cast<int>(1.9 * points_);
    testkit::PrintLetters(word, printed, font, seed_);
    for (Letter* letter = word->letters; other != 0 && letter != nullptr; letter = letter->next) {
      GuessInsertCode(*letter, other, 300, kFromClassifier);
    }
    NotePageWord(*word);
  }

  static std::string Settled() {
    PageAlphabet alphabet(NotedWords());
    SettlePageLetters(NotedWords(), alphabet);
    return testkit::SettledText(NotedWords().settled);
  }

  testkit::WordReader reader_;
  double points_ = 9;
  int seed_ = 0;
};

TEST_F(PageLettersOf, UnknownWordsLookLikeThoseOfKnownOnes) {
  for (int i = 0; i < 4; ++i) {
    for (const char* word : {"nature", "across", "ocean"}) Read(word, word);
  }
  Read("nature", "noture");
  Read("Tarsus", "Torsus");
  Read("an", "on");
  Read("zeta", "zeta");
  EXPECT_EQ(Settled(), "o is a\no is a\no is a\n");
}

// An l looks most like an i where the page has no other l.
TEST_F(PageLettersOf, LettersWithoutOthersOfTheirKindStay) {
  for (int i = 0; i < 4; ++i) {
    for (const char* word : {"civic", "minimum"}) Read(word, word);
  }
  Read("cillum", "cillum");
  EXPECT_EQ(Settled(), "");
}

// However many letters small print before them shows.
TEST_F(PageLettersOf, TypeOfEachSizeShowsItsLetters) {
  for (int i = 0; i < 25; ++i) {
    for (const char* word : {"where", "thing"}) Read(word, word);
  }
  points_ = 14;
  for (const char* word :
       {"where", "thing", "been", "table", "bread", "book", "able", "back", "he"}) {
    Read(word, word);
  }
  EXPECT_EQ(Settled(), "");
}

// As no o was read as one, none shows how the page prints it.
TEST_F(PageLettersOf, SeveralWordsProveALetterThatIsAlwaysMisread) {
  for (const char* word : {"table", "market", "nature", "Carat"}) Read(word, word);
  const struct {
    const char *printed, *read;
  } kMisread[] = {{"horse", "harse"},
                  {"other", "ather"},
                  {"into", "inta"},
                  {"round", "raund"},
                  {"story", "stary"}};
  for (const auto& [printed, read] : kMisread) Read(printed, read, 'o');
  EXPECT_EQ(Settled(), "a is o\na is o\na is o\na is o\na is o\n");
}

// On a list of them, some are words as soon as another letter is meant.
TEST_F(PageLettersOf, NamesProveNoLetter) {
  for (const char* word : {"table", "market", "those"}) Read(word, word);
  for (const char* name : {"Timo", "Brio", "Kato", "Lano", "Arlo", "Ivo"}) Read(name, name, 'e');
  EXPECT_EQ(Settled(), "");
}

// With a dot that touches it, an i looks like a capital.
TEST_F(PageLettersOf, LoneLettersKeepTheirCase) {
  for (int i = 0; i < 4; ++i) {
    for (const char* word : {"civic", "minimum", "India"}) Read(word, word);
  }
  Read("i", "I");
  EXPECT_EQ(Settled(), "");
}

TEST_F(PageLettersOf, MarksPartWords) {
  for (const char* word : {"nature", "across", "ocean"}) Read(word, word);
  Read("--no-nature", "--no-noture");
  EXPECT_EQ(Settled(), "o is a\n");
}

}  // namespace
}  // namespace dorvane
