#include "engine/words/settle/amount_signs.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/records/word_runs.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

class AmountSigns : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  testkit::WordReader reader_{DORVANE_SOURCE_DIR "/data"};
};

TEST_F(AmountSigns, TheLowerMarkOfANumberIsItsComma) {
  const struct {
    const char* reading;
    int lower;  // the mark that reaches lower; -1: none
    const char* text;
  } kCases[] = {
      {"1.150.00", 1, "1,150.00"},  {"1,150,00", 1, "1,150.00"}, {"1.150.00", 5, "1.150,00"},
      {"1.150.00", -1, "1.150.00"}, {"12.150.7", 2, "12.150.7"}, {"12.11.20", 2, "12.11.20"},
      {"$276.000", -1, "$276,000"}, {"$12.375", -1, "$12.375"},  {"276.000", -1, "276.000"},
      {"$5.000", -1, "$5,000"},     {"$1.200", -1, "$1.200"},    {"$0.500", -1, "$0.500"},
      {"$200", -1, "$200"},
  };
  for (const auto& [reading, lower, text] : kCases) {
    MadeWord word = MadeWord::Of(reading);
    if (lower >= 0) ++word.letter(lower).box.bottom;
    SettleMarksOfNumbers(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(AmountSigns, AnAmountHasACurrency) {
  const struct {
    const char *before, *drawn, *read, *text;
  } kCases[] = {{"12,50", "€", "E", "\x80"},
                {"12,50", "€", "6", "\x80"},
                {"125", "€", "E", "E"},
                {"12,50", "E", "E", "E"}};
  for (const auto& [text_before, drawn, read, text] : kCases) {
    MadeWord before = MadeWord::Of(text_before);
    testkit::DrawnLine line(testkit::DrawText(drawn));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    LetterFreeGuesses(*word.letters);
    GuessInsert(*word.letters, read, nullptr, 600, kFromClassifier);
    word.previous = before.get();
    SettleEuroSigns(word);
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
    if (*read != 0) GuessInsert(sign, read, nullptr, 600, kFromClassifier);
    SettlePoundSigns(*line.word(0));
    EXPECT_EQ(sign.Text(), text) << drawn << " as " << read;
  }
}

TEST_F(AmountSigns, ABulletRightBeforeAFigureIsAMinus) {
  for (const auto& [width, text] : {std::pair(9, "-38"),
                                    {5,
                                     "\x95"
                                     "38"}}) {
    MadeWord word({"\x95 885 - 862", "3 900", "8 900"});
    word.letter(0).box = {0, 10, width - 1, 14};
    SettleMinus(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
