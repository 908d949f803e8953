#include "engine/words/settle/letter_context.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/letter_choice.h"
#include "testkit/drawn_line.h"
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

TEST_F(LetterContext, LookAlikesAreToldByTheirNeighbours) {
  const struct {
    std::vector<std::string> letters;
    const char* text;
  } kCases[] = {
      {{"[ 732 L 716", "i 900", "n 900", "u 900", "x 900"}, "Linux"},
      {{"[ 732 L 716", "i 900", "n 900", "] 900"}, "[in]"},
      {{"n 900", "o 900", "b 900", "[ 793", "y 900"}, "nobly"},
      {{"a 900", "[ 793", "i 900", "] 900"}, "a[i]"},
      {{"e 900", "] 800", "] 800", "e 900", "r 900"}, "eller"},
      {{"f 900", "e 900", "e 900", "] 800", ". 900"}, "feel."},
      {{"f 900", "e 900", "e 900", "t 900", "] 800"}, "feet]"},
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
    for (int i = 0; i < static_cast<int>(letters.size()); ++i) word.letter(i).piece_count = 1;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(LetterContext, BarsReachBelowTheLine) {
  const struct {
    std::vector<std::string> letters;
    int bar, below;
    const char* text;
  } kCases[] = {{{"a 900", "| 706", "b 900"}, 1, 8, "a|b"},
                {{"k 900", "a 900", "| 706", "e 900"}, 2, 0, "kale"},
                {{"| 706", ". 900"}, 0, 0, "l."},  // before "THE"
                {{"| 706", ". 900"}, 0, 8, "|."},
                {{"| 706"}, 0, 0, "|"}};
  for (const auto& [letters, bar, below, text] : kCases) {
    MadeWord word(letters);
    MadeWord next = MadeWord::Of("THE");
    word->next = next.get();
    word.letter(bar).box.bottom += below;
    SettleBars(*word);
    word->next = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

// Those of some types are hardly taller than capitals.
TEST_F(LetterContext, BarsBetweenWordsHangBelowTheLine) {
  for (const std::string mark : {"|", "l", "I"}) {
    const testkit::TextPage page = testkit::DrawText(
        "Home " + mark + " News", {.font = testkit::InstalledFont("Liberation Sans")});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    TextLineRec& record = line.record();
    record.estimate = EstimateCreate();
    for (WordChunk* word = record.first_word; word != nullptr; word = word->next) {
      for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        if (word != line.word(1)) EstimateAddLetter(*word, *letter, *record.estimate);
      }
    }
    Letter& letter = *line.word(1)->letters;
    if (mark == "|") ReadAs(letter, 'l');
    SettleBars(*line.word(1));
    EXPECT_EQ(letter.Text(), mark);
  }
}

// The figure of a cell may stand lower than the text beside it, where bars do.
TEST_F(LetterContext, StrokesWithAFootAreNoBars) {
  const testkit::TextPage page =
      testkit::DrawText("Tyre 1", {.font = testkit::InstalledFont("DejaVu Sans")});
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  Letter& letter = *line.word(1)->letters;
  LetterFreeGuesses(letter);
  GuessInsert(letter, "|", nullptr, 928, kFromClassifier);
  GuessInsert(letter, "1", nullptr, 789, kFromClassifier);
  SettleBars(*line.word(1));
  EXPECT_EQ(letter.Text(), "1");
}

TEST_F(LetterContext, SlashesOfPathsReachBelowTheLineToo) {
  testkit::DrawnLine line(
      testkit::DrawText("/data/tar", {.font = testkit::InstalledFont("Caladea")}));
  WordChunk& word = *line.word(0);
  SegmentWord(word, kFirstRun);
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->Text() == "/") {
      LetterFreeGuesses(*letter);
      GuessInsert(*letter, "|", nullptr, 850, kFromClassifier);
    }
    letter->guesses->style.italic = kMarkNo;
  }
  SettleByNeighbours(word);
  EXPECT_EQ(testkit::DrawnLine::TextOf(word), "/data/tar");
}

TEST_F(LetterContext, EmptyBracketsReachBelowTheLine) {
  for (const int below : {0, 4}) {
    MadeWord word({"f 900", "u 900", "n 900", "O 780", "; 900"});
    word.letter(3).box.bottom += below;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), below == 0 ? "funO;" : "fun();");
  }
}

// "\\draw[very thick]"
TEST_F(LetterContext, AnOpenBracketReachesBelowTheLine) {
  for (const int below : {0, 4}) {
    MadeWord word({"w 900", "[ 900", "v 900"});
    word.letter(1).box.bottom += below;
    SettleByNeighbours(*word);
    EXPECT_EQ(word.Text(), below == 0 ? "wlv" : "w[v");
  }
}

TEST_F(LetterContext, AStrokeThatLeansInUprightPrintIsASlash) {
  const struct {
    uint8_t italic;  // its slashes make a date look so
    const char* reading;
    const char* before;  // in italics
    const char* text;
  } kCases[] = {{kMarkNo, "1", "", "07/02/22"},   {kMarkYes, "1", "", "07/02/22"},
                {kMarkNo, "Z", "", "07/02/22"},   {kMarkNo, "!", "", "07/02/22"},
                {kMarkNo, "", "", "07/02/22"},  // unread
                {kMarkYes, "1", "in", "07102/22"}};
  for (const auto& [italic, reading, text_before, text] : kCases) {
    MadeWord before = MadeWord::Of(text_before);
    for (Letter* letter = before->letters; letter != nullptr; letter = letter->next) {
      letter->guesses->style.italic = kMarkYes;
    }
    testkit::DrawnLine line(testkit::DrawText("07/02/22"));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    Letter& slash = *word.letters->next->next;
    LetterFreeGuesses(slash);
    if (*reading != 0) GuessInsert(slash, reading, nullptr, 700, kFromClassifier);
    for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      if (letter->guesses != nullptr) letter->guesses->style.italic = italic;
    }
    word.previous = before.get();
    SettleByNeighbours(word);
    word.previous = nullptr;
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), text);
  }
}

// In upright print, a few figures may seem to lean.
TEST_F(LetterContext, ItalicNumbersBesideAWordDontHideASlash) {
  for (const auto& [before, text] : {std::pair("Fax", "07/02/22"), {"19", "07102/22"}}) {
    MadeWord previous = MadeWord::Of(before), next = MadeWord::Of("55");
    testkit::DrawnLine line(testkit::DrawText("07/02/22"));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    Letter& slash = *word.letters->next->next;
    LetterFreeGuesses(slash);
    GuessInsert(slash, "1", nullptr, 700, kFromClassifier);
    for (const WordChunk* leaning : {&word, next.get()}) {
      for (Letter* letter = leaning->letters; letter != nullptr; letter = letter->next) {
        if (letter->guesses != nullptr) letter->guesses->style.italic = kMarkYes;
      }
    }
    word.previous = previous.get();
    word.next = next.get();
    SettleByNeighbours(word);
    word.previous = word.next = nullptr;
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), text) << before;
  }
}

// As in the index of a manual, where italic numbers stand behind typed names.
TEST_F(LetterContext, ItalicOnesAndBracketsAreNoSlashesInUprightPrint) {
  testkit::DrawnLine line(testkit::DrawText(
      "(110)", {.font = testkit::InstalledFont("Liberation Serif", "Italic"), .points = 11}));
  WordChunk& word = *line.word(0);
  SegmentWord(word, kFirstRun);
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    letter->guesses->style.italic = kMarkNo;  // as most letters of the word are
  }
  SettleByNeighbours(word);
  EXPECT_EQ(testkit::DrawnLine::TextOf(word), "(110)");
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
