/*
 * Lays short texts out as words on a grid and checks what ExpectedKindsOf predicts for one word of
 * each. WordsOf gives the words in reading order with their boxes, so the blanks and line breaks
 * of a case decide which words are neighbours, share a column or stand apart. The tests then pass
 * the index of the word in question, and those on litres first move its left side closer to its
 * number. An expected string has one character for each of the word's, so its blanks count.
 */
#include "engine/words/page/expected_kinds.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// One word for each piece between blanks, with letters of one width.
EngineVector<PageWord> WordsOf(std::string_view text) {
  // One blank leaves 21 from the right side of a word to the left side of the next. That is within
  // a sentence, whose words may be 25 apart (20 * 5 / 4), but too far for a litre, which may be 16
  // behind its number. A column reaches 12 * 20 = 240 up or down, which is four lines.
  constexpr int kWidth = 20, kXHeight = 20, kHeight = 30, kLine = 50;
  EngineVector<PageWord> words;
  int x = 0, y = 0;
  bool is_within_word = false;
  for (const char character : text) {
    const bool is_letter = character != ' ' && character != '\n';
    if (is_letter && !is_within_word) {
      const Rect line = {0, y, 1000, y + kHeight - 1};
      words.push_back({.zone = 1,
                       .line = line,
                       .box = {x, y, x, line.bottom},
                       .x_height = kXHeight,
                       .is_typed = false,
                       .is_italic = false});
    }
    if (is_letter) {
      words.back().text += character;
      words.back().box.right = x + kWidth - 1;
    }
    is_within_word = is_letter;
    // Further blanks add no empty words, but each widens the gap by 20.
    x = character == '\n' ? 0 : x + kWidth;
    if (character == '\n') y += kLine;
  }
  return words;
}

// Two peers with figures are the fewest that count, so 2024 above III isn't enough. An S is a
// figure only where all peers are whole numbers, as 3.50 is not. "Lamps" ends the search upwards,
// and so does the "she" whose middle is right above the last I.
TEST(ExpectedKinds, AreThoseOfOthersLikeTheLastWord) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;
  } kCases[] = {
      {"F8240 hooks\nK8686 lamps\nT919O", "A0000"},
      {"F8240 hooks\nK8686 lamps\nT919", "    "},
      {"3 hooks\n12 lamps\nI", "0"},
      {"3 hooks\n12 lamps\nS", "0"},
      {"3.50 hooks\n9.50 lamps\nS", " "},
      {"3 hooks\nLamps\nI", " "},
      {"2024\nIII\nII", "  "},
      {"he and 5 men\nshe and 6 men\nyou and she\nthen and I", " "},
  };
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, words.size() - 1), kinds) << text;
  }
}

// Word 7 is the I. It begins at 60 like 3 and 1911, but with words close on both sides its column
// isn't searched.
TEST(ExpectedKinds, WordsOfASentenceAreInNoColumn) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const EngineVector<PageWord> words = WordsOf("at 3 men\nof 1911 men\nso I go");
  EXPECT_EQ(ExpectedKindsOf(words, 7), " ");
}

TEST(ExpectedKinds, FrenchMonthsBeginOnThe1er) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;  // of the second word
  } kCases[] = {{"le ler mai", "0  "},    {"du ler au 30 mai", "0  "}, {"le Ier ao\xFBt,", "0  "},
                {"au Ier Empire", "   "}, {"le fer mai", "   "},       {"al-\nler au", "   "}};
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, 1), kinds) << text;
  }
}

TEST(ExpectedKinds, PostcodesBeginWithCapitalsAndTheirDistrict) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;
  } kCases[] = {
      {"S016 5AB", "AA00"}, {"P07 5AB.", "AA0"},  {"WIT 4JT", "A0A"},    {"NRS 2AB", "AA0"},
      {"LIO 2AB", "A00"},   {"S01O 5AB", "AA00"}, {"THIS 2ND", "    "},  {"BLO 2AB", "AA0"},
      {"NI2 2AB", "A00"},   {"EXI1 2AB", "AA00"}, {"NRS 2AB of", "   "}, {"WAS 2AB", "AA0"},
      {"51 2AB", "  "},     {"BS8 1TH", "   "},
  };
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, 0), kinds) << text;
  }
}

TEST(ExpectedKinds, PostcodesEndInAFigureAndTwoCapitals) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;
  } kCases[] = {
      {"SY8 IDA", "0AA"}, {"SW1A ODA, Tel", "0AA "}, {"PS2 ISA slot", "   "},
      {"B2 IBM", "   "},  {"1998 IDA", "   "},       {"SY8 IDAS", "    "},
  };
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, 1), kinds) << text;
  }
}

TEST(ExpectedKinds, FiguresStandBeforeKilograms) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;
  } kCases[] = {{"RICE IKG", "0  "}, {"rice lOkg,", "00   "}, {"No SKI", "   "}, {"the KG", "  "}};
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, 1), kinds) << text;
  }
}

TEST(ExpectedKinds, LitresStandABlankBehindTheirNumber) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;
    int gap = 10;
  } kCases[] = {
      {"0.5 1", "l"},       {"12,5 I", "l"},    {"0.75 I", "l"},   {"7.30 I", " "},
      {"2 1 of milk", "l"}, {"2 1 of 3", " "},  {"7 I went", " "}, {"1990 I", " "},
      {"0.5 5", " "},       {"0.5 1", " ", 20},  // the next column
  };
  for (const auto& [text, kinds, gap] : kCases) {
    EngineVector<PageWord> words = WordsOf(text);
    // 5 * 10 is within 4 * 20, while a gap of 20 gives 100 and is too wide.
    words[1].box.left = words[0].box.right + gap;
    EXPECT_EQ(ExpectedKindsOf(words, 1), kinds) << text;
  }
}

TEST(ExpectedKinds, GoodsEndInTheirLitres) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *text, *kinds;  // of the third word
  } kCases[] = {{"Paint 5 1", "l"},
                {"Paint 5 1      41.50", "l"},
                {"Paint 5 1 41.50", " "},
                {"Room 5 7", " "},
                {"30 5 1", " "}};
  for (const auto& [text, kinds] : kCases) {
    EngineVector<PageWord> words = WordsOf(text);
    // The right side stays, so six blanks still put the price 121 behind, beyond the limit of 60,
    // and one blank only 21.
    words[2].box.left = words[1].box.right + 10;
    EXPECT_EQ(ExpectedKindsOf(words, 2), kinds) << text;
  }
}

// Old-style zeros and ones are as low as an o and an i without its dot.
TEST(ExpectedKinds, ShillingsStandBesidePoundsAndPence) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    // The pound sign has a literal of its own, as a 2 right behind \xA3 would count as another hex
    // digit.
    const char *text, *kinds;
  } kCases[] = {
      {"2s. od.", "0  "},
      {"os. od.", "0  "},
      {"(2s. iod.)", "00   "},
      {"\xA3"
       "2 os.",
       "0  "},
      {"\xA3"
       "2 is",
       "  "},
      {"this is. od", "  "},
      {"is id", "  "},
      {"2s.\nod.", "   "},
  };
  for (const auto& [text, kinds] : kCases) {
    const EngineVector<PageWord> words = WordsOf(text);
    EXPECT_EQ(ExpectedKindsOf(words, words.size() - 1), kinds) << text;
  }
  // Nothing in "ios." is clearly a figure, but the 6 of the pence is enough for both.
  const EngineVector<PageWord> words = WordsOf("ios. 6d.");
  EXPECT_EQ(ExpectedKindsOf(words, 0), "00  ");
}

}  // namespace
}  // namespace dorvane
