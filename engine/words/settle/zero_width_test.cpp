/*
 * Tries the choice between 0 and O on drawn lines in several fonts, and on made words whose boxes
 * are widened by hand. The made words offer both readings for the letters in doubt, so each test
 * can see whether one was taken away or both were left.
 */
#include "engine/words/settle/zero_width.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(ZeroWidth, TellsCodesFromFormulas) {
  testkit::WordReader reader;
  const std::string codes = "A03 B07 F05 CO2 SO2 FLO-2\n1011 Hill Road, Apt. 0B";
  for (const char* family : {"Liberation Sans", "Lato", "DejaVu Serif"}) {
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(codes, {.font = testkit::InstalledFont(family), .points = 11})),
              codes + '\n')
        << family;
  }
}

TEST(ZeroWidth, NumbersHaveWideZerosRatherThanCapitals) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const bool is_number : {false, true}) {
    testkit::MadeWord word({is_number ? "7 900" : "C 900", "8 900", "2 900", "0 800 O 700"});
    // About one and a half times a figure's width, which is beyond the limit for a capital. Behind
    // "C82" the 0 therefore goes, while "782" makes the word a number and keeps it.
    word.letter(3).box.right += testkit::MadeWord::kLetterWidth / 2;
    TellZerosByWidth(*word);
    EXPECT_EQ(word.Text() == "7820", is_number);
  }
}

TEST(ZeroWidth, TellsNothingWhereCapitalsAreAsNarrowAsFigures) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const int wider : {0, 10}) {
    testkit::MadeWord word({"C 900", "0 800 O 800", "M 900", "2 900"});
    // Only C and M grow. The letter in doubt stays as wide as the 2, so its O survives just where
    // the capitals are no wider.
    for (const int capital : {0, 2}) word.letter(capital).box.right += wider;
    TellZerosByWidth(*word);
    EXPECT_EQ(LetterFindGuess(word.letter(1), "O") != nullptr, wider == 0);
  }
}

// Of "OOO" and "000", which nothing else tells apart, neither is as wide as most are.
TEST(ZeroWidth, CapitalsAmongThemselvesMayBeNarrow) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const int wider : {2, 5}) {
    testkit::MadeWord word({"0 800 O 700", "0 800 O 700"}), number = testkit::MadeWord::Of("274");
    for (const int letter : {0, 1}) word.letter(letter).box.right += wider;
    // The word has no sure figures of its own, so it borrows the line of "274" to be measured by.
    word->line = &number.line();
    TellZerosByWidth(*word);
    // Locals are destroyed in reverse order, so number goes first and word must not keep pointing
    // to its line.
    word->line = &word.line();
    EXPECT_EQ(word.Text(), wider == 5 ? "OO" : "00");
  }
}

TEST(ZeroWidth, TellsNothingInTypedLines) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const double pitch : {0.0, 23.0}) {
    testkit::MadeWord word({"F 900", "0 800 O 800", "2 900"});
    // Without a pitch the narrow letter loses its O, as F is no wide capital that could save it;
    // with one, both readings stay.
    word->places = {.pitch = pitch, .start = 0};
    TellZerosByWidth(*word);
    EXPECT_EQ(LetterFindGuess(word.letter(1), "O") != nullptr, pitch != 0);
  }
}

}  // namespace
}  // namespace dorvane
