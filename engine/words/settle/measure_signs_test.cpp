/*
 * Checks how raised figures, ±, ÷ and µ are settled, at two levels. Some tests draw a page and
 * read it as a whole, so that a sign must come through all of recognition. The others make a word,
 * move its boxes or paint a glyph by hand, and call one settling function on it. These select
 * English through a reader first, though the word is never passed to it, as settling asks shared
 * state for the language. Paired cases often differ in one measure that lies on either side of a
 * limit.
 */
#include "engine/words/settle/measure_signs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// SettleRaisedFigures parts figures by a flag on the letter before them, not by a letter of its
// own. Written out as a space, it tells "5 25" from "525".
std::string TextWithBlanks(const WordChunk& word) {
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    text += letter->Text();
    if (letter->HasFlags(kBlankBehind)) text += ' ';
  }
  return text;
}

TEST(MeasureSigns, AreToldFromWhatLooksLikeThem) {
  testkit::WordReader reader;
  // The look-alikes matter as much as the signs: the + has no bar below it, the p of "keep" has
  // letters before it, and those of "pixel" and "pipes" have four behind, one more than a unit may
  // have.
  const std::string text = "keep at 20 ± 2 kg\n12 ÷ 4 + 6 is nine\n50 µg, pixel pipes";
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11})),
              text + '\n')
        << family;
  }
}

TEST(MeasureSigns, RaisedFiguresBehindUnitsArePowers) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char *read, *text;
    bool is_raised = true;
  } kCases[] = {{"m2", "m\xB2"}, {"km2.", "km\xB2."}, {"x3", "x\xB3"},    {"m2", "m2", false},
                {"m5", "m5"},    {"H2O", "H2O"},      {"note2", "note2"}, {"2", "2"}};
  for (const auto& [read, text, is_raised] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    // Moving the bottom alone leaves a smaller figure that ends halfway up. The lone "2" is moved
    // as well, but has no character before it to be raised behind, and the 2 of "H2O" is no power
    // as a letter follows.
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (is_raised && FirstReadingIs(letter, kDigit))
        letter->box.bottom -= letter->box.Height() / 2;
    }
    SettleRaisedFigures(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(MeasureSigns, RaisedFiguresAreNoPartOfTheNumberBeforeThem) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  // A single raised 2, 3 or stroke gets its sign; others, like the 5 of "1.10", get a blank.
  // Neither happens if the number is part of a code, if more than closing marks follow it, or for
  // a lone 0.
  const struct {
    const char *number, *raised, *behind, *text;
  } kCases[] = {{"1,104.7", "3", "", "1,104.7\xB3"},
                {"(471.1)", "3", ",", "(471.1)\xB3,"},
                {"1066", "l", ".", "1066\xB9."},
                {"1.10", "5", "", "1.10 5"},
                {"$4", ".99", "", "$4.99"},  // pence
                {"$4.", "99", "", "$4.99"},
                {"4.", "99", "", "4.99"},
                {"5", "25", "", "5 25"},
                {"1066", "12", ".", "1066 12."},
                {"$11", "10", "", "$11 10"},
                {"1", "\xB0\x39", "", "1 09"},  // an old-style zero
                {"$4.", "\xB0\x39", "", "$4.09"},
                {"51\xB0\x39", "", "'", "51\xB0\x39'"},
                {"25", "0", "", "250"},    // degrees
                {"5", "1", "/2", "51/2"},  // a fraction
                {"10-", "5", "", "10-5"},  // a power
                {"B1", "7", "", "B17"}};
  for (const auto& [number, raised, behind, text] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(std::string(number) + raised + behind);
    const int first = static_cast<int>(std::string_view(number).size());
    // Counts letters by bytes, as each character here is one. With nothing raised, the ring of
    // 51°9' must stay: the mark behind the 9 already rules out pence.
    for (int i = 0; raised[i] != 0; ++i) {
      Rect& box = word.letter(first + i).box;
      box.bottom -= box.Height() / 2;
    }
    SettleRaisedFigures(*word);
    EXPECT_EQ(TextWithBlanks(*word), text);
  }
}

// In a sentence, the point ends the number before its note.
TEST(MeasureSigns, PenceBesideTheFrameOfATagKeepTheirPoint) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // A frame has 12 * width < height: a neighbour 2 wide is one from a height of 25 up, one 6 wide
  // not before 73. Beside a frame the price stands apart and keeps its point; beside a letter 10
  // away it doesn't.
  for (const auto& [width, text] : {std::pair(2, "4.99"), {6, "4. 99"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("4.99"), next = testkit::MadeWord::Of("l");
    for (const int i : {2, 3}) word.letter(i).box.bottom /= 2;
    const int left = word->box.right + 10;
    next->box = {left, 0, left + width - 1, word->box.bottom};
    word->next = &*next;
    SettleRaisedFigures(*word);
    // The neighbour is declared last and so destroyed first; the link to it must be gone before
    // that.
    word->next = nullptr;
    EXPECT_EQ(TextWithBlanks(*word), text);
  }
}

// The 9 hangs below the line that the 1 stands on, unless both are of larger type than the line.
TEST(MeasureSigns, AnOldStyleOneIsNoNote) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Figures stand on the line only if the one before them is lower than twice the x-height: below
  // 40 in the first case, below 20 in the second, which the 9 exceeds.
  for (const auto& [x_height, text] : {std::pair(20, "91"), {10, "9\xB9"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("91");
    word.letter(1).box.bottom = 19;
    LineReferences& references = word.line().references;
    references.is_known = true;
    references.baseline = 19;
    references.x_height = x_height;
    SettleRaisedFigures(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// Both end far above the foot of the 7, as pence do.
TEST(MeasureSigns, OldStyleFiguresBehindOneThatHangsAreNoPence) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("760");
  word.letter(1).box.top = -7;
  for (const int i : {1, 2}) word.letter(i).box.bottom = 19;
  word.line().references = {.is_known = true, .baseline = 19, .x_height = 20};
  SettleRaisedFigures(*word);
  EXPECT_EQ(TextWithBlanks(*word), "760");
}

// The 4 of an old-style "€400" would hang below its sign, and its zeros seem to be raised.
TEST(MeasureSigns, PenceAreToldByTheFootOfTheSign) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // At 29 the sign ends beside the 4, which therefore doesn't hang, and the zeros are pence. At 19
  // the 4 hangs below it, and the line decides: the zeros end 1 above the baseline, and 8 * 1 is
  // within their height + 8.
  for (const auto& [foot, text] : {std::pair(29, "$4 00"), {19, "$400"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("$400");
    word.letter(0).box.bottom = foot;
    for (const int i : {2, 3}) word.letter(i).box.bottom = 18;
    word.line().references = {.is_known = true, .baseline = 19, .x_height = 20};
    SettleRaisedFigures(*word);
    EXPECT_EQ(TextWithBlanks(*word), text);
  }
}

// Small print runs together, and then no classifier knows it at all.
TEST(MeasureSigns, ThePlusMayTouchItsBar) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("± 2 degrees", {.points = 11});
  const Rect& sign = page.chars[0].box;
  // Draws the stem on down to the bar, so that the white row between them is lost and the sign's
  // rows read ".-.-" instead of ".-. -".
  page.image.Fill({sign.MiddleX() - 1, sign.MiddleY(), sign.MiddleX() + 1, sign.bottom});
  EXPECT_EQ(reader.ReadTrueLines(page), "± 2 degrees\n");
}

// The serif at the top of an old-style 1 may be uneven.
TEST(MeasureSigns, APlusHasAnArmAboveItsBar) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Of 16 rows, a bar in the first two counts as a serif, as 8 * 1 < 16. The stem above it is then
  // forgotten, which leaves "-.-". An arm in row 5 is kept, for ".-.-".
  for (const auto& [arm, text] : {std::pair(1, "1"), {5, "\xB1"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of("1");
    constexpr int kWidth = 12, kHeight = 16;
    Letter& letter = word.letter(0);
    // The box must fit the glyph, as the shape is measured by it: 3 * 12 is no less than 2 * 16,
    // so the letter isn't passed over as narrow.
    letter.box = {0, 0, kWidth - 1, kHeight - 1};
    letter.glyph.Reset(kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y) {
      const int reach = y == arm || y == kHeight - 1 ? kWidth / 2 : 1;
      std::fill_n(letter.glyph.Row(y) + kWidth / 2 - reach, 2 * reach, 1);
    }
    SettlePlusMinus(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// Its bowl may have lost the top.
TEST(MeasureSigns, AWornPWithinAWordIsNoMicro) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("Fishponds 13", {.points = 11});
  const Rect& p = page.chars[4].box;
  // Clears the columns that IsOpenAtTop looks at, so the p passes for a µ by its ink. The h before
  // it and the four letters behind it must each rule that out.
  page.image.Fill({p.left + p.Width() * 2 / 5, p.top, p.left + p.Width() / 2 + 1, p.MiddleY()},
                  false);
  EXPECT_EQ(reader.ReadTrueLines(page), "Fishponds 13\n");
}

}  // namespace
}  // namespace dorvane
