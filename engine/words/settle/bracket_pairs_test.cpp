/*
 * Checks which strokes SettleBrackets turns into a bracket and which it leaves alone, judged by
 * the word's text afterwards. Each test selects English, builds a word, links neighbours to it
 * through next or previous, calls SettleBrackets once, cuts the links and compares. The neighbours
 * live only as long as the loop body.
 */
#include "engine/words/settle/bracket_pairs.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Each word is drawn as it is and read with one character for the bracket at its end. The comma is
// too low for one, whatever it looks like.
TEST(BracketPairs, OneTellsTheOther) {
  SetRecognitionResolution(300, 300);
  testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *drawn, *next;
    int place;  // of the character
    const char *read, *text;
  } kCases[] = {
      {"[12]", "and", 3, "J", "[12]"}, {"[12]", "and", 0, "|", "[12]"},
      {"[11", "7]", 2, "1", "[11"},    {"A12]", "and", 3, "J", "A12J"},
      {"[12a", "and", 3, "t", "[12t"}, {"a[12]", "and", 1, "|", "a[12]"},
      {"I3", "7]", 0, "1", "13"},      {"[12,", "and", 3, "l", "[12l"},
  };
  for (const auto& [drawn, text_next, place, read, text] : kCases) {
    testkit::DrawnLine line(testkit::DrawText(drawn, {.points = 7}));
    testkit::MadeWord next = testkit::MadeWord::Of(text_next);
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    Letter* letter = word.letters;
    // Places count from 0, so 3 is the last bracket of "[12]". This needs one letter for each
    // drawn character.
    for (int i = 0; i < place; ++i) letter = letter->next;
    // Otherwise a rightly read bracket could stay among the readings and need no partner.
    LetterFreeGuesses(*letter);
    GuessInsert(*letter, read, nullptr, 500, kFromClassifier);
    word.next = next.get();
    SettleBrackets(word);
    // `next` is destroyed before `line`, whose word would still point to it.
    word.next = nullptr;
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), text);
  }
}

TEST(BracketPairs, ARoundOneIsClosedByItsLike) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // The last letter reads as > with 720 and as ) with 510, so the weaker reading has to win for
  // "GB)". That is expected only behind "(11.3", not where a < follows the round bracket.
  for (const auto& [before, text] : {std::pair("(11.3", "GB)"), {"11.3", "GB>"}, {"(a<", "GB>"}}) {
    testkit::MadeWord opening = testkit::MadeWord::Of(before),
                      word({"G 700", "B 700", "> 720 ) 510"});
    word->previous = opening.get();
    SettleBrackets(*word);
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

// In a dictionary: "[L. salire, to leap.]"
TEST(BracketPairs, ANoteMayBeLong) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *opening, *last;
    int below_baseline;
    const char* text;
  } kCases[] = {{"[L.", "leap.l", 5, "leap.]"},
                {"L.", "leap.l", 5, "leap.l"},
                {"[see", "fig.1", 0, "fig.1"},
                {"[see", "T.J", 5, "T.J"}};
  for (const auto& [text_before, text_last, below_baseline, text] : kCases) {
    testkit::MadeWord opening = testkit::MadeWord::Of(text_before),
                      salire = testkit::MadeWord::Of("salire,"), to = testkit::MadeWord::Of("to"),
                      last = testkit::MadeWord::Of(text_last);
    // Boxes are measured downwards, so 5 lowers the foot of the last letter. The same lowered l is
    // expected to stay without "[L." three words back, and the 1 of "fig.1" isn't lowered.
    LastLetter(*last)->box.bottom += below_baseline;
    last->previous = to.get();
    to->previous = salire.get();
    salire->previous = opening.get();
    SettleBrackets(*last);
    for (testkit::MadeWord* word : {&last, &to, &salire}) (*word)->previous = nullptr;
    EXPECT_EQ(last.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
