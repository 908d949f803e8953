/*
 * Checks the rules that settle which letters of a number are figures, which strokes are slashes or
 * ones, and which are left of a ruled frame. Words are made from text or from readings; where size
 * or position decides, a test moves the edges of a letter's box before it calls the rule. Rows
 * count downwards, so a larger bottom is lower on the page. Whether figures are old-style is a
 * setting shared by all words, and a test that turns it on has to turn it off again.
 */
#include "engine/words/settle/numbers.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>

#include "engine/classify/character_codes.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// "I3.oo" has one clear figure against three doubtful ones, but two figures behind a point pass as
// cents. "2o" has one of each and neither mark nor unit, so it stays. "\xA3Ioo" has no clear
// figure at all: the sign of money before ones and zeros is enough, whereas "$so" would hold a 5.
TEST(Numbers, AreReadAsFigures) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    // The expected "\xA3" "100" is split because a hexadecimal escape takes all the hex digits
    // that follow, so the figures would become part of it.
    const char *read, *text;
  } kCases[] = {
      {"6S,336.", "65,336."},
      {"3Sp", "35p"},
      {"I3.oo", "13.00"},
      {"152.op", "152.0p"},
      {"188\xB0", "1880"},
      {"B12", "B12"},
      {"12S", "12S"},
      {"185-B", "185-B"},
      {"4a", "4a"},
      {"2o", "2o"},
      {"12.Sox", "12.Sox"},
      {"So", "So"},
      {"(12.So)", "(12.50)"},
      {"\xA3z5", "\xA3z5"},
      {"Sp", "Sp"},
      {"io\xBD", "10\xBD"},
      {"to\xBD", "to\xBD"},
      {"l\xBD", "1\xBD"},
      {"1od.", "10d."},
      {"1oth", "10th"},
      {"old", "old"},
      {"2nd", "2nd"},
      {"loth", "loth"},
      {"o1d", "o1d"},
      {"\xA3Ioo",
       "\xA3"
       "100"},
      {"Ioo", "Ioo"},
      {"$so", "$so"},
  };
  for (const auto& [read, text] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    ReadNumbers(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// An old-style 1 looks like an i that lost its dot, and a 0 like an o.
TEST(Numbers, BeginWithAnUndottedI) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetFiguresAreOldStyle(true);
  const std::string one = "i 890 1 890", zero = "o 900 0 646";
  for (const int pieces : {1, 2}) {
    // With one piece, the i is a clear 1 and the o a doubtful 0, which suffices before the unit s.
    // With two pieces the i has its dot and fits no figure, so the whole word stays. A single 1
    // before an s is never enough, or "is" would change.
    testkit::MadeWord sum({one, zero, "s 731", ". 748"}), is({one, "s 731", ". 748"});
    sum.letter(0).piece_count = is.letter(0).piece_count = static_cast<uint16_t>(pieces);
    ReadNumbers(*sum);
    ReadNumbers(*is);
    EXPECT_EQ(sum.Text(), pieces == 1 ? "10s." : "ios.");
    EXPECT_EQ(is.Text(), "is.");
  }
  // The expectations above don't end the test when they fail, so this line is reached. An ASSERT
  // would return early and leave the setting on for the tests that follow.
  SetFiguresAreOldStyle(false);
}

// "110" reads as no, a known word, but no n is of two pieces.
TEST(Numbers, BeginWithTwoOnesThatReadAsN) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetFiguresAreOldStyle(true);
  testkit::Font font({.font = testkit::InstalledFont("CMU Serif", "Roman"), .points = 11}, 300);
  for (const auto& [drawn, text] : {std::pair(U"II", "110,"), {U"n", "no,"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("no,");
    // The letter still reads as an n, and only its ink is exchanged. Two strokes give "11" from
    // one letter, so with the o there are two clear figures and a doubtful one; the drawn n gives
    // none.
    word.letter(0).glyph =
        testkit::GlyphFromImage(Worn(font.Draw(drawn, 3).ink, testkit::kCleanScan, 1));
    ReadNumbers(*word);
    EXPECT_EQ(word.Text(), text);
  }
  SetFiguresAreOldStyle(false);
}

// Brackets are higher than figures.
TEST(Numbers, AThinOneLooksLikeABracket) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [read, text] : {std::pair("20]3", "2013"), {"6]", "61"}, {"a]", "a]"}}) {
    for (const int below : {0, 8}) {
      testkit::MadeWord word = testkit::MadeWord::Of(read);
      for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        // The tolerance is a twelfth of the figure's height, so 8 is beyond it for figures less
        // than 96 high. Behind the a, no figure stands alongside, and the bracket stays at either
        // height.
        if (letter->Text() == "]") letter->box.bottom += below;
      }
      PreferOnesToBrackets(*word);
      EXPECT_EQ(word.Text(), below == 0 ? text : read);
    }
  }
}

// A ring is smaller than a zero, and an s than a 5.
TEST(Numbers, SmallSignsBehindThemStay) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const char* text : {"188\xB0", "196s"}) {
    testkit::MadeWord word = testkit::MadeWord::Of(text);
    Rect& sign = word.letter(3).box;
    // Only the top moves, which halves the height. A ring needs three fifths of the figure before
    // it to be a zero, and an s under seven eighths is a unit, not a 5.
    sign.top += sign.Height() / 2;
    ReadNumbers(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// Beside an old-style 1, a ring isn't much smaller.
TEST(Numbers, ARaisedRingIsNoZero) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("91\xB0");
  Rect &one = word.letter(1).box, &ring = word.letter(2).box;
  // Two thirds of the height would do for a zero, but the ring ends a quarter down the 1, above
  // its middle. The top is derived from the new bottom, so the bottom comes first.
  ring.bottom = one.top + one.Height() / 4;
  ring.top = ring.bottom - 2 * one.Height() / 3;
  ReadNumbers(*word);
  EXPECT_EQ(word.Text(), "91\xB0");
}

TEST(Numbers, ADateHasTwoSlashes) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // One clear slash vouches for the other, so "21}05/2018" is mended and "21}05}2018" isn't. The
  // year must have two or four figures, which rules out "3/41/2".
  const struct {
    const char *read, *text;
  } kCases[] = {{"21}05/2018", "21/05/2018"}, {"2/11]18", "2/11/18"},
                {"215/60", "215/60"},         {"2/1J2018", "2/1/2018"},
                {"07z02z2025", "07/02/2025"}, {"21}05}2018", "21}05}2018"},
                {"21/05", "21/05"},           {"1/2018", "1/2018"},
                {"3/41/2", "3/41/2"},         {"10/01!2023", "10/01/2023"}};
  for (const auto& [read, text] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    ReadSlashesOfDate(*word);
    EXPECT_EQ(word.Text(), text);
  }
  const std::string slash = "z 558 / 217";
  testkit::MadeWord word({"1 900", "9 900", slash, "1 900", "0 900", slash, "2 900", "5 900"});
  ReadSlashesOfDate(*word);
  EXPECT_EQ(word.Text(), "19/10/25");
}

// A raised 1 begins within the rows of the figures before it.
TEST(Numbers, WhatStandsAboveTheirRowsIsTheRestOfARule) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Raised by 90 percent, the stroke ends a tenth down the rows of the 0 before it, within the top
  // quarter, and is dropped. At 40 percent it reaches well below that.
  for (const auto& [percent, text] : {std::pair(90, "300.00"), {40, "300.001"}, {0, "300.001"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("300.001");
    Rect& stroke = word.letter(6).box;
    const int shift = stroke.Height() * percent / 100;
    stroke.top -= shift;
    stroke.bottom -= shift;
    DropRulesBesideNumber(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(Numbers, StrokesBelowThemAreOfADoubleLine) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("1,496.46111");
  // These are the three ones at the end. A dropped stroke never becomes the figure that the next
  // is compared with, so all three are measured against the 6.
  for (const int i : {8, 9, 10}) {
    Rect& stroke = word.letter(i).box;
    stroke.top += 40;
    stroke.bottom += 20;
  }
  DropRulesBesideNumber(*word);
  EXPECT_EQ(word.Text(), "1,496.46");
}

TEST(Numbers, WhatIsMuchHigherThanTheirFiguresIsARule) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [read, text] : {std::pair("|447", "447"),
                                   {"447l", "447"},
                                   {"|5|", "|5|"},
                                   {"[5|", "[5|"},
                                   {"|79", "|79"}}) {  // may be the 1 of a price
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      // At twice the height, a stroke exceeds the limit of one and a half figures. The tops stay
      // level, as for a 1 before raised pence, so "|79" is kept, while "|447" has one figure too
      // many for pence.
      if (!FirstReadingIs(letter, kDigit)) letter->box.bottom += letter->box.Height();
    }
    DropRulesBesideNumber(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
