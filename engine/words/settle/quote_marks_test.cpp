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
      word.letter(half).box = {half * step, 0, half * step + width - 1, 19};
    }
    QuoteMarksFix(*word, 15);
    EXPECT_EQ(word.Text(), text);
  }
}

// In "Leeds.”" the quote may begin right above the end of the full stop. But a ! stands on its
// point.
TEST(QuoteMarks, APointIsPartedFromTheQuoteBesideIt) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    std::vector<std::string> letters;
    int left;  // of the stroke above the point
    const char* text;
  } kCases[] = {
      {{"! 700", "' 700"}, 5, ".\""}, {{"! 700", "' 700"}, 2, "!'"}, {{"! 700"}, 5, ".'"}};
  for (const auto& [letters, left, text] : kCases) {
    testkit::MadeWord word(letters);
    for (const Rect& box : {Rect{0, 25, 5, 29}, Rect{left, 0, left + 4, 9}}) {
      Blob* blob = BlobAlloc();
      blob->box = box;
      blob->next = word->blobs;
      word->blobs = blob;
      LetterAddComb(word.letter(0), blob);
    }
    if (word->letters->next != nullptr) word.letter(1).box = {left + 8, 0, left + 12, 9};
    PartPointFromQuote(*word);
    QuoteMarksFix(*word, 5);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
