/*
 * Puts a chosen first reading on a letter that was drawn as a certain character, runs a settler
 * and compares the text. Reading and shape can thus disagree, and where the neighbours fit, the
 * shape has to decide.
 */
#include "engine/words/settle/amount_signs.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/cut/word_recognition.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

class AmountSigns : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  testkit::WordReader reader_;
};

TEST_F(AmountSigns, AnAmountHasACurrency) {
  // The third has no cents and the fourth is drawn as a real E, so both stay as they were read.
  const struct {
    const char *before, *drawn, *read, *text;
  } kCases[] = {{"12,50", "€", "E", "\x80"},
                {"12,50", "€", "6", "\x80"},
                {"125", "€", "E", "E"},
                {"12,50", "E", "E", "E"}};
  for (const auto& [text_before, drawn, read, text] : kCases) {
    testkit::MadeWord before = testkit::MadeWord::Of(text_before);
    testkit::DrawnLine line(testkit::DrawText(drawn));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    // A single guess at 600 replaces the real ones, so the euro needs more than 180.
    LetterFreeGuesses(*word.letters);
    GuessInsert(*word.letters, read, nullptr, 600, kFromClassifier);
    word.previous = before.get();
    SettleEuroSigns(word);
    // The two words belong to different owners, so the link between them is cut before these go.
    word.previous = nullptr;
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), text);
  }
}

TEST_F(AmountSigns, APoundSignStandsBeforeItsAmount) {
  const struct {
    const char *drawn, *read, *text;  // the first letter, as it was read and as it comes out
  } kCases[] = {{"£25", "E", "\xA3"},
                {"£25", "t", "\xA3"},
                {"E25", "E", "E"},
                {"£s", "E", "E"},
                {"£25", "", ""}};
  for (const auto& [drawn, read, text] : kCases) {
    testkit::TextPage page = testkit::DrawText(drawn);
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    Letter& sign = *line.word(0)->letters;
    LetterFreeGuesses(sign);
    // The empty reading leaves the letter without guesses, and the settler must not touch it.
    if (*read != 0) GuessInsert(sign, read, nullptr, 600, kFromClassifier);
    SettlePoundSigns(*line.word(0));
    EXPECT_EQ(sign.Text(), text) << drawn << " as " << read;
  }
}

}  // namespace
}  // namespace dorvane
