/*
 * Draws words in a real font, wears them like a scan and hands them to NotePageStrokes with
 * readings of the test's choosing, so that ink and reading can disagree. Most tests first read
 * words whose neighbours prove their strokes, then a doubtful one, and compare what
 * SettlePageStrokes makes of it. Noted strokes outlive Read, so a test with several pages resets
 * between them.
 */
#include "engine/classify/page_strokes.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/settled_text.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

class PageStrokes : public testing::Test {
 protected:
  void SetUp() override {
    std::vector<testkit::CharacterRow> rows = {{.code = '.', .char_class = kPunctuation}};
    for (int code = '0'; code <= '9'; ++code) rows.push_back({.code = code, .char_class = kDigit});
    for (int code = 'A'; code <= 'Z'; ++code) {
      rows.push_back({.code = code, .char_class = kCapital});
      rows.push_back({.code = code + 'a' - 'A', .char_class = kSmallLetter});
    }
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }
  void TearDown() override {
    PageStrokesReset();
    CharacterSetsFree();
  }

  // Both texts must have the same length and at least one character, since a printed letter takes
  // the reading at its own index.
  void Read(std::string_view printed, std::string_view readings, bool is_known) {
    testkit::Font font({.font = testkit::InstalledFont(family_), .points = 10}, 300);
    std::vector<Letter> letters(printed.size());
    for (size_t i = 0; i < printed.size(); ++i) {
      const std::u32string character(1, static_cast<char32_t>(printed[i]));
      const testkit::GreyImage ink = font.Draw(character, 3).ink;
      // The seed grows with every letter, so copies of a character are worn from different seeds,
      // and their boxes start at different columns.
      letters[i].glyph = testkit::GlyphFromImage(Worn(ink, testkit::kOfficeScan, ++seed_));
      const ByteMap& glyph = letters[i].glyph;
      letters[i].box = {seed_, 0, seed_ + glyph.width - 1, glyph.height - 1};
      letters[i].piece_count = 1;
      GuessInsertCode(letters[i], readings[i], 700, kFromClassifier);
      if (i > 0) letters[i - 1].next = &letters[i];
    }
    TextLineRec line;
    line.references.level.slope = slope_;
    WordChunk word;
    word.line = &line;
    word.letters = &letters[0];
    if (is_known) word.flags = kMatchedLexicon;
    NotePageStrokes(word);
    // The vector owns the letters, so the word lets go of them before their contents are freed.
    word.letters = nullptr;
    for (Letter& letter : letters) LetterFreeContents(letter);
  }

  static std::string Settled() { return testkit::SettledText(SettlePageStrokes()); }

  const char* family_ = "Liberation Serif";
  int seed_ = 0;
  double slope_ = 0;
};

TEST_F(PageStrokes, AreReadAsThoseThatTheirNeighboursProve) {
  // The known reading "Ill" stands here twice: printed as "III" it changes, printed as "Ill" it
  // stays. So the ink must decide, not the lexicon.
  const struct {
    const char *printed, *read;
    bool is_known;
    const char* settled;
  } kCases[] = {
      {"1.", "I.", true, "I is 1\n"},
      {"1.", "1.", false, ""},
      {"II", "11", false, "1 is I\n1 is I\n"},
      {"III", "Ill", true, "l is I\nl is I\n"},
      {"Ill", "Ill", true, ""},
      {"I5", "15", false, "1 is I\n"},
      {"15", "15", false, ""},
      {"Ilford", "llford", false, "l is I\n"},
      {"ICI", "IC1", false, "1 is I\n"},
  };
  for (const auto& [printed, read, is_known, settled] : kCases) {
    // Four rounds prove four 1s, four I's and eight l's, as "all" has two.
    for (int i = 0; i < 4; ++i) {
      Read("1985", "1985", false);
      Read("It", "It", true);
      Read("all", "all", true);
    }
    Read(printed, read, is_known);
    EXPECT_EQ(Settled(), settled) << printed;
    PageStrokesReset();
  }
}

// No word of this page proves an I, so the stroke behind the A is weighed between 1 and l.
TEST_F(PageStrokes, TellRoadsFromNames) {
  family_ = "Liberation Sans";
  for (const auto& [printed, settled] : {std::pair("A1", "l is 1\n"), {"Al", ""}}) {
    for (int i = 0; i < 4; ++i) {
      Read("1985", "1985", false);
      Read("all", "all", true);
    }
    Read(printed, "Al", true);
    EXPECT_EQ(Settled(), settled) << printed;
    PageStrokesReset();
  }
}

// The text has the boxes of the page, while a skewed line is read as if it ran level.
TEST_F(PageStrokes, AreFoundOnTheSkewedPage) {
  for (int i = 0; i < 4; ++i) {
    Read("1985", "1985", false);
    Read("It", "It", true);
  }
  slope_ = 1;
  Read("1", "I", true);
  const EngineVector<SettledCharacter> settled = SettlePageStrokes();
  ASSERT_EQ(settled.size(), 1U);
  // Read gives every box a top of 0. Four rounds of six letters came before, so this box starts at
  // column 25, and at slope 1 its top moves up by its middle column.
  EXPECT_EQ(settled[0].box.top, -settled[0].box.MiddleX());
}

TEST_F(PageStrokes, StayWhereThePageHasNoOthers) {
  for (int i = 0; i < 4; ++i) Read("1985", "1985", false);
  Read("1.", "I.", true);
  EXPECT_EQ(Settled(), "");
}

}  // namespace
}  // namespace dorvane
