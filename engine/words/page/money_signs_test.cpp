#include "engine/words/page/money_signs.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/page/page_words.h"
#include "testkit/font.h"
#include "testkit/made_word.h"
#include "testkit/printed_letters.h"
#include "testkit/settled_text.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

class MoneySigns : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }

  // Of a page with one line.
  std::string Settled(const std::string& printed, const std::string& read) {
    testkit::Font font({.font = testkit::InstalledFont("Liberation Mono"), .points = 10}, 200);
    std::istringstream inks(printed), readings(read);
    int seed = 0;
    for (std::string ink, reading; inks >> ink && readings >> reading;) {
      testkit::MadeWord word = testkit::MadeWord::Of(reading);
      testkit::PrintLetters(word, ink, font, seed);
      word.line().box = {0, 0, 1000, 50};
      NotePageWord(*word);
    }
    SettleMoneySigns(NotedWords());
    const std::string settled = testkit::SettledText(NotedWords().settled);
    ReadingState::ForgetAll();
    return settled;
  }

  testkit::WordReader reader_;
};

TEST_F(MoneySigns, StandBesideAmounts) {
  const struct {
    const char *printed, *read, *settled;
  } kCases[] = {
      {"\xA3"
       "27.00",
       "627.00", "6 is \xA3\n"},
      {"$27.00*", "827.00*", "8 is $\n"},
      {"627.00", "627.00", ""},
      {"(27.00)", "(27.00)", ""},
      {"(27.00\xA5", "(27.00)", ""},  // a grid touches the bracket
      {"(1904", "(1904", ""},
      {"\xA3 27.00", "E 27.00", "E is \xA3\n"},
      {"27.00 \xA3", "27.00 E", "E is \xA3\n"},
      {"27.00 E", "27.00 E", ""},
      {"\xA3"
       "25",
       "t25", "t is \xA3\n"},
      {"E25 A4", "E25 A4", ""},
      {"\xA3"
       "53882",
       "E53882", ""},  // a code, whose E may look like a pound
      {"\xA3'000", "E'000", "E is \xA3\n"},
      {"E'000", "E'000", ""},
      {"\xA3m", "Em", "E is \xA3\n"},
      {"Em", "Em", ""},
      // A plain number begins with a sign only where the page's amounts do.
      {"\xA3"
       "25",
       "625", ""},
      {"\xA3"
       "5.00 \xA3"
       "7.20 \xA3"
       "25",
       "\xA3"
       "5.00 \xA3"
       "7.20 625",
       "6 is \xA3\n"},
      // One may look like another, but was read as the page's others are.
      {"\xA3"
       "5.00 \xA3"
       "7.20 $4.50",
       "\xA3"
       "5.00 \xA3"
       "7.20 \xA3"
       "4.50",
       ""},
  };
  for (const auto& [printed, read, settled] : kCases) {
    EXPECT_EQ(Settled(printed, read), settled) << read;
  }
}

// A pound must not become a euro where only that can be read.
TEST_F(MoneySigns, WhatTheCodePageLacksIsNoOtherSign) {
  const int32_t code_page = StatusGet(StatusWord::kCodePage);
  StatusSet(StatusWord::kCodePage, kCentralEuropeanCodePage);
  EXPECT_EQ(Settled("\xA3 27.00", "\x80 27.00"), "\x80 is \x02\n");
  EXPECT_EQ(Settled("$ 27.00", "\x80 27.00"), "\x80 is $\n");
  StatusSet(StatusWord::kCodePage, code_page);
}

// The flag and the foot of a 1 may look like the strokes of a yen.
TEST_F(MoneySigns, NoneIsAsNarrowAsAOne) {
  testkit::Font font({.font = testkit::InstalledFont("Liberation Mono"), .points = 10}, 200);
  for (const bool is_narrow : {false, true}) {
    testkit::MadeWord word = testkit::MadeWord::Of("10.15");
    int seed = 0;
    testkit::PrintLetters(word,
                          "\xA5"
                          "0.15",
                          font, seed);
    Rect& box = word.letter(0).box;
    if (is_narrow) box.right = box.left + box.Height() / 3;
    NotePageWord(*word);
    SettleMoneySigns(NotedWords());
    EXPECT_EQ(NotedWords().settled.empty(), is_narrow);
    ReadingState::ForgetAll();
  }
}

TEST_F(MoneySigns, LeaningOnesAreNoFigures) {
  const std::string text = "$22.96 $19.93 $10.20 $4,646.31 $48.97 $541.16\n";
  const testkit::TextStyle style = {.font = testkit::InstalledFont("P052", "Italic"), .points = 9};
  EXPECT_EQ(reader_.ReadTrueLines(testkit::DrawText(text, style)), text);
}

}  // namespace
}  // namespace dorvane
