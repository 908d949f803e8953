/*
 * Checks how SettleOrdinals tells raised letters from degree signs, and how it joins the two parts
 * of a numero sign. The tests with made words load a character set first, as the signs in it
 * decide what a raised letter may become. The last test draws a line and reads it from the page
 * instead.
 */
#include "engine/words/settle/ordinals.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/runtime/status.h"
#include "testkit/character_set_writer.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::CharacterRow;
using testkit::MadeWord;

class Ordinals : public testing::Test {
 protected:
  // The tests change the loaded characters and the code page, and neither may reach the next test.
  ~Ordinals() override {
    CharacterSetsFree();
    StatusInit();
  }

  // A ^ stands for a raised letter behind it.
  static std::string Settled(std::vector<std::string> letters) {
    std::vector<bool> are_raised;
    for (std::string& letter : letters) {
      are_raised.push_back(letter[0] == '^');
      // The bool is the number of characters to drop: "^o" becomes "o 700", and "n" becomes "n
      // 700".
      letter = letter.substr(are_raised.back()) + " 700";
    }
    MadeWord word(letters);
    for (size_t i = 0; i < letters.size(); ++i) {
      // Only the foot rises and the top stays. HasRaisedFoot asks for a rise of at least a third
      // of the letter's own height.
      if (are_raised[i]) word.letter(static_cast<int>(i)).box.bottom /= 2;
    }
    SettleOrdinals(*word);
    return word.Text();
  }

  std::vector<CharacterRow> characters_ = {{.code = 'n'},
                                           {.code = 'a'},
                                           {.code = 'o'},
                                           {.code = 'C', .char_class = kCapital},
                                           {.code = 'N', .char_class = kCapital},
                                           {.code = '2', .char_class = kDigit},
                                           {.code = '.', .char_class = kPunctuation},
                                           {.code = kDegreeSign, .char_class = kPunctuation}};
};

TEST_F(Ordinals, AreToldFromDegrees) {
  characters_.push_back({.code = kFeminineOrdinal, .char_class = kPunctuation});
  characters_.push_back({.code = kMasculineOrdinal, .char_class = kPunctuation});
  ASSERT_TRUE(testkit::LoadCharacters(characters_));
  EXPECT_EQ(Settled({"n", "\xB0"}), "n\xBA");
  EXPECT_EQ(Settled({"2", ".", "\xB0"}), "2.\xBA");
  EXPECT_EQ(Settled({"2", "^o"}), "2\xBA");
  EXPECT_EQ(Settled({"2", ".", "^a"}), "2.\xAA");
  EXPECT_EQ(Settled({"2", "\xB0", "C"}),
            "2\xB0"
            "C");
  // The n would do as an abbreviation, but this o isn't raised.
  EXPECT_EQ(Settled({"n", "o"}), "no");
}

TEST_F(Ordinals, OtherLanguagesHaveNone) {
  ASSERT_TRUE(testkit::LoadCharacters(characters_));
  // An n that begins the word gets the degree sign where the set has no ordinal. A 2 doesn't, so
  // its raised a stays a letter.
  EXPECT_EQ(Settled({"n", "^o"}), "n\xB0");
  EXPECT_EQ(Settled({"2", "^a"}), "2a");
}

TEST_F(Ordinals, ANumeroSignIsOneCharacter) {
  characters_.push_back({.code = kNumeroSign, .char_class = kStandsAlone});
  ASSERT_TRUE(testkit::LoadCharacters(characters_));
  StatusSet(StatusWord::kCodePage, kCyrillicCodePage);
  EXPECT_EQ(Settled({"N", "\xB0"}), "\xB9");
}

TEST(UnderlinedLetter, IsReadWithoutItsLine) {
  testkit::WordReader reader;
  const testkit::TextStyle style = {.font = testkit::InstalledFont("DejaVu Sans"), .points = 11};
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText("see N\u00BA 12 and N\u00BA 5", style)),
            "see N\u00B0 12 and N\u00B0 5\n");
}

}  // namespace
}  // namespace dorvane
