/*
 * Feeds made-up words to QuoteMarksFix and compares the text that is left, with only the boxes set
 * by hand.
 */
#include "engine/words/settle/quote_marks.h"

#include <gtest/gtest.h>

#include <string>
#include <tuple>
#include <vector>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Its strokes ran together. Within a word it's an apostrophe, however wide.
TEST(QuoteMarks, AMarkWiderThanHighIsADoubleOne) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [read, height, text] : {std::tuple("no'", 8, "no\""),
                                           {"no'", 25, "no'"},
                                           {"'no", 8, "\"no"},
                                           {"o'no", 8, "o'no"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    word.line().references = {.is_known = true, .baseline = 29, .x_height = 20};
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      // The width stays as made: with its last row at 7, a mark at the word's start or end is
      // double, at 24 an apostrophe.
      if (letter->Text() == "'") letter->box.bottom = height - 1;
    }
    QuoteMarksFix(*word, 5);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(QuoteMarks, WideAnglesAreSignsOfTheirOwn) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [width, step, text] :
       {std::tuple(20, 22, "<<"), {13, 21, "<<"}, {12, 12, "\xAB"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("<<");
    for (const int half : {0, 1}) {
      // Blank columns between the two are 2, 8 and 0, all below the 15 passed as `join_gap`, so
      // nearness alone doesn't make them one sign.
      word.letter(half).box = {half * step, 0, half * step + width - 1, 19};
    }
    QuoteMarksFix(*word, 15);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
