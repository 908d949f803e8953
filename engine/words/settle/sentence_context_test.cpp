/*
 * Settles a made word by the width of its box, then reads a drawn line through the whole reader.
 */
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
  // In English SettleLoneZero takes no lone O for a word, so the shape alone tells it from a zero.
  void SetUp() override { reader_.SelectEnglish(); }

  testkit::WordReader reader_;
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
    // A round one stays a capital only if 5 * height exceeds 6 * x_height, which fails in the last
    // case, where both are equal.
    word.line().references.x_height = x_height;
    word.letter(0).box.right = word.letter(0).box.left + width - 1;
    word->previous = before.get();
    SettleLoneZero(*word);
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(SentenceContext, ACapitalWithItsSerifsIsNoNumber) {
  const std::string text = "It is in Chapter 3 (I) and there.\n";
  EXPECT_EQ(reader_.ReadTrueLines(testkit::DrawText(
                text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 11})),
            text);
}

}  // namespace
}  // namespace dorvane
