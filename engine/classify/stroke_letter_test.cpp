/*
 * Checks the stroke rules on letters drawn as text. The first test asks StrokeLetterAnswer for
 * what an outline rules out, and the fixture runs CheckStrokeLetter and compares the whole list of
 * readings with its confidences. The others call one correction each, on drawings that differ in
 * the one feature that decides: height, foot, dot, bar or width. Each test loads the characters it
 * needs and frees them at the end.
 */
#include "engine/classify/stroke_letter.h"

#include <gtest/gtest.h>

#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;
using Art = std::vector<std::string>;

// Sixteen rows with ink in columns 2 to 4. The stem is fitted to rows 5 to 9, and four rows each
// count as top and bottom.
const Art kPlainStem(16, "..###..");

// The stem with other first and last rows.
Art Stem(const Art& top, const Art& bottom) {
  // Top and bottom are written over the copy, so the height stays 16. Neither may have more rows
  // than that.
  Art art = kPlainStem;
  std::copy(top.begin(), top.end(), art.begin());
  std::copy(bottom.begin(), bottom.end(), art.end() - static_cast<ptrdiff_t>(bottom.size()));
  return art;
}

const Art kFlag = {"..###..", "#####..", "#####.."};  // of a 1
// Reach 2 pixels beyond the stem on both sides. At top and bottom together they give four equal
// protrusions and the key 01111.
const Art kSerifs = {"#######", "#######"};

TEST(StrokeLetter, TheOutlineRulesCharactersOut) {
  struct Case {
    const char* what;
    Art art;
    std::optional<std::string_view> answer;
  };
  Art slanted, bent;
  for (int row = 0; row < 16; ++row) {
    std::string line(9, '.');
    // Moves left by one column every three rows. In rows 5 to 9 the left side goes from 4 to 2,
    // too far for an upright stem, so the sloped fit is what finds it.
    slanted.push_back(line.replace(static_cast<size_t>(5 - row / 3), 3, "###"));
    line.assign(30, '.');
    // Jumps between columns 2 and 20 from row to row. The fitted line runs midway, no row lies on
    // it, and so there is no stem.
    bent.push_back(line.replace(static_cast<size_t>(row % 2 != 0 ? 20 : 2), 3, "###"));
  }
  const Case cases[] = {
      {"a bare stem is no 1", kPlainStem, "1"},
      {"a flag is no I", Stem(kFlag, {}), "I"},
      {"serifs all round", Stem(kSerifs, kSerifs), "l1i"},
      {"flag and foot", Stem(kFlag, kSerifs), "I"},
      {"a hook to the right says nothing", Stem({"..#####", "..#####"}, {}), ""},
      {"slanted", slanted, "1"},
      {"no stem", bent, std::nullopt},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(StrokeLetterAnswer(DrawnLetter(test.art, 40, 7).letter), test.answer) << test.what;
  }
}

class StrokeReadings : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(testkit::LoadCharacters({{.code = 'l'},
                                         {.code = 'i'},
                                         {.code = 'j'},
                                         {.code = 'I', .char_class = kCapital},
                                         {.code = '1', .char_class = kDigit}}));
  }
  // The character sets outlive a test unless they are freed, and the next one loads its own.
  void TearDown() override { CharacterSetsFree(); }

  static std::string Decide(const Art& art, const std::vector<std::pair<const char*, int>>& guesses,
                            bool without_lexicons = false) {
    DrawnLetter drawn(art);
    for (const auto& [text, confidence] : guesses) {
      GuessInsert(drawn.letter, text, nullptr, confidence, 1);
    }
    // Everything is inserted before the check, since it shares out the confidences that are there
    // and makes no reading of its own.
    CheckStrokeLetter(drawn.letter, without_lexicons);
    return drawn.Readings();
  }
};

TEST_F(StrokeReadings, TakeTheirPlacesByTheShape) {
  EXPECT_EQ(Decide(kPlainStem, {{"1", 900}, {"j", 850}, {"l", 800}, {"I", 700}}),
            "l 900, j 850, I 800, 1 700");
  EXPECT_EQ(Decide(kPlainStem, {{"I", 800}, {"l", 790}, {"1", 300}}, true), "l 790, I 720, 1 300")
      << "without lexicons an I loses a tenth";
  // The flag removes the I, and its 900 goes with it: the 1 keeps 800.
  EXPECT_EQ(Decide(Stem(kFlag, {}), {{"I", 900}, {"1", 800}}), "1 800");
  EXPECT_EQ(Decide(Stem(kSerifs, kSerifs), {{"i", 900}, {"l", 800}, {"I", 700}}),
            "I 900, i 800, l 700");
  // Without a stroke character among the guesses the list stays as it was.
  EXPECT_EQ(Decide(kPlainStem, {{"j", 900}}), "j 900");

  // The check asks only for 1 and I, so it still works when the set is narrowed to these two.
  CharacterSetSelect(0, "1I");
  EXPECT_EQ(Decide(Stem(kFlag, {}), {{"I", 900}, {"1", 800}}), "1 800") << "codes have no l";
}

// In some fonts it has the flag of a 1, and so has the l.
TEST(StrokeLetter, ADotlessIIsAsHighAsAnX) {
  // All drawings have 16 rows. Against an x of 16 they are as low as an x, against one of 12 they
  // are higher (128 > 108). A reading added by the function gets 801, one more than the 800 that
  // was there.
  const struct {
    int unicode, x_height;
    Art art;
    const char *read, *readings;
  } kCases[] = {
      {0x131, 16, Stem(kFlag, {}), "]", "\xFD 801, ] 800"},
      {0x131, 12, Stem(kFlag, {}), "]", "l 801, ] 800"},
      {0x131, 12, Stem(kFlag, {}), "\xFD", "l 801, \xFD 800"},
      {0x131, 16, Stem(kFlag, kFlag), "]", "] 800"},
      {0xFD, 16, Stem(kFlag, {}), "]", "] 800"},  // an ý
  };
  for (const auto& [unicode, x_height, art, read, readings] : kCases) {
    // Loaded anew for each case, because the character behind code 0xFD changes with it.
    ASSERT_TRUE(testkit::LoadCharacters({{.code = 'l'},
                                         {.code = ']', .char_class = kPunctuation},
                                         {.code = 0xFD, .unicode = unicode}}));
    DrawnLetter drawn(art);
    GuessInsert(drawn.letter, read, nullptr, 800, 1);
    ReadFootlessStem(drawn.letter, x_height);
    EXPECT_EQ(drawn.Readings(), readings) << unicode << ' ' << x_height;
    CharacterSetsFree();
  }
}

TEST(StrokeLetter, ADotMayTouchItsStem) {
  ASSERT_TRUE(testkit::LoadCharacters(
      {{.code = 'i'}, {.code = 'j'}, {.code = 'l'}, {.code = 'I'}, {.code = 'J'}, {.code = 'f'}}));
  // The dot is 4 pixels wide and the stem 3, so a joining row of one pixel counts as a waist (2 <=
  // 3), while a row of 3 is too wide for one (6 > 3, and 12 > 9).
  const Art dot(3, ".####."), serif(3, "#####."), stem(14, "..###.");
  const auto joined = [&stem](Art art, const char* between) {
    art.push_back(between);
    art.insert(art.end(), stem.begin(), stem.end());
    return art;
  };
  // The waist of 3 under a dot of 5 is shallow (6 > 5, but 12 <= 15), so the flag below has to
  // decide. It reaches column 0, left of the dot at column 1; without it the letter stays an l.
  Art heavy = {".#####.", ".#####.", "..###..", "#######"}, no_flag = heavy;
  no_flag.back() = ".#####.";
  for (Art* art : {&heavy, &no_flag}) art->insert(art->end(), 13, ".#####.");
  // An l has its flag at the top, and what sticks out below is a ragged edge.
  Art ragged = {".#####.", ".######", "..#####", "...####", "...###.", "...###.", "..#####"};
  ragged.insert(ragged.end(), 2, "..#####");
  ragged.insert(ragged.end(), 10, "...####");
  const struct {
    Art art;
    const char *read, *text;
  } kCases[] = {{heavy, "l", "i"},
                {no_flag, "l", "l"},
                {ragged, "l", "l"},
                {joined(dot, "......"), "l", "i"},
                {joined(dot, "...#.."), "I", "i"},
                {joined(dot, "...#.."), "J", "j"},
                {joined(serif, "..###."), "I", "I"},
                {joined(dot, "...#.."), "f", "f"}};
  for (const auto& [art, read, text] : kCases) {
    DrawnLetter drawn(art);
    GuessInsert(drawn.letter, read, nullptr, 700, 1);
    ReadDottedStem(drawn.letter);
    EXPECT_EQ(drawn.letter.Text(), text) << read << ' ' << art[3];
  }
  CharacterSetsFree();
}

// In heavy italics it looks like an i of one piece.
TEST(StrokeLetter, ATHasNoDot) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 'i'}, {.code = 't'}}));
  // Dot and stem are equally wide here, so only the row between them tells the letters apart.
  const Art dot(3, ".####."), stem(14, ".####.");
  Art i = dot, t = dot;
  i.push_back("...#..");
  // The bar is wider than the stem, so no row near the top is narrower than it and HasDot finds no
  // waist.
  t.push_back("######");
  const StyleMarks italic = {.italic = kMarkYes}, upright = {.italic = kMarkNo};
  const struct {
    Art art;
    const StyleMarks& style;
    const char* text;
  } kCases[] = {{t, italic, "t"}, {i, italic, "i"}, {t, upright, "i"}};
  for (const auto& [art, style, text] : kCases) {
    Art whole = art;
    whole.insert(whole.end(), stem.begin(), stem.end());
    DrawnLetter drawn(whole);
    GuessInsert(drawn.letter, "i", &style, 700, 1);
    // The t stands behind the i, but must be there: ReadDotlessT prefers one reading to another
    // and inserts none.
    GuessInsert(drawn.letter, "t", &style, 500, 1);
    ReadDotlessT(drawn.letter);
    EXPECT_EQ(drawn.letter.Text(), text) << art.back();
  }
  CharacterSetsFree();
}

TEST(StrokeLetter, AnLMayTurnToTheRightAtItsFoot) {
  ASSERT_TRUE(testkit::LoadCharacters({{.code = 'l'}, {.code = 't'}, {.code = 'L'}}));
  const Art stem(21, "###...."), foot = {"#######"}, bar(3, "#######");
  Art with_foot = stem, with_bar = stem, wide;
  with_foot.back() = foot[0];
  with_bar.back() = foot[0];
  // The bar covers rows 6 to 8, within rows 2 to 13, whose widths ReadCurvedL compares.
  std::copy(bar.begin(), bar.end(), with_bar.begin() + 6);
  // Three more columns make the letter 10 wide. Its stem is as even as before, so the width alone
  // keeps the L.
  for (const std::string& row : with_foot) wide.push_back(row + (row == foot[0] ? "###" : "..."));
  const struct {
    const Art& art;
    const char *read, *text;
  } kCases[] = {
      {with_foot, "L", "l"}, {with_foot, "t", "l"}, {with_bar, "t", "t"}, {wide, "L", "L"}};
  for (const auto& [art, read, text] : kCases) {
    DrawnLetter drawn(art);
    GuessInsert(drawn.letter, read, nullptr, 700, 1);
    // The l has to be among the guesses, as ReadCurvedL only moves it to the front.
    GuessInsert(drawn.letter, "l", nullptr, 500, 1);
    ReadCurvedL(drawn.letter);
    EXPECT_EQ(drawn.letter.Text(), text) << read;
  }
  CharacterSetsFree();
}

}  // namespace
}  // namespace dorvane
