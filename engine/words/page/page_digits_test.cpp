/*
 * Prints digits in real fonts, wears their ink and notes them with readings that the test chooses,
 * so that what is printed and what is read can differ. Read() adds a word to notes that all calls
 * share, and Settled() runs the judge over them and lists what it changed, so it comes last. Type,
 * wear, slant and confidence are members, to be set before the words they apply to.
 */
#include "engine/words/page/page_digits.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/reading_state.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

class PageDigits : public testing::Test {
 protected:
  void SetUp() override {
    std::vector<testkit::CharacterRow> rows = {{.code = '$', .char_class = kPunctuation},
                                               {.code = 0x80, .char_class = kPunctuation},
                                               {.code = '|', .char_class = kPunctuation},
                                               {.code = '%', .char_class = kPunctuation}};
    for (int code = '0'; code <= '9'; ++code) rows.push_back({.code = code, .char_class = kDigit});
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }
  void TearDown() override {
    ReadingState::ForgetAll();
    WornGlyphNetsFree();
    CharacterSetsFree();
  }

  // Each character printed is read as the one at the same place in the readings, so these must be
  // at least as long, and neither may be empty.
  void Read(std::u32string_view printed, std::string_view readings) {
    testkit::Font font(
        {.font = testkit::InstalledFont(family_), .points = points_, .slant = slant_}, 150);
    std::vector<Letter> letters(printed.size());
    for (size_t i = 0; i < printed.size(); ++i) {
      const testkit::GreyImage ink = font.Draw(printed.substr(i, 1), 3).ink;
      letters[i].glyph = testkit::GlyphFromImage(Worn(ink, *wear_, ++seed_));
      const ByteMap& glyph = letters[i].glyph;
      // The seed is also the left edge, so Settled() names a digit by its place in the order of
      // printing, from 1 on. That the boxes overlap doesn't matter here.
      letters[i].box = {seed_, 0, seed_ + glyph.width - 1, glyph.height - 1};
      GuessInsertCode(letters[i], readings[i], confidence_, kFromClassifier);
      if (i > 0) letters[i - 1].next = &letters[i];
    }
    WordChunk word;
    word.letters = &letters[0];
    NotePageWord(word);
    // The letters belong to the vector, so the word gives them up before it ends.
    word.letters = nullptr;
    for (Letter& letter : letters) LetterFreeContents(letter);
  }

  // What was read and what it is, and where.
  static std::string Settled() {
    std::string text;
    SettlePageDigits(NotedWords());
    for (const SettledCharacter& digit : NotedWords().settled) {
      text += std::to_string(digit.box.left) + ": " + digit.reading + " is " + digit.meant + "\n";
    }
    return text;
  }

  const char* family_ = "Liberation Mono";
  double points_ = 11;
  const testkit::Wear* wear_ = &testkit::kRibbon;
  // Below the 750 from which a digit is sure, so digits are doubtful unless a test raises it.
  int confidence_ = 250;
  double slant_ = 0;
  int seed_ = 0;
};

TEST_F(PageDigits, ReadAsThoseThatLookAlike) {
  for (int i = 0; i < 20; ++i) Read(U"35", "35");
  // Forty digits come before, so the two 3s of this word are at 41 and 44, and the 5s between them
  // must stay.
  Read(U"3553", "$555");
  EXPECT_EQ(Settled(), "41: $ is 3\n44: 5 is 3\n");
}

TEST_F(PageDigits, ASignThatCannotStandInANumberIsLost) {
  for (int i = 0; i < 20; ++i) Read(U"12", "12");
  Read(U"121", "1|1");
  Read(U"121", "12%");  // a percent sign can
  EXPECT_EQ(Settled(), "42: | is 2\n");
}

TEST_F(PageDigits, FewOfAKindStayAsTheyAre) {
  for (int i = 0; i < 20; ++i) Read(U"88", "88");
  // Two 6s are fewer than the ten it takes before a digit may be read as another. The $ isn't
  // covered by that rule, as it is no figure.
  Read(U"$668", "$668");
  EXPECT_EQ(Settled(), "");
}

TEST_F(PageDigits, ClearOnesStayAsTheyAre) {
  confidence_ = 850;
  for (int i = 0; i < 20; ++i) Read(U"27", "21");
  EXPECT_EQ(Settled(), "");
}

TEST_F(PageDigits, ADoubtfulOneOfACleanPageIsWhatSureOnesShow) {
  wear_ = &testkit::kCleanScan;
  confidence_ = 850;
  // With the four below these make 204, so two misread ones still leave the page clean (100 * 2 <=
  // 204), and there only doubtful digits are compared.
  for (int i = 0; i < 100; ++i) Read(U"56", "56");
  confidence_ = 650;
  Read(U"5", "5");
  Read(U"6", "5");
  Read(U"6", "8");
  Read(U"8", "8");  // the page shows no other to compare it with
  EXPECT_EQ(Settled(), "202: 5 is 6\n203: 8 is 6\n");
}

// A slanted 1 is much like an upright 7.
TEST_F(PageDigits, SlantedOnesAndSevensAreToldApart) {
  slant_ = 0.25;
  for (const char* family : {"Liberation Mono", "Liberation Sans", "DejaVu Sans"}) {
    family_ = family;
    for (int i = 0; i < 20; ++i) Read(U"217", "217");
  }
  // Still in the last font of the loop, so the swapped pair has twenty words of its own type to be
  // compared with.
  Read(U"17", "71");
  EXPECT_EQ(Settled(), "181: 7 is 1\n182: 1 is 7\n");
}

// The ones of some types look like sevens, and there may be ones of others beside them.
TEST_F(PageDigits, OnesMayBeOfTwoTypes) {
  confidence_ = 850;
  for (int i = 0; i < 10; ++i) Read(U"11", "11");
  points_ = 14;
  for (int i = 0; i < 20; ++i) {
    // Just sure enough: only what is below 750 is doubtful.
    confidence_ = i < 5 ? 750 : 850;
    Read(U"7222", "1222");
  }
  EXPECT_EQ(Settled(), "");
}

// The others of its kind are in another type, and look less like it than some 8 does.
TEST_F(PageDigits, OneInATypeOfItsOwnStaysAsItIs) {
  wear_ = &testkit::kCleanScan;
  for (int i = 0; i < 20; ++i) Read(U"38", i < 2 ? "$8" : "38");
  family_ = "Liberation Sans";
  for (int i = 0; i < 3; ++i) Read(U"88", "88");
  Read(U"3", "3");
  EXPECT_EQ(Settled(), "1: $ is 3\n3: $ is 3\n");
}

// The page has others that are read as it is, but in another type. In its own there are only 3s.
TEST_F(PageDigits, ADoubtfulOneThatShowsWhatItIsStays) {
  wear_ = &testkit::kCleanScan;
  points_ = 9;
  confidence_ = 850;
  family_ = "DejaVu Sans";
  for (int i = 0; i < 100; ++i) Read(U"38", "38");
  family_ = "Liberation Mono";
  // As many as NearestLetters holds, so these 3s alone could fill the list of the 8 below.
  for (int i = 0; i < 5; ++i) Read(U"3", "3");
  confidence_ = 650;
  Read(U"8", "8");
  EXPECT_EQ(Settled(), "");
}

}  // namespace
}  // namespace dorvane
