/*
 * Checks the classifier by its exact output: tests write template data byte by byte, load it,
 * classify a letter and compare the readings as text such as "a 747, c 556". Most templates are
 * made from the letter itself with a measured number of pixels changed, so the distances, and with
 * them the confidences, are known in advance. Others come from real fonts, or from data damaged on
 * purpose. Settings, character sets and loaded templates are global; the fixture sets them up and
 * clears them, and each load replaces the templates for the classifications that follow.
 */
#include "engine/classify/signature_classifier.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/classify/signature_rules.h"
#include "engine/classify/word.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"

namespace dorvane {
namespace {

using testkit::CharacterRow;
using testkit::DataStream;
using testkit::DataWriter;

// Gives code and confidence in list order, so one comparison checks the characters, their ranking
// and their scores. Codes are cut to a char, which suits the plain characters used here.
std::string Readings(const SignatureCandidateList& list) {
  std::string text;
  for (const SignatureCandidate& candidate : list.candidates) {
    if (!text.empty()) text += ", ";
    text += static_cast<char>(candidate.Code());
    text += " " + std::to_string(candidate.confidence);
  }
  return text;
}

Letter Drawn(char32_t character, const std::string& family = "DejaVu Serif", float points = 12) {
  testkit::TextStyle style;
  style.font = testkit::InstalledFont(family, family == "DejaVu Serif" ? "Book" : "Regular");
  style.points = points;
  const testkit::PageImage image =
      testkit::Font(style, 300).Draw(std::u32string(1, character)).ink.Threshold();
  Letter letter;
  letter.glyph = testkit::GlyphFromImage(image);
  // The edges belong to the box, hence the -1.
  letter.box = {0, 0, letter.glyph.width - 1, letter.glyph.height - 1};
  return letter;
}

// A template of a given distance from the letter that is read.
struct TemplateRow {
  char code;
  int distance = 0;
  int radius = 30;
  int aspect = 8;
};

// Builds the signature without narrowing. The letter must have its glyph by now, since a failed
// build fails the test.
GlyphSignature SignatureOf(Letter& letter) {
  SignatureGlyph glyph;
  EXPECT_TRUE(SignatureGlyphBuild(glyph, letter, false));
  return glyph.signature;
}

// Writes the letter's own signature with some pixels flipped, so that it differs by exactly
// `distance`. Touching pixels cost more than lone ones: a whole tile of 16 counts 40, a row of
// four in it 7, a lone pixel 1. Distance 41 is thus one tile and one lone pixel, and 33 is one row
// and 26 lone pixels.
void WriteTemplates(DataWriter& writer, const GlyphSignature& glyph,
                    const std::vector<TemplateRow>& rows) {
  // Sixteen bytes are left after the first two, with two lone pixels in each, hence 32. Distances
  // from 33 to 39 need the row to fit, and 72 is the most that can be written.
  constexpr int kWholeTile = 40, kRowOfTile = 7, kMostLonePixels = 32;
  writer.U16(static_cast<uint32_t>(rows.size()));
  for (const TemplateRow& row : rows) {
    std::array<uint8_t, kSignatureBytes> difference{};
    int missing = row.distance;
    if (missing >= kWholeTile) {
      difference[0] = difference[1] = 0xFF;
      missing -= kWholeTile;
    } else if (missing > kMostLonePixels) {
      difference[0] = 0xF0;
      missing -= kRowOfTile;
    }
    // Pixels that don't touch, four a tile.
    for (size_t byte = 2; missing > 0; ++byte) {
      for (const uint8_t pixel : {0x80, 0x20}) {
        // The count may drop to -1 here, which ends the outer loop as well. An odd count sets just
        // the first pixel of the last byte.
        if (missing-- > 0) difference.at(byte) |= pixel;
      }
    }
    writer.U16(static_cast<uint8_t>(row.code));
    for (size_t i = 0; i < difference.size(); ++i) {
      // Flipping instead of setting makes the distance independent of what the letter has at that
      // place.
      writer.U8(glyph.Byte(static_cast<int>(i)) ^ difference[i]);
    }
    writer.U8(static_cast<uint32_t>(row.radius)).U8(static_cast<uint32_t>(row.aspect));
  }
}

class SignatureClassifierTest : public testing::Test {
 protected:
  // Order matters at the end: Section measures letter_, so the glyph must be drawn before a test
  // writes its templates.
  void SetUp() override {
    SettingsDefaults();
    SetRecognitionResolution(300, 300);
    Define({{.code = 'a'}, {.code = 'c'}, {.code = 'e'}, {.code = 'u'}, {.code = 'o'}});
    // 12 pixels a side, so that it is its own signature, and thin, so that it has no core.
    letter_.glyph.Reset(kSignatureSide, kSignatureSide);
    for (int i = 0; i < kSignatureSide; ++i) {
      letter_.glyph.Row(i)[3] = letter_.glyph.Row(i)[8] = letter_.glyph.Row(5)[i] = 1;
    }
    letter_.box = {0, 0, kSignatureSide - 1, kSignatureSide - 1};
  }
  void TearDown() override {
    SignatureSectionFree();
    CharacterSetsFree();
    SettingsDefaults();
  }

  // The four marks are added to every set of characters, so tests can use them without naming
  // them. The old sets go first, since this is also called in the middle of a test.
  static void Define(std::vector<CharacterRow> rows) {
    for (const char mark : std::string_view("-.,!")) {
      rows.push_back({.code = mark, .char_class = kPunctuation});
    }
    CharacterSetsFree();
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }

  // One set; `tree` holds its nodes in the order of the file.
  std::string Section(const std::vector<TemplateRow>& rows, const std::string& tree = {}) {
    DataWriter writer;
    writer.U32(5).U32(1).U32(0).U8(!tree.empty()).U8(0);
    if (!tree.empty()) writer.U8(12).U8(12).U8(0).U16(3).Bytes(tree);
    WriteTemplates(writer, SignatureOf(letter_), rows);
    return writer.bytes;
  }
  static int Load(const std::string& section) {
    DataStream stream(section);
    return SignatureSectionLoad(stream);
  }

  // Passes no word, so there is no line and the defaults for it apply. The list stays in list_ for
  // tests that look at more than the readings.
  std::string Read(int mode) {
    SignatureClassifyLetter(list_, letter_, nullptr, mode);
    return Readings(list_);
  }
  std::string ReadFor(std::vector<int> wanted, int count = 4) {
    SignatureClassifyFor(list_, letter_, nullptr, count, wanted);
    return Readings(list_);
  }

  Letter letter_;
  SignatureCandidateList list_;  // of the last classification
};

// The cases sit on both sides of each limit. Mode 1 has a margin of 8, so distance 37 is accepted
// below 30 + 8 and 38 is not. With the second opinion off the margin is 6, and the same distance
// 33 scores 240 - 360 / 7 = 189 instead of 200.
TEST_F(SignatureClassifierTest, ConfidenceFallsWithTheDistance) {
  const struct {
    int mode, distance, second_opinion;
    std::string expected;
  } cases[] = {
      {0, 0, 1, "a 1000"}, {0, 10, 1, "a 747"}, {0, 29, 1, "a 266"}, {0, 30, 1, ""},
      {1, 30, 1, "a 240"}, {1, 33, 1, "a 200"}, {1, 37, 1, "a 147"}, {1, 38, 1, ""},
      {1, 33, 0, "a 189"}, {1, 36, 0, ""},      {2, 41, 1, "a 139"}, {2, 42, 1, ""},
  };
  for (const auto& c : cases) {
    SettingSet(Setting::kSecondOpinion, c.second_opinion);
    ASSERT_EQ(Load(Section({{'a', c.distance}})), 0);
    EXPECT_EQ(Read(c.mode), c.expected) << c.mode << ", " << c.distance;
  }
}

// The nearer a wins over the farther one with 1000 - 126 = 874. The e would have 367, less than
// half of that. The u and o tie and stay in template order, and c pays for its proportions with
// 747 * 745 / 1000 = 556.
TEST_F(SignatureClassifierTest, RanksEachCharacterOnce) {
  ASSERT_EQ(Load(Section({{'a', 10},
                          {'c', 10, 30, 12},  // wider than the letter
                          {'e', 25},          // less than half as good as the best
                          {'a', 5},
                          {'u', 10},
                          {'o', 10}})),
            0);
  EXPECT_EQ(Read(0), "a 874, u 747, o 747, c 556");
  EXPECT_EQ(list_.score_floor, 874 / 4);

  ASSERT_EQ(Load(Section({{'a', 0}, {',', 5}, {'.', 10}})), 0);
  // The box alone is changed, so the signature still matches. It is now 5 pixels high, below the 6
  // that letters and digits need, and the perfect a must go before it can outweigh the comma.
  letter_.box.bottom = 4;
  EXPECT_EQ(Read(0), ", 874, . 747") << "too low for letters";
  // Three pixels high, where only a hyphen or a full stop may remain.
  letter_.box.bottom = 2;
  EXPECT_EQ(Read(0), ". 747") << "a speck";
}

// Where letters are narrow as well as high, as in the total of a slip.
TEST_F(SignatureClassifierTest, LettersTwiceAsHighAsTheirTypeAreRead) {
  ASSERT_EQ(Load(Section({{'a', 0, 30, 10}})), 0);
  const ByteMap type = letter_.glyph;
  letter_.glyph.Reset(type.width, 2 * type.height);
  for (int y = 0; y < letter_.glyph.height; ++y) {
    std::copy_n(type.Row(y / 2), type.width, letter_.glyph.Row(y));
  }
  letter_.box.bottom = letter_.glyph.height - 1;
  TextLineRec line;
  line.spacing.letter_height = letter_.glyph.height;
  WordChunk word;
  word.line = &line;
  for (const int width : {8, 12}) {
    line.spacing.letter_width = width;
    SignatureClassifyLetter(list_, letter_, &word, 0);
    EXPECT_EQ(Readings(list_), width == 8 ? "a 1000" : "") << width;
  }
}

// What a printer's dots look like says nothing of a letter of prose, nor of one that is known.
TEST_F(SignatureClassifierTest, PrintersDotsCountWhereATypedLetterIsUnsure) {
  TextLineRec line;
  // Exactly the side of a signature, so the line doesn't count as small and brings in no further
  // sets.
  line.spacing.letter_height = 12;
  WordChunk word;
  word.line = &line;
  const struct {
    int distance;
    bool is_typed;
    std::string expected;
  } cases[] = {{20, true, "c 1000"}, {20, false, "a 494"}, {5, true, "a 874"}};
  for (const auto& c : cases) {
    line.spacing.line_class = c.is_typed ? kFixedPitchLine : 0;
    DataWriter writer;
    // The 16-bit zero stands for the two bytes that Section writes singly: no tree, and a 0.
    writer.U32(5).U32(2).U32(0).U16(0);
    WriteTemplates(writer, SignatureOf(letter_), {{'a', c.distance}});
    writer.U32(static_cast<uint32_t>(SignatureSet::kPrinterDots)).U16(0);
    WriteTemplates(writer, SignatureOf(letter_), {{'c'}});
    ASSERT_EQ(Load(writer.bytes), 0);
    SignatureClassifyLetter(list_, letter_, &word, 0);
    EXPECT_EQ(Readings(list_), c.expected) << c.distance << c.is_typed;
  }
}

TEST_F(SignatureClassifierTest, NarrowMarksNeedOnlyBeNear) {
  // Template 59 stands for a hyphen that was nearly met.
  letter_.glyph.Reset(12, 40);
  for (int y = 0; y < 40; ++y) letter_.glyph.Row(y)[4] = letter_.glyph.Row(y)[5] = 1;
  letter_.box = {0, 0, 11, 39};
  // Filler with a radius far below its distance, so it can't answer. Place 59 can't be reached by
  // its own distance either; a ! in the result proves that it was put there for the hyphen.
  std::vector<TemplateRow> rows(60, {'u', 32, 5, 2});
  rows[59] = {'!', 32, 30, 2};
  const struct {
    TemplateRow near;
    size_t templates;
    std::string expected;
  } cases[] = {
      {{'-', 14, 10}, 60, "! 772"}, {{'-', 15, 10}, 60, ""}, {{'-', 14, 10}, 59, ""},
      {{',', 15, 10}, 59, ", 316"}, {{',', 16, 10}, 60, ""}, {{'u', 14, 10}, 60, ""},
  };
  for (const auto& c : cases) {
    std::vector<TemplateRow> set(rows.begin(), rows.begin() + static_cast<long>(c.templates));
    set[0] = c.near;
    ASSERT_EQ(Load(Section(set)), 0);
    EXPECT_EQ(Read(0), c.expected) << c.near.code << c.near.distance;
  }
}

// Weights of 127 make ink count for nothing, so bias and centre alone decide the way. The centre
// is written for soft nodes only, as hard ones don't have it in the data. The 64-bit parameters
// take the extreme 32-bit values without trouble.
std::string InnerNode(int flags, int64_t bias, int64_t centre) {
  DataWriter writer;
  writer.U8(static_cast<uint32_t>(flags)).Bytes(std::string(kSignatureBits, 127));
  writer.U32(static_cast<uint32_t>(bias));
  if (flags != 0) writer.U32(static_cast<uint32_t>(centre));
  return writer.bytes;
}
// Names two templates, the second far beyond the set, so each use also checks that such an index
// is skipped.
std::string Leaf(uint32_t place) {
  return DataWriter().U8(DecisionTreeNode::kLeaf).U16(2).U16(place).U16(999).bytes;
}

// An even split opens both leaves, the right one first, hence c before a. A bias of 300 doubles to
// 600 and passes the limit of 512, so everything goes left. The extreme values would go the wrong
// way if the sums were done in 32 bits.
TEST_F(SignatureClassifierTest, TreesLeadToTheLikelyTemplates) {
  constexpr int kSoft = DecisionTreeNode::kSoft;
  const std::string left = "a 1000", right = "c 1000", both = "c 1000, a 1000";
  const struct {
    int flags;
    int64_t bias, centre;
    std::string expected;
  } cases[] = {
      {0, 0, 0, both},
      {0, 300, 0, left},
      {0, -300, 0, right},
      {0, INT32_MAX, 0, left},
      {0, INT32_MIN, 0, right},
      {kSoft, 100, 0, both},
      {kSoft, 100, 100, left},
      {kSoft, 100, -100, right},
      {kSoft, -1, INT32_MAX, right},
      {kSoft, 1, INT32_MIN, right},
      {kSoft, 0, 0, both},
      {kSoft, 0, 1, left},
      {kSoft, 0, -1, right},
  };
  for (const auto& c : cases) {
    const std::string tree = InnerNode(c.flags, c.bias, c.centre) + Leaf(0) + Leaf(1);
    ASSERT_EQ(Load(Section({{'a'}, {'c'}}, tree)), 0);
    SettingSet(Setting::kSecondOpinion, 1);
    EXPECT_EQ(Read(0), c.expected) << c.flags << ", " << c.bias << ", " << c.centre;
    SettingSet(Setting::kSecondOpinion, 0);
    // With an even split and a single leaf allowed, the right one is taken, because it was opened
    // last.
    EXPECT_EQ(Read(0), c.expected == both ? right : c.expected) << "only one leaf";
  }
}

TEST_F(SignatureClassifierTest, RefusesDataThatItCannotHold) {
  // Each inner node has a leaf as its left child and the rest of the chain as its right one, so
  // the depth grows with the number of nodes.
  const auto chain = [](int inner_nodes) {
    std::string tree;
    for (int i = 0; i < inner_nodes; ++i) tree += InnerNode(0, 0, 0) + Leaf(0);
    return tree + Leaf(0);
  };
  const std::string sound = Section({{'a'}}, chain(1));
  // Overwrites one byte of the valid section. Numbers are stored with the high byte first, so
  // place 3 is the low byte of the version and place 11 that of the set.
  const auto changed = [&](size_t place, int value) {
    std::string section = sound;
    section[place] = static_cast<char>(value);
    return section;
  };
  // Version 6 has the two sides of the signature directly after the version; the rest is the same.
  const std::string version_6 = DataWriter().U32(6).U8(12).U8(12).bytes + sound.substr(4);
  std::string other_size = version_6;
  other_size[4] = 11;
  // The last template takes 22 bytes: 2 for the code, 18 for the signature, 2 for radius and
  // aspect. A high byte of 1 and a low byte of 20 make 276.
  const size_t code = sound.size() - 22;
  const struct {
    std::string what, section;
    bool is_sound;
  } cases[] = {
      {"sound", sound, true},
      {"version 4", changed(3, 4), false},
      {"version 6", version_6, true},
      {"another size", other_size, false},
      {"set 4", changed(11, 4), false},
      {"a tree of another size", changed(14, 11), false},
      {"2,051 nodes", changed(17, 8), false},
      {"the deepest tree", Section({{'a'}}, chain(2000)), true},
      {"a deeper tree", Section({{'a'}}, chain(2001)), false},
      {"character 276", changed(code, 1).replace(code + 1, 1, 1, 20), true},
      {"character 277", changed(code, 1).replace(code + 1, 1, 1, 21), false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Load(c.section), c.is_sound ? 0 : Result(EngineError::kMalformedData)) << c.what;
  }
}

TEST_F(SignatureClassifierTest, RestrictedToWantedCharacters) {
  Define({{.code = 'a'},
          {.code = 'c'},
          {.code = 'e'},
          {.code = 'E', .role = kOfferAltCode, .lookalike_key = 'e'},
          {.code = 'I'},
          {.code = 'l', .role = kOfferCodeString}});
  ASSERT_EQ(Load(Section({{'c', 40}, {'a', 0}, {'e', 10}, {'I', 30}})), 0);
  EXPECT_EQ(ReadFor({}), "a 1000, e 747, I 240, c 221");
  EXPECT_EQ(ReadFor({}, 2), "a 1000, e 747");
  EXPECT_EQ(ReadFor({'c', 'e'}), "e 747, c 221");
  EXPECT_EQ(ReadFor({'E'}), "e 747") << "has no templates of its own";
  EXPECT_EQ(ReadFor({'l'}), "I 240");
  EXPECT_EQ(ReadFor({'u'}), "");

  // At 41 the c is one step beyond the 40 allowed behind the best. The E now has templates, so it
  // must no longer be answered by e.
  ASSERT_EQ(Load(Section({{'c', 41}, {'a', 0}, {'e', 10}, {'E', 20}})), 0);
  EXPECT_EQ(ReadFor({}), "a 1000, e 747, E 494") << "41 is too far behind the best";
  EXPECT_EQ(ReadFor({'E'}), "E 494") << "by the templates of the new data";
}

// Characters that signatures can't tell apart, on glyphs of fonts.
TEST(SignatureRules, RefuseWhatTheGlyphContradicts) {
  SetRecognitionResolution(300, 300);
  const struct {
    char32_t drawn;
    std::u32string offered, left;
  } cases[] = {
      {U'T', U"TI", U"T"},  {U'I', U"TI", U"TI"},  {U'Y', U"Y¥", U"Y"},   {U'¥', U"Y¥", U"¥"},
      {U'8', U"83", U"8"},  {U'3', U"835", U"83"}, {U'E', U"E45", U"E5"}, {U'4', U"45", U"45"},
      {U'R', U"R£", U"R"},  {U'£', U"£", U"£"},    {U'A', U"AB", U"A"},   {U'B', U"B", U"B"},
      {U'O', U"Ob", U"O"},  {U'b', U"b", U"b"},    {U'[', U"[s", U"["},   {U's', U"s5", U"s5"},
      {U'o', U"oQ", U"oQ"},
  };
  for (const std::string family : {"DejaVu Serif", "Liberation Serif", "Liberation Sans"}) {
    for (const auto& c : cases) {
      Letter letter = Drawn(c.drawn, family);
      SignatureCandidateList list;
      for (const char32_t code : c.offered) {
        list.candidates.push_back({static_cast<uint16_t>(code), 500, 0, 0, false});
      }
      SignatureShapeRules(list, SignatureOf(letter), letter.box);
      std::u32string left;
      for (const auto& candidate : list.candidates) {
        if (candidate.confidence > 0) left += static_cast<char32_t>(candidate.Code());
      }
      EXPECT_TRUE(left == c.left) << family << ": " << static_cast<char>(c.drawn) << " leaves "
                                  << std::string(left.begin(), left.end());
    }
  }
}

// --- Real letters ---

constexpr std::string_view kCharacters = "aHo-";

// Small glyphs, such as the hyphen, are looked up in a set of their own. The tree shares its score
// out by the ink; both leaves hold everything.
std::string DrawnSection(bool with_tree) {
  DataWriter writer;
  writer.U32(5).U32(2);
  for (const SignatureSet set : {SignatureSet::kMain, SignatureSet::kSmallGlyphs}) {
    writer.U32(static_cast<uint32_t>(set)).U8(with_tree).U8(0);
    if (with_tree) {
      writer.U8(12).U8(12).U8(0).U16(3).Bytes(InnerNode(0, 0, 0));
      for (int leaf = 0; leaf < 2; ++leaf) writer.U8(1).U16(4).U16(0).U16(1).U16(2).U16(3);
    }
    writer.U16(static_cast<uint32_t>(kCharacters.size()));
    for (const char code : kCharacters) {
      Letter letter = Drawn(static_cast<char32_t>(code));
      SignatureGlyph glyph;
      EXPECT_TRUE(SignatureGlyphBuild(glyph, letter, false));
      writer.U16(static_cast<uint8_t>(code));
      for (int i = 0; i < kSignatureBytes; ++i) writer.U8(glyph.signature.Byte(i));
      // The aspect is the drawn glyph's own class, so proportions cost nothing when the same
      // letter is read again.
      writer.U8(30).U8(static_cast<uint32_t>(glyph.AspectClass()));
    }
  }
  return writer.bytes;
}

// Reading a letter against its own template must give the full 1000, with and without a tree. If
// only another character is wanted, the true one must not appear, and the score must stay below
// that.
TEST_F(SignatureClassifierTest, KnowsItsOwnTemplates) {
  Define({{.code = 'a'}, {.code = 'H', .char_class = kCapital}, {.code = 'o'}});
  for (const bool with_tree : {false, true}) {
    const std::string section = DrawnSection(with_tree);
    DataStream stream(section);
    ASSERT_EQ(SignatureSectionLoad(stream), 0);
    // The loader must use up exactly what was written, or the data that follows in a stream would
    // be misread.
    EXPECT_TRUE(stream.AtEnd());
    for (const char character : kCharacters) {
      Letter letter = Drawn(static_cast<char32_t>(character));
      SignatureCandidateList list;
      ASSERT_EQ(SignatureClassifyLetter(list, letter, nullptr, 0), 1000) << character;
      EXPECT_EQ(list.candidates.front().Code(), character);
      const int wanted[] = {character == 'a' ? 'o' : 'a'};
      EXPECT_LT(SignatureClassifyFor(list, letter, nullptr, 4, wanted), 1000);
      for (const auto& candidate : list.candidates) EXPECT_EQ(candidate.Code(), wanted[0]);
    }
    // Another size is a little different and still nearest.
    Letter letter = Drawn(U'a', "DejaVu Serif", 9.5f);
    SignatureCandidateList list;
    EXPECT_GT(SignatureClassifyLetter(list, letter, nullptr, 1), 300);
    EXPECT_EQ(list.candidates.front().Code(), 'a');
  }
  // The filter leaves only o enabled. The a must then not be reported, even in the most lenient
  // mode; an empty list would be right, too.
  CharacterSetSelect(0, "o");
  Letter letter = Drawn(U'a');
  SignatureCandidateList list;
  SignatureClassifyLetter(list, letter, nullptr, 2);
  for (const auto& candidate : list.candidates) EXPECT_EQ(candidate.Code(), 'o') << "by the filter";
}

// Goes round the classifier: no radius, proportions or enabled characters, just the smallest
// distance. It needs at least one built-in template, and among equals the first one wins.
int NearestBuiltInCode(Letter& letter) {
  const GlyphSignature glyph = SignatureOf(letter);
  const auto distance = [&](const SignatureTemplate& t) {
    return SignatureDistance(glyph, t.signature);
  };
  return std::ranges::min_element(BuiltInTemplates(), {}, distance)->Code();
}

// The counts show that the groups add up: 18 for everyone, 19 more for one language and 77 for the
// other make 114.
TEST_F(SignatureClassifierTest, BringsTheCharactersOfTheHostsLanguages) {
  const struct {
    bool language_124, vietnamese;
    size_t templates;
  } cases[] = {{false, false, 18}, {true, false, 37}, {false, true, 95}, {true, true, 114}};
  for (const auto& c : cases) {
    SetHostLanguages(c.language_124, c.vietnamese);
    ASSERT_EQ(Load(Section({})), 0);
    EXPECT_EQ(BuiltInTemplates().size(), c.templates);
  }
  // Changing the languages has no effect until templates are loaded. The full 114 of the last case
  // therefore stay in place, and the letters below rely on them.
  SetHostLanguages(false, false);
  EXPECT_EQ(BuiltInTemplates().size(), 114u) << "until the next data is loaded";

  // Some of the others differ by less than such small signatures show.
  const struct {
    char32_t character;
    int code;
  } letters[] = {{U'ư', 21},  {U'ừ', 6},   {U'ộ', 22},  {U'ạ', 29},
                 {U'ẳ', 160}, {U'đ', 240}, {U'ế', 142}, {U'§', 167}};
  for (const auto& expected : letters) {
    Letter letter = Drawn(expected.character);
    EXPECT_EQ(NearestBuiltInCode(letter), expected.code);
  }
}

// First cuts the data at every length, and each cut must be refused. Then it changes random bytes,
// where data may still be valid, so the loader's answer is not checked; loading and reading just
// have to come through.
TEST_F(SignatureClassifierTest, DamagedSectionsAreRefusedOrSafe) {
  const std::string sound = DrawnSection(true);
  for (size_t length = 0; length < sound.size(); ++length) {
    const std::string cut = sound.substr(0, length);
    DataStream stream(cut);
    ASSERT_EQ(SignatureSectionLoad(stream), Result(EngineError::kMalformedData)) << length;
  }
  // A fixed seed, so a failure can be repeated.
  std::mt19937 random(2);
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 2'000;
  for (int round = 0; round < rounds; ++round) {
    std::string damaged = sound;
    // The limit is drawn anew at each step. At least one byte is overwritten and at most four.
    for (unsigned i = 0; i <= random() % 4; ++i) {
      damaged[random() % damaged.size()] = static_cast<char>(random());
    }
    DataStream stream(damaged);
    SignatureSectionLoad(stream);
    // Reads with the widest of the three modes, so that damaged templates are also put to use, but
    // only every tenth time.
    if (round % 10 == 0) Read(2);
  }
}

}  // namespace
}  // namespace dorvane
