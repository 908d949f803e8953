#include "engine/words/settle/quote_marks.h"

#include <gtest/gtest.h>

#include <tuple>

#include "engine/words/measure/estimate.h"
#include "testkit/drawn_line.h"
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
  for (const auto& [width, text] : {std::pair(20, "<<"), {12, "\xAB"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("<<");
    for (const int half : {0, 1}) word.letter(half).box = {half * 22, 0, half * 22 + width - 1, 19};
    QuoteMarksFix(*word, 15);
    EXPECT_EQ(word.Text(), text);
  }
}

// In "Leeds.”" the quote may begin right above the end of the full stop. But a ! stands on its
// point.
TEST(QuoteMarks, APointIsPartedFromTheQuoteBesideIt) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [left, text] : {std::pair(5, ".\""), {2, "!'"}}) {
    testkit::MadeWord word({"! 700", "' 700"});
    for (const Rect& box : {Rect{0, 25, 5, 29}, Rect{left, 0, left + 4, 9}}) {
      Blob* blob = BlobAlloc();
      blob->box = box;
      blob->next = word->blobs;
      word->blobs = blob;
      LetterAddComb(word.letter(0), blob);
    }
    word.letter(1).box = {left + 8, 0, left + 12, 9};
    PartPointFromQuote(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(QuoteMarks, DirtLikeAStrokeBesideItIsTheOtherOne) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [top, text] : {std::pair(0, "''No"), {20, "'\x01No"}}) {
    testkit::MadeWord word({"' 700", "~ 200", "N 700", "o 700"});
    word.letter(1).box.top = top;
    RestoreQuoteStrokes(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(QuoteMarks, StraightStrokesHighAboveTheLineAreQuotes) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetRecognitionResolution(300, 300);
  const struct {
    const char *drawn, *text;  // every ' reads as a 1
  } kCases[] = {{"didn't", "didn't"}, {"''No", "''No"}, {"note'", "note1"}, {"1'12", "1112"}};
  for (const auto& [drawn, text] : kCases) {
    const testkit::TextPage page =
        testkit::DrawText(drawn, {.font = testkit::InstalledFont("Liberation Sans")});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    TextLineRec& record = line.record();
    record.references.x_height = 22;
    record.estimate = EstimateCreate();
    WordChunk& word = *line.word(0);
    for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      EstimateAddLetter(word, *letter, *record.estimate);
      if (letter->Text() == "'") GuessChangeText(*letter->guesses, "1");
    }
    RestoreQuoteStrokes(word);
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), text);
  }
}

}  // namespace
}  // namespace dorvane
