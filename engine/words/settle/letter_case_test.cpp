/*
 * Checks how letters get their case from their height. Each test builds a word, moves the edges of
 * one letter or of several, runs one or two passes over it and compares the text that comes out.
 * Where a pass looks at a line, the word is lent that of a second word for the call and gets its
 * own back afterwards. Rows count downward, so a smaller top makes a higher letter.
 */
#include "engine/words/settle/letter_case.h"

#include <gtest/gtest.h>

#include <string_view>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/status.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// An inner O that rises 4 rows above its neighbours still becomes small, one that rises 7 stays.
// Small letters change as well: an \xF6 as high as the capitals around it becomes \xD6, but behind
// a single N it stays. The R of "maRs" stays at any height, for a small r has another shape.
TEST(LetterCase, CapitalsStandAboveSmallLetters) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  const struct {
    const char* text;
    int place;
    int rise;  // of that letter, above the others
    const char* expected;
  } kCases[] = {
      {"noOn", 2, 0, "noon"},       {"noOn", 2, 4, "noon"},     {"noOn", 2, 7, "noOn"},
      {"N\xF6ON", 1, 0, "N\xD6ON"}, {"NO\xF6", 2, 0, "NO\xD6"}, {"N\xF6", 1, 0, "N\xF6"},
      {"Noon", 0, 0, "Noon"},       {"aOC", 1, 0, "aOC"},       {"maRs", 2, 0, "maRs"},
  };
  for (const auto& [text, place, rise, expected] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(text);
    word.letter(place).box.top -= rise;
    SettleInnerCapitals(*word);
    EXPECT_EQ(word.Text(), expected) << rise;
  }
}

// The digits beside it are as high as capitals.
TEST(LetterCase, TheLineTellsHowHighEachCaseIs) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  // With tops 8 rows below the digits' both spellings end as "covox", and with none "covox"
  // becomes "COVOX". In between, at 1 and 4 rows, each keeps the case it came with. "taS" and
  // "tas" stay as they are even at the digits' height.
  const struct {
    const char* text;
    int drop;  // of the tops below the digits'
    const char* expected;
  } kCases[] = {{"COVOX", 8, "covox"}, {"covox", 0, "COVOX"}, {"covox", 8, "covox"},
                {"COVOX", 1, "COVOX"}, {"covox", 4, "covox"}, {"taS", 0, "taS"},
                {"tas", 0, "tas"}};
  for (const auto& [text, drop, expected] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(text), number = testkit::MadeWord::Of("274");
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->box.top += drop;
    }
    number->flags |= kMatchedLexicon;
    word->line = &number.line();
    SettleCaseByLine(*word);
    // Locals go in reverse order, number before word, so word must not keep pointing to the line
    // of number.
    word->line = &word.line();
    EXPECT_EQ(word.Text(), expected) << drop;
  }
}

// It's a letter's own height that counts, and the tail of a y.
TEST(LetterCase, TypedLettersStandHigherOrLower) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  const struct {
    const char* text;
    int place;
    int top, bottom;  // above the other letters', and below
    const char* expected;
  } kCases[] = {{"sOon", 1, 6, -6, "soon"},      {"sOon", 1, 9, 0, "sOon"},
                {"Crow", 0, 6, -6, "crow"},      {"crow", 0, 6, -6, "crow"},
                {"maYs", 2, 0, 9, "mays"},       {"maYs", 2, 9, 0, "maYs"},
                {"ma\xC7s", 2, 9, 9, "ma\xC7s"}, {"ma\xC7s", 2, 0, 9, "ma\xE7s"}};
  for (const auto& [text, place, top, bottom, expected] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(text), beside = testkit::MadeWord::Of("near");
    beside->flags |= kMatchedLexicon;
    beside.line().references.places = {.pitch = 25, .start = 0};
    // 6 and -6 lift the whole letter and leave its height as it was, so "sOon" becomes "soon". 9
    // and 0 make it nine rows taller, and the O stays.
    word.letter(place).box.top -= top;
    word.letter(place).box.bottom += bottom;
    word->line = &beside.line();
    SettleCaseByLine(*word);
    SettleInnerCapitals(*word);
    word->line = &word.line();
    EXPECT_EQ(word.Text(), expected) << top;
  }
}

// The w rises 5 rows in both rounds, so only the full stop of the word before decides.
TEST(LetterCase, ATypedSentenceBeginsWithACapitalHoweverWorn) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const char* before : {"near.", "near"}) {
    testkit::MadeWord word = testkit::MadeWord::Of("we"), beside = testkit::MadeWord::Of(before);
    beside->flags |= kMatchedLexicon;
    beside.line().references.places = {.pitch = 25, .start = 0};
    word.letter(0).box.top -= 5;
    word->line = &beside.line();
    word->previous = beside.get();
    SettleCaseByLine(*word);
    word->line = &word.line();
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), std::string_view(before).ends_with('.') ? "We" : "we");
  }
}

TEST(LetterCase, SmallCapitalsStandLikeTheirNeighbours) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  const struct {
    const char* text;
    int drop;  // of the tops of small letters
    const char* expected;
  } kCases[] = {{"PHYsics", 0, "PHYSICS"},
                {"PHYsics", 7, "PHYsics"},
                {"Physics", 0, "Physics"},
                {"URLs", 7, "URLs"},
                {"(Typ", 0, "(Typ"}};
  for (const auto& [text, drop, expected] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(text);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->piece_count = 1;
      // Only letters read as small are lowered. At 0 those of "PHYsics" are level with its three
      // capitals and join them; "Physics" has one capital and stays.
      if (FirstReadingIs(letter, kSmallLetter)) letter->box.top += drop;
    }
    SettleSmallCapitals(*word);
    EXPECT_EQ(word.Text(), expected) << drop;
  }
}

TEST(LetterCase, ADutchNameBeginsWithTwoCapitals) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const int pieces : {1, 2}) {
    testkit::MadeWord word = testkit::MadeWord::Of("Ijssel");
    // Letter 1 is the j. In one piece it has no dot of its own, as a J has none.
    word.letter(1).piece_count = static_cast<uint16_t>(pieces);
    SettleInnerCapitals(*word);
    EXPECT_EQ(word.Text(), pieces == 1 ? "IJssel" : "Ijssel");
  }
}

TEST(LetterCase, AKappaIsAsLowAsItsNeighbours) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  // The code page is global. EXPECT_EQ goes on after a failure, so the old one is put back in any
  // case.
  const int32_t code_page = StatusGet(StatusWord::kCodePage);
  StatusSet(StatusWord::kCodePage, kGreekCodePage);
  for (const int rise : {0, 7}) {
    testkit::MadeWord word = testkit::MadeWord::Of("\xCAvo");
    word.letter(0).box.top -= rise;
    SettleInnerCapitals(*word);
    EXPECT_EQ(word.Text(), rise == 0 ? "\xEAvo" : "\xCAvo");
  }
  StatusSet(StatusWord::kCodePage, code_page);
}

}  // namespace
}  // namespace dorvane
