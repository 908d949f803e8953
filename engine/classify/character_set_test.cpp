/*
 * Checks the character sets, the charset table and the lexicon sets through their public calls, on
 * data built in memory. The fixture loads section bytes made from kRows as language 0 before each
 * of its tests, and takes the global state down afterwards. Questions about a code are answered
 * from whichever set is current, so the order of loading, selecting and asking matters. The last
 * two tests use no fixture and undo their own changes to global state.
 */
#include "engine/classify/character_set.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/charset_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/data_writer.h"

namespace dorvane {
namespace {

using testkit::DataStream;
using testkit::DataWriter;

// One character of a section. Most rows below are filled by position, so a field added anywhere
// but at the end shifts their values.
struct Row {
  int code;
  uint32_t char_class;
  uint32_t shape = 0;
  int key = 0;
  int linked = 0;
  // The name is an index into the list given to Section: with kNames, {0, kDigraphSpelling} means
  // "rn".
  std::vector<std::pair<int, int>> spellings = {};  // name, kind
  const char* name = "";
  int slot = 0;
  // Any value but 0 also makes Section write the role kOfferAltCode.
  int alt = 0;
};

// Builds the bytes that CharsetSectionLoad reads. Field order and widths must match that reader
// exactly, since nothing in the bytes marks where a field starts.
std::string Section(const std::vector<const char*>& names, const std::vector<Row>& rows) {
  DataWriter writer;
  writer.U8(2).U8(static_cast<uint32_t>(names.size()));
  for (const char* name : names) writer.Text(name, 4);
  writer.U8(1).U8('e').Text("\xE9", 15);  // e with its acute form
  writer.U16(static_cast<uint32_t>(rows.size()));
  for (const Row& row : rows) {
    writer.U16(row.code).U16(row.code).U16(0).U8(row.alt).U8(row.linked).U8(0).U8(row.key);
    writer.Text(row.name, 15).U16(row.shape).U16(0).U16(0);
    writer.U16(row.alt != 0 ? kOfferAltCode : 0).U32(row.char_class);
    writer.U8(static_cast<uint32_t>(row.spellings.size()));
    // The names of all spellings come first and their kinds after them, so one loop over pairs
    // won't do.
    for (auto [name, kind] : row.spellings) writer.U8(name);
    for (auto [name, kind] : row.spellings) writer.U16(kind);
    writer.U8(row.slot).U8(0).U8(1);
  }
  return writer.bytes;
}

const std::vector<const char*> kNames = {"rn", "fi", "O"};
const std::vector<Row> kRows = {
    {'a', kDefined | kSmallLetter},
    {'e', kDefined | kSmallLetter, 0, 'e'},
    {0xE9, kDefined | kSmallLetter, 0, 'e'},
    {'l', kDefined | kSmallLetter, kSingleStroke},
    {'m', kDefined | kSmallLetter, 0, 0, 'e', {{0, kDigraphSpelling}}},
    {'n', kDefined | kSmallLetter},
    {'r', kDefined | kSmallLetter},
    {'0', kDefined | kDigit, 0, 0, 0, {{2, kReadingSpelling}}},
    {'O', kDefined | kCapital},
    {.code = 'o', .char_class = kDefined | kSmallLetter, .alt = 'O'},
    {165, kDefined | kStandsAlone},  // the yen sign, which the host doesn't want here
    {256, kDefined | kSmallLetter, 0, 0, 0, {{1, kReadingSpelling}}, "fi", 6},
};

class CharacterSets : public testing::Test {
 protected:
  // Loading language 0 is enough to make it current: tests ask about codes without a select in
  // between.
  void SetUp() override {
    LanguagesInit();
    SettingSet(Setting::kYenSign, 0);
    ASSERT_EQ(Load(0, Section(kNames, kRows)), 0);
  }
  void TearDown() override {
    CharacterSetsFree();
    LanguagesShutdown();
    SettingsDefaults();
    StatusInit();
  }

  static int Load(int language, const std::string& bytes) {
    DataStream stream(bytes);
    const int result = CharsetSectionLoad(language, 1252, stream);
    // A successful load must have used up the whole section; a failed one may stop anywhere.
    EXPECT_TRUE(result != 0 || stream.AtEnd());
    return result;
  }
  static std::vector<std::string> Spellings(int code, int kind) {
    std::vector<std::string> texts;
    CharSpellings spellings(code, kind);
    while (spellings.Next()) texts.push_back(spellings.text);
    return texts;
  }
};

TEST_F(CharacterSets, AnswerWhatTheSectionSays) {
  EXPECT_TRUE(CharIsKnown('a'));
  EXPECT_FALSE(CharIsKnown(165));
  EXPECT_EQ(CharClassGet(165, ~0u), 0u);
  EXPECT_FALSE(CharIsKnown(-1) || CharIsKnown(kCharCodes));
  // The acute form is at position 1 in the group of 'e', and the next line finds it from the other
  // side.
  EXPECT_EQ(CharSecondMapping(0xE9), 1);
  EXPECT_EQ(LookalikeGroupFind('e')->AtPosition(1), 0xE9);
  EXPECT_TRUE(CharsetNetFlag());
  EXPECT_EQ(Spellings(256, kReadingSpelling), std::vector<std::string>{"fi"});
  // 'l' is the one row with kSingleStroke, so the code string is just "l".
  EXPECT_EQ(Spellings('a', kCodeStringSpelling), std::vector<std::string>{"l"});
  // The answer is the row's slot, 6, and not its code, 256.
  EXPECT_EQ(CharCodeOfText("fi"), 6);
  EXPECT_EQ(LetterLikeBoth('r', 'n'), 'm');
  // "fi" is in the names too, but code 256 has it as a kReadingSpelling, and only 'm' has a
  // kDigraphSpelling.
  EXPECT_EQ(LetterLikeBoth('f', 'i'), '\0');
}

TEST_F(CharacterSets, AFilterNarrowsThemAndGoesWithItsMarks) {
  CharacterSetSelect(0, "0\xE9m");
  EXPECT_TRUE(CharIsKnown('0') && CharIsKnown(kUnrecognisedCode));
  EXPECT_FALSE(CharIsKnown('a') || CharIsKnown('O'));
  EXPECT_TRUE(CharClassTest('e', kSmallLetter)) << "enabled through the link of m";
  // '0' may be read as "O", but the filter leaves out 'O', so that spelling goes too. It is back
  // once the filter is empty.
  EXPECT_TRUE(Spellings('0', kReadingSpelling).empty());
  CharacterSetSelect(0, "");
  EXPECT_EQ(Spellings('0', kReadingSpelling), std::vector<std::string>{"O"});

  // Substitutions count at the moment of selecting: they are off again before the question, and
  // 'O' is still allowed through the spelling of '0'.
  SetEnableSubstitutions(true);
  CharacterSetSelect(0, "0");
  SetEnableSubstitutions(false);
  EXPECT_TRUE(CharIsKnown('O'));
  EXPECT_FALSE(CharIsKnown('a'));

  CharacterSetSelect(0, "O0");
  EXPECT_TRUE(!CharIsKnown('o') && CharRoleTest('o', kOfferAltCode))
      << "what looks like an o is still offered as an O";
}

TEST_F(CharacterSets, LanguagesGetTheDefaultSetCutToTheirAlphabet) {
  // Language 1 has the alphabet a, m and the script letter E9; language 2 has only e. The quote
  // before Two both ends the letters of One and opens the next name.
  const std::string table =
      "A=S B=1\n\"One\" 0, 1, 0,\n61, a\n6D, m\n\" x \"\nE9, e acute\n"
      "\"Two\" 0, 2, 0,\n65, e\n\" x \"\n\"";
  DataStream stream(table);
  ASSERT_EQ(LoadCharsetTable(stream), 0);
  EXPECT_TRUE(StateHasAny(EngineState::kCharsetTableLoaded));
  const int both[] = {1, 2};
  const int set = CreateLanguageSet(both);
  EXPECT_EQ(set, 256);
  BuildCharacterSets(false);

  ASSERT_TRUE(CharacterSetSelectById(1));
  // '0' is in no alphabet here, yet it survives the cut, which drops the letter 'e'.
  EXPECT_TRUE(CharIsKnown('a') && CharIsKnown('0') && CharIsKnown(0xE9));
  EXPECT_FALSE(CharIsKnown('e') || CharIsKnown(165));
  EXPECT_TRUE(CharIsScriptLetter(0xE9));
  EXPECT_FALSE(CharsetOption()) << "its only accent is not its own";

  // The set for both languages joins their alphabets: a and m from 1, e from 2. 'n' is in neither.
  CharacterSetSelect(set, "");
  EXPECT_TRUE(CharIsKnown('a') && CharIsKnown('e') && CharIsKnown('m'));
  EXPECT_FALSE(CharIsKnown('n'));
  CharacterSetSelect(77, "");
  EXPECT_TRUE(CharIsKnown('n')) << "a language without a set is read with the default one";
}

TEST_F(CharacterSets, ABrokenSectionLeavesNothing) {
  const std::string sound = Section(kNames, kRows);
  // Tries every proper prefix, the empty one included. A set kept by mistake would make later
  // loads for language 3 skip their data.
  for (size_t length = 0; length < sound.size(); ++length) {
    ASSERT_EQ(Load(3, sound.substr(0, length)), Result(EngineError::kBadDataFile));
    ASSERT_FALSE(CharacterSetSelectById(3));
  }
  // Among the cases are a code one past the last, a spelling name of 3 where the names end at 2,
  // and 11 spellings where kMaxSpellings is 10.
  const std::vector<std::vector<Row>> broken = {
      {{kCharCodes, kDefined}},
      {{'a', kDefined, 0, 0, 0, {{3, kReadingSpelling}}}},
      {{'a', kDefined, 0, 0, 0, std::vector(11, std::pair{0, 2})}},
      std::vector<Row>{{'a', kDefined, kSingleStroke},
                       {'b', kDefined, kSingleStroke},
                       {'c', kDefined, kSingleStroke},
                       {'d', kDefined, kSingleStroke},
                       {'e', kDefined, kSingleStroke},
                       {'f', kDefined, kSingleStroke},
                       {'g', kDefined, kSingleStroke},
                       {'h', kDefined, kSingleStroke},
                       {'i', kDefined, kSingleStroke},
                       {'j', kDefined, kSingleStroke}},
  };
  for (const auto& rows : broken) {
    EXPECT_EQ(Load(3, Section(kNames, rows)), Result(EngineError::kBadDataFile));
  }
  EXPECT_TRUE(CharIsKnown('n')) << "the set before stays current";
  // The same language can still be loaded after all those failures.
  EXPECT_EQ(Load(3, sound), 0);
}

TEST_F(CharacterSets, WithoutASetEveryAnswerIs0) {
  CharacterSetsFree();
  EXPECT_FALSE(CharIsKnown('a') || CharsetNetFlag() || CharCodeOfText("a"));
  EXPECT_EQ(CharWeight('a'), 0);
}

TEST(CharsetTable, EveryCutEndsCleanly) {
  // The second record has a name longer than the 29 bytes kept and a language beyond the table's
  // 90 rows, so it is read through but not stored.
  const std::string table = "A=S B=1\n\"One\" 0, 1, 0,\n61, a\n\" x \"\nE9, e\n\"" +
                            std::string(40, 'N') + "\" 0, 99, 0,\n65, e\n\" x \"\n\"";
  for (size_t length = 0; length <= table.size(); ++length) {
    // A load that reached a proper end sets this state, and the next would then be refused.
    StateClear(EngineState::kCharsetTableLoaded);
    const std::string cut = table.substr(0, length);
    DataStream stream(cut);
    // The header ends with the first quote, at index 8: cuts of up to 8 bytes fail, and from 9 on
    // the result is 0, even where a cut inside an alphabet leaves the loaded state unset.
    const bool has_header = length > cut.find('"') && cut.find('"') != cut.npos;
    ASSERT_EQ(LoadCharsetTable(stream), has_header ? 0 : Result(EngineError::kBadCharsetTable));
  }
  ASSERT_NE(CharsetTableFind(1), nullptr);
  EXPECT_EQ(CharsetTableFind(1)->alphabet, (EngineVector<char>{'a'}));
  // The last pass loaded the whole table, so its state is still set. Dereferencing the pointer
  // gives the lvalue that the reference parameter needs.
  EXPECT_EQ(LoadCharsetTable(*std::make_unique<DataStream>(table)),
            Result(EngineError::kCharsetTableLoaded));
  // Freeing empties the rows but leaves the loaded state, which has to be cleared separately.
  CharsetTableFree();
  StateClear(EngineState::kCharsetTableLoaded);
}

TEST(LexiconSets, ReturnTheirItemsAndReuseOnlyTheLastNumbers) {
  const int filters[] = {CreateCharFilter("abc"), CreateCharFilter("b"), CreateCharFilter("c")};
  EXPECT_EQ(DeleteCharFilter(filters[1]), 0);
  EXPECT_EQ(DeleteCharFilter(filters[1]), Result(EngineError::kBadArgument));
  // The number freed in the middle isn't given out again.
  EXPECT_EQ(CreateCharFilter("d"), filters[2] + 1);

  const LexiconSetEntry items[] = {{LexiconItem::kCharFilter, 5},
                                   {LexiconItem::kLanguageSet, 7},
                                   {LexiconItem::kCharFilter, filters[0]}};
  const int set = CreateLexiconSet(items, 0);
  // The character filters come before the language set and keep their own order.
  EXPECT_EQ(LexiconSetGetItems(set), (EngineVector<LexiconSetEntry>{items[0], items[2], items[1]}));
  // Filter numbers so far are 1 to 4, so item 5 names none and adds nothing to "abc".
  EXPECT_EQ(LexiconSetCharFilter(set), "abc");
  const LexiconSetEntry unknown{static_cast<LexiconItem>(9), 1};
  EXPECT_EQ(CreateLexiconSet({&unknown, 1}, 0), Result(EngineError::kNoSuchProperty));
  EXPECT_TRUE(LexiconSetCharFilter(99).empty());
  // Deletes from the highest number down, so numbering can fall back to 1. The one already deleted
  // just fails again.
  for (int id = filters[2] + 1; id > 0; --id) DeleteCharFilter(id);
  EXPECT_EQ(CreateCharFilter("e"), 1);
  LanguagesShutdown();
}

}  // namespace
}  // namespace dorvane
