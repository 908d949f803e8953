/*
 * Draws text, wears it, pairs it with a reading that may be wrong, and checks what
 * MendReturningWords makes of that reading. What is printed and what is read are given apart, so
 * that a case can have clear ink under a wrong letter or the other way round. Many cases expect
 * the reading back unchanged, since a wrong mend is as much a failure as a missed one.
 */
#include "engine/words/page/returning_words.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/misread_page.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(ReturningWords, DoubtfulWordsAreThoseThatLookTheSame) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Begins both the print and the reading of each case, and gives it one right "harbour" and one
  // right "month" to be compared with.
  const std::string known =
      "the harbour came back for more each month, an open fjord or it went to ";
  // Words of the lexicon are doubted only below a confidence of 800, so "mouth" stays at 900. At
  // 620 it gives way to "month" where that stands on the page twice, but not where each stands
  // there once.
  const struct {
    // These may differ in length: "mon<lh" and "month" share their first 3 characters and their
    // last one, so the boxes of "<l" make room for that of one "t".
    const char *printed, *read, *mended;
    int confidence = 900;
  } cases[] = {
      {"(harbour) is", "(hacbour) is", "(harbour) is"},
      {"harbour, is", "h>nbour, is", "harbour, is"},
      {"month is", "mon<lh is", "month is"},
      {"Torben Tarben Torben", "Torben Tarben Torben", "Torben Tarben Torben"},
      {"Torben Torben is", "Torben Tcrben is", "Torben Torben is"},
      {"month month is", "month mouth is", "month month is", 620},
      {"month is", "mouth is", "mouth is", 620},  // which of them was misread?
      {"month is", "mouth is", "mouth is"},
      // Worn until it looks like another word, but right.
      {"month mouth is", "mouth mouth is", "mouth mouth is", 450},
      {"harbaur is", "harbaur is", "harbaur is"},
      {"B12 is B17", "B12 is B1?", "B12 is B1?"},
      {"/* is /*", "/* is I*", "/* is I*"},
      {"od od is", "0d od is", "0d od is"},  // an old-style zero
      {"It is in Islands islands", "It is in Islands islands", "It is in Islands islands", 450},
  };
  for (const auto& [printed, read, mended, confidence] : cases) {
    const testkit::TextPage page =
        Worn(testkit::DrawText(known + printed, {.points = 9}), testkit::kOfficeScan, 7);
    const testkit::ZonedPage zoned(page.image);
    EXPECT_EQ(testkit::Mended(MendReturningWords, page, known + read, confidence), known + mended);
  }
}

// An italic a looks like no upright one, but an italic u does.
TEST(ReturningWords, LettersAreComparedWithThoseOfTheirSlant) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const testkit::TextStyle upright = {.font = testkit::InstalledFont("Lato"), .points = 7},
                           italic = {.font = testkit::InstalledFont("Lato", "Italic"), .points = 7};
  // The months differ in one letter of three, few enough changes for each to be a candidate for
  // the other.
  const std::string known = "the harbour came back each month, but ", months = "Jan Jun";
  const testkit::TextPage page =
      Worn(testkit::DrawPage({}, {{.runs = {{known, upright}, {months, italic}}}}),
           testkit::kOfficeScan, 1);
  const testkit::ZonedPage zoned(page.image);
  EXPECT_EQ(testkit::Mended(MendReturningWords, page, known + months, 450, known.size()),
            known + months);
}

// No other e is as large here, so that none shows how this type prints it.
TEST(ReturningWords, ShortNamesWithClearLettersAreNoOtherWords) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Liberation Sans"), .points = 8},
                           large = {.font = small.font, .points = 12};
  const std::string known = "the harbour came back each month, but ";
  const testkit::TextPage page =
      Worn(testkit::DrawPage({}, {{.runs = {{known, small}, {"look who is Kohl or Kehl", large}}}}),
           testkit::kOfficeScan, 1);
  const testkit::ZonedPage zoned(page.image);
  const std::string read = known + "look who is Kohl or ";
  // One page, read twice, so that confidence alone decides: a capitalized word of up to 5 letters
  // is left as it is from 800 on, while at 600 "Kohl" may replace it.
  EXPECT_EQ(testkit::Mended(MendReturningWords, page, read + "Kehl", 900), read + "Kehl");
  EXPECT_EQ(testkit::Mended(MendReturningWords, page, read + "Kehl", 600), read + "Kohl");
}

}  // namespace
}  // namespace dorvane
