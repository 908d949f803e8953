/*
 * Draws I's in place of old-style ones, and real n, u and m, and checks what OldStyleOnesIn makes
 * of their ink. Each case gives the letter one reading, as a classifier would, and says whether it
 * stands in a number. One glyph has its right half lowered, so that its bars are no longer level.
 */
#include "engine/words/settle/old_style_ones.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/classify/character_codes.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// As a tilted page has it: what stands in the right half is a row lower.
void LowerRightHalf(ByteMap& glyph) {
  const ByteMap level = glyph;
  glyph.Reset(level.width, level.height + 1);
  // For a width of 5, columns 0 to 2 stay where they are and 3 and 4 go down a row, which is why
  // the map gets one row more.
  for (int y = 0; y < level.height; ++y) {
    for (int x = 0; x < level.width; ++x) {
      glyph.Row(2 * x < level.width ? y : y + 1)[x] |= level.Row(y)[x];
    }
  }
}

// They look like an I, only lower.
TEST(OldStyleOnes, AreToldFromTheLettersThatTheyLookLike) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // OldStyleOnesIn answers with an empty string while this is off.
  SetFiguresAreOldStyle(true);
  const struct {
    const char32_t* drawn;
    double tracking;
    const char* read;
    bool stands_in_number;
    const char* ones;
    const char* style = "Roman";
    const char* family = "CMU Serif";
    bool is_tilted = false;
  } kCases[] = {
      {U"II", 0, "n", false, "11"},
      {U"II", 0, "u", true, "11"},
      {U"III", 0, "m", false, "111"},
      {U"II", -0.6, "n", true, "11"},
      {U"II", -0.6, "n", false, ""},
      {U"n", 0, "n", true, ""},
      {U"u", 0, "u", true, ""},
      {U"m", 0, "m", true, ""},
      {U"II", 1, "n", false, "11", "Italic"},
      {U"II", 0, "n", false, "11", "Roman", "CMU Serif", true},
      {U"III", 0, "m", false, "111", "Medium", "CMU Sans Serif"},
  };
  // With a tracking of -0.6 the two bars touch, no white column parts them, and only
  // stands_in_number lets them count.
  for (const auto& [drawn, tracking, read, stands_in_number, ones, style, family, is_tilted] :
       kCases) {
    const double points = is_tilted ? 7 : 11;  // a row matters most in small type
    testkit::Font font(
        {.font = testkit::InstalledFont(family, style), .points = points, .tracking = tracking},
        300);
    Letter letter;
    letter.glyph = testkit::GlyphFromImage(Worn(font.Draw(drawn, 3).ink, testkit::kCleanScan, 1));
    if (is_tilted) LowerRightHalf(letter.glyph);
    GuessInsert(letter, read, nullptr, 500, kFromClassifier);
    EXPECT_EQ(OldStyleOnesIn(letter, stands_in_number), ones) << read << ' ' << tracking;
    LetterFreeContents(letter);
  }
  SetFiguresAreOldStyle(false);
}

}  // namespace
}  // namespace dorvane
