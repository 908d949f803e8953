/*
 * Checks the pass that tells apart the Cyrillic letters for i, n and p, from the choice of the
 * first reading down to the grid the net sees. The fixture loads a small character set and keeps
 * one letter, whose glyph a test sets once and then reads under several assumed readings. The last
 * test needs neither, as it calls the deslanting and the grid directly.
 */
#include "engine/classify/confusable_net.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/classify/character_set.h"
#include "testkit/data_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"

namespace dorvane {
namespace {

// In code page 1251.
constexpr int kI = 232, kN = 237, kP = 239;

class ConfusableLetters : public testing::Test {
 protected:
  void SetUp() override {
    testkit::DataWriter writer;
    const int codes[] = {'n', 'u', kI - 32, kN - 32, kP - 32, kI, kN, kP};
    writer.U8(2).U8(0).U8(0).U16(std::size(codes));
    for (const int code : codes) {
      writer.U16(code).U16(code).U16(0).U8(0).U16(0).U8(0).Text("", 15);
      writer.U16(0).U16(0).U16(0).U16(0).U32(kDefined | kSmallLetter).U8(0).U8(0).U8(0).U8(1);
    }
    testkit::DataStream stream(writer.bytes);
    ASSERT_EQ(CharsetSectionLoad(0, 1251, stream), 0);
  }
  void TearDown() override {
    LetterFreeContents(letter_);
    ConfusableNetFree();
    CharacterSetsFree();
  }

  // The first reading after the pass.
  int Read(int reading) {
    // The glyph stays while the guesses go, so each call starts from a single reading at 700.
    LetterFreeGuesses(letter_);
    GuessInsertCode(letter_, reading, 700, kFromClassifier);
    ConfusableLetterNet(letter_);
    return letter_.guesses->FirstCode();
  }

  Letter letter_;
};

TEST_F(ConfusableLetters, AreToldApartInOrdinaryPrint) {
  constexpr struct {
    char32_t character;
    int code;
  } kLetters[] = {{U'и', kI}, {U'н', kN}, {U'п', kP}};
  for (const char* family : {"Liberation Serif", "DejaVu Sans", "Lato"}) {
    for (const double points : {10, 12}) {
      testkit::Font font({.font = testkit::InstalledFont(family), .points = points}, 300);
      for (const auto& [character, code] : kLetters) {
        letter_.glyph =
            testkit::GlyphFromImage(font.Draw(std::u32string(1, character), 1).ink.Threshold());
        for (const int reading : {kI, kN, kP}) EXPECT_EQ(Read(reading), code) << family;
        // An n has no output among the three Cyrillic ones, so the pass returns before it runs the
        // net.
        EXPECT_EQ(Read('n'), 'n') << "not asked for";
      }
      // Here the net does run, but a winner among the Latin outputs ends the pass before any guess
      // changes.
      letter_.glyph = testkit::GlyphFromImage(font.Draw(U"n", 1).ink.Threshold());
      EXPECT_EQ(Read(kI), kI) << "a Latin letter is left alone";
    }
  }
}

TEST_F(ConfusableLetters, ComeInBothCasesTheSmallOneFirst) {
  testkit::Font font({.points = 12}, 300);
  letter_.glyph = testkit::GlyphFromImage(font.Draw(U"Н", 1).ink.Threshold());
  ASSERT_EQ(Read(kI - 32), kN);
  const Guess* small = letter_.guesses;
  const Guess* capital = small->next;
  EXPECT_EQ(capital->FirstCode(), kN - 32);
  EXPECT_EQ(capital->confidence, small->confidence - 15);
  EXPECT_EQ(capital->next->FirstCode(), kI - 32);
  // The old reading gets the mean of its 700 and the net's confidence, less 15 as a capital: with
  // 100 from the net, (100 + 700) / 2 - 15 = 385.
  EXPECT_LT(capital->next->confidence, 500);
}

TEST(ConfusableGlyph, StandsUpright) {
  // 24 columns over 16 rows is more than a column a row: height / shift would be 0, and
  // ConfusableDeslant then moves on by one column with every row.
  for (const int slant : {4, 24}) {  // columns, over 16 rows
    const int stroke = 30;
    ByteMap glyph(stroke + slant, 16);
    for (int y = 0; y < glyph.height; ++y) {
      std::fill_n(glyph.Row(y) + slant * (15 - y) / 15, stroke, uint8_t{1});
    }
    ConfusableDeslant(glyph);
    EXPECT_LE(glyph.width, slant < 16 ? stroke + 1 : stroke + slant);
    const NnValues cells = ConfusableGridInput(glyph);
    EXPECT_EQ(*std::max_element(cells.begin(), cells.end()), 512);
  }
}

}  // namespace
}  // namespace dorvane
