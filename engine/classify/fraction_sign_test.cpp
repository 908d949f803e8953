#include "engine/classify/fraction_sign.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/worn_glyph.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

TEST(FractionSign, ItsFiguresTellWhichOneItIs) {
  std::vector<testkit::CharacterRow> rows;
  for (const int code : {kQuarter, kHalf, kThreeQuarters}) {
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
      letter.glyph = testkit::GlyphFromImage(
          Worn(font.Draw(std::u32string(1, printed), 3).ink, testkit::kOfficeScan, 1));
      letter.box = {0, 0, letter.glyph.width - 1, letter.glyph.height - 1};
      GuessInsertCode(letter, kQuarter, 400, kFromClassifier);
      ReadFractionSign(letter);
      EXPECT_EQ(letter.Text(), text) << family;
      LetterFreeContents(letter);
    }
  }
  WornGlyphNetsFree();
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
