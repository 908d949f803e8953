/*
 * Gives printed fractions a first guess, mostly a wrong one, and checks what the reading of their
 * figures makes of it. One test prints signs with fonts, the other builds a fraction row by row
 * from two figures and a level bar. Characters are loaded before any letter is read. A letter's
 * contents are freed after each case, the nets and character sets once at the end.
 */
#include "engine/classify/fraction_sign.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/worn_glyph.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/printed_letters.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

TEST(FractionSign, ItsFiguresTellWhichOneItIs) {
  std::vector<testkit::CharacterRow> rows;
  for (const int code : {kQuarter, kHalf, kThreeQuarters}) {
    // The eighths get no row, so they have to come out as plain text of three characters.
    rows.push_back({.code = code, .char_class = kAfterDigit});
  }
  ASSERT_TRUE(testkit::LoadCharacters(rows));
  const struct {
    char32_t printed;
    std::string text;
  } kCases[] = {{U'½', "\xBD"}, {U'¼', "\xBC"}, {U'¾', "\xBE"}, {U'⅛', "1/8"}, {U'⅞', "7/8"}};
  for (const char* family : {"Liberation Serif", "Caladea", "Lato"}) {
    testkit::Font font({.font = testkit::InstalledFont(family), .points = 11}, 300);
    for (const auto& [printed, text] : kCases) {
      Letter letter;
      testkit::PrintLetter(letter, printed, font, 1);
      // All start as ¼, so that for four of the five prints only the figures can lead to the
      // expected text.
      GuessInsertCode(letter, kQuarter, 400, kFromClassifier);
      ReadFractionSign(letter);
      EXPECT_EQ(letter.Text(), text) << family;
      LetterFreeContents(letter);
    }
  }
  WornGlyphNetsFree();
  CharacterSetsFree();
}

// The figures of formulas stand above each other, and may touch their bar.
TEST(FractionSign, ItsBarMayBeLevel) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = kHalf, .char_class = kAfterDigit},
                                       {.code = kThreeQuarters, .char_class = kAfterDigit},
                                       {.code = '6'}}));
  // The last three keep their 6: there's no sign for 5 over 2, the zone allows nothing but a 6, or
  // the bar is missing.
  const struct {
    const char32_t *above, *below;
    int gap;  // rows between the bar and the lower figure
    bool has_bar;
    std::string text;
    std::string_view allowed = {};  // by the zone; empty: all
  } kCases[] = {{U"1", U"2", 3, true, "\xBD"},   {U"1", U"2", 0, true, "\xBD"},
                {U"3", U"4", 3, true, "\xBE"},   {U"5", U"2", 3, true, "6"},
                {U"3", U"4", 3, true, "6", "6"}, {U"1", U"2", 3, false, "6"}};
  testkit::Font font({.font = testkit::InstalledFont("CMU Serif"), .points = 7}, 300);
  for (const auto& [above, below, gap, has_bar, text, allowed] : kCases) {
    // Selected anew for each case, or the limit to "6" would carry over into the next one.
    CharacterSetSelect(0, allowed);
    const auto draw = [&font](const char32_t* figure) {
      return testkit::GlyphFromImage(Worn(font.Draw(figure, 3).ink, testkit::kCleanScan, 1));
    };
    const ByteMap upper = draw(above), lower = draw(below);
    constexpr int kBar = 2, kMargin = 2;
    const int width = std::max(upper.width, lower.width) + 2 * kMargin;
    Letter letter;
    // From the top: the upper figure, 3 rows, the bar, `gap` rows and the lower figure. With a gap
    // of 0 the lower figure follows the bar at once.
    letter.glyph.Reset(width, upper.height + kBar + gap + 3 + lower.height);
    const auto put = [&letter](const ByteMap& figure, int top) {
      for (int y = 0; y < figure.height; ++y) {
        std::copy_n(figure.Row(y), figure.width, letter.glyph.Row(top + y) + kMargin);
      }
    };
    put(upper, 0);
    // Fills both rows of the bar as one stretch, which needs rows that follow each other without
    // padding.
    if (has_bar) std::fill_n(letter.glyph.Row(upper.height + 3), kBar * width, 1);
    put(lower, letter.glyph.height - lower.height);
    letter.box = {0, 0, width - 1, letter.glyph.height - 1};
    constexpr int kDoubtful = 200;
    GuessInsertCode(letter, '6', kDoubtful, kFromClassifier);
    ReadStackedFraction(letter);
    EXPECT_EQ(letter.Text(), text) << gap;
    // A fraction has to bring its own confidence, while a letter that stays a 6 keeps exactly its
    // 200.
    EXPECT_EQ(LetterTopConfidence(&letter) == kDoubtful, text == "6") << gap;
    LetterFreeContents(letter);
  }
  WornGlyphNetsFree();
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
