#include "engine/words/settle/sentence_context.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

class SentenceContext : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }

  testkit::WordReader reader_{DORVANE_SOURCE_DIR "/data"};
};

TEST_F(SentenceContext, ARoundCapitalByItselfIsNoZero) {
  constexpr int kRound = MadeWord::kLetterHeight;
  const struct {
    int width, x_height;
    const char* text;
  } kCases[] = {{kRound, 20, "O."},
                {MadeWord::kLetterWidth, 20, "0."},
                {kRound, kRound, "0."}};  // figures as low as an o
  for (const auto& [width, x_height, text] : kCases) {
    MadeWord before = MadeWord::Of("is"), word({"O 916 0 912", ". 900"});
    word.line().references.x_height = x_height;
    word.letter(0).box.right = word.letter(0).box.left + width - 1;
    word->previous = before.get();
    SettleLoneZero(*word);
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(SentenceContext, WordsHaveNoCapitalWithinASentence) {
  const std::vector<std::string> lake = {"I 702 l 700", "a 900", "k 900", "e 900"};
  const struct {
    const char *first, *before;
    std::vector<std::string> letters;
    const char* text;
  } kCases[] = {
      {"at", "the", lake, "lake"},   {"end.", "The", lake, "lake"},
      {"at", "D0N)", lake, "lake"},  {"at", "Green", lake, "Iake"},  // may be a name, too
      {"the", "end.", lake, "Iake"}, {"were", "held", {"I 764 l 763 i 762", "n 900"}, "in"}};
  for (const auto& [text_first, text_before, letters, text] : kCases) {
    MadeWord first = MadeWord::Of(text_first), before = MadeWord::Of(text_before), word(letters);
    before->previous = first.get();
    word->previous = before.get();
    SettleFirstStroke(*word);
    word->previous = before->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(SentenceContext, NumbersOfSensesAndIssuesAreNoCapitals) {
  const std::vector<std::string> item = {"I 700 1 690", ". 700"};
  const std::vector<std::string> issue = {"( 700", "I 700 1 690", ") 700"};
  const struct {
    const char* before;
    const std::vector<std::string>& read;
    const char *behind, *text;
  } kCases[] = {{"n.", item, "a", "1."},
                {"34", issue, "17", "(1)"},
                {"end.", item, "Here", "I."},
                {"Henry", item, "was", "I."},
                {"Part", issue, "is", "(I)"}};
  for (const auto& [text_before, read, text_behind, text] : kCases) {
    MadeWord before = MadeWord::Of(text_before), word(read), behind = MadeWord::Of(text_behind);
    word->previous = before.get();
    word->next = behind.get();
    SettleLoneOne(*word);
    word->previous = word->next = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(SentenceContext, ACapitalWithItsSerifsIsNoNumber) {
  const std::string text = "It is in Chapter 3 (I) and there.\n";
  EXPECT_EQ(reader_.ReadTrueLines(testkit::DrawText(
                text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 11})),
            text);
}

TEST_F(SentenceContext, OnlyASentenceStartsWithIll) {
  for (const auto& [text_before, text] : {std::pair("Part", "III,"), std::pair("end.", "Ill,")}) {
    MadeWord before = MadeWord::Of(text_before), word = MadeWord::Of("Ill,");
    word->previous = before.get();
    SettleRomanThree(*word);
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(SentenceContext, TwoStrokesOfAThreeMayBeOneLetter) {
  MadeWord before = MadeWord::Of("Part"), word({"I 900", "ll 800"});
  word->previous = before.get();
  SettleRomanThree(*word);
  word->previous = nullptr;
  EXPECT_EQ(word.Text(), "III");
}

}  // namespace
}  // namespace dorvane
