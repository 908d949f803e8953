/*
 * Checks how apostrophes and quotation marks are told apart by the shape and place of their boxes.
 * Each case makes a word, changes the box of a letter, runs one repair on it and compares the
 * whole text.
 */
#include "engine/words/quote_marks.h"

#include <gtest/gtest.h>

#include <tuple>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Its strokes ran together. Within a word it's an apostrophe, however wide.
TEST(QuoteMarks, AMarkWiderThanHighIsADoubleOne) {
  // The repair sees the same mark 8 or 25 rows high: the low one becomes a double mark at either
  // end of a word, but not between letters.
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const auto& [read, height, text] : {std::tuple("no'", 8, "no\""),
                                           {"no'", 25, "no'"},
                                           {"'no", 8, "\"no"},
                                           {"o'no", 8, "o'no"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    word.line().references = {.is_known = true, .baseline = 29, .x_height = 20};
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (letter->Text() == "'") letter->box.bottom = height - 1;
    }
    QuoteMarksFix(*word, 5);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(QuoteMarks, DirtLikeAStrokeBesideItIsTheOtherOne) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const auto& [top, text] : {std::pair(0, "''No"), {20, "'\x01No"}}) {
    testkit::MadeWord word({"' 700", "~ 200", "N 700", "o 700"});
    // Dirt that starts at row 0, level with a stroke, becomes the second one; from row 20 it's too
    // low and stays unread.
    word.letter(1).box.top = top;
    RestoreQuoteStrokes(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
