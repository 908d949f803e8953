/*
 * Checks the registry through its public functions, with sections that are written in memory.
 * Section builds the bytes of a data file's lexicons and their word list, and Load hands them to
 * the real loader. The registry's state is global, so the fixture sets up the status, the engine
 * state and the languages before a test and frees the lexicons after it; within a test, later
 * loads build on the earlier ones.
 */
#include "engine/classify/lexicon_registry.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/word_list.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "testkit/lexicon_writer.h"

namespace dorvane {
namespace {

using testkit::DataStream;
using testkit::DataWriter;

constexpr int kBadFile = Result(EngineError::kBadDataFile);

struct Record {
  int id;
  std::vector<std::string> words;
};

// The word list comes behind the last record: its length in bytes, a second number and then the
// spellings, both numbers nine characters wide. A section whose records don't end with the address
// lexicon suits only a load of the first record.
std::string Section(const std::vector<Record>& records, const std::string& spellings = "") {
  DataWriter writer;
  for (const Record& record : records) {
    writer.U32(static_cast<uint32_t>(record.id));
    writer.Bytes(testkit::SmallLexicon(record.words, record.id == kUserLexicon));
  }
  writer.Text(std::to_string(spellings.size()), 9).Text("2", 9).Bytes(spellings);
  return writer.bytes;
}

class LexiconRegistry : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    // AddLexiconWord checks the engine's state before anything else.
    StateSet(EngineState::kStarted);
    LanguagesInit();
  }
  void TearDown() override {
    LexiconStateFree();
    LanguagesShutdown();
    SettingsDefaults();
    StatusInit();
  }

  static int Load(const std::string& section, bool all = true) {
    DataStream stream(section);
    return LexiconSectionLoad(stream, all);
  }
  static bool AreLoaded() { return StatusGet(StatusWord::kLexiconsLoaded) == 1; }
};

TEST_F(LexiconRegistry, LoadsASectionUpToTheAddresses) {
  // Lexicon 3 stands behind the address lexicon 12, where loading ends, so "deux" must stay
  // unknown.
  ASSERT_EQ(Load(Section({{2, {"zwei"}}, {1, {"one"}}, {12, {"at"}}, {3, {"deux"}}}, "")), 0);
  EXPECT_TRUE(AreLoaded());
  EXPECT_TRUE(LexiconsAcceptString("zwei") && LexiconsAcceptString("at"));
  EXPECT_FALSE(LexiconsAcceptString("deux") || LexiconsAcceptString("eins"));

  ASSERT_EQ(Load(Section({{1, {"uno"}}, {12, {"at"}}}, "McAdam\nIBMer")), 0);
  EXPECT_TRUE(LexiconsAcceptString("uno") && LexiconsAcceptString("zwei"));
  EXPECT_FALSE(LexiconsAcceptString("one")) << "its lexicon was replaced";
  // A further load adds to the word list instead of replacing it: "McAdam" is still there after
  // "Abc" came.
  ASSERT_EQ(Load(Section({{12, {"at"}}}, "Abc\n")), 0);
  EXPECT_TRUE(WordListHas("McAdam") && WordListHas("IBMer") && WordListHas("Abc"));
  EXPECT_FALSE(WordListHas("mcadam") || WordListHas("McAdam\nIBMer"));
}

TEST_F(LexiconRegistry, AFailureLeavesNoLexicon) {
  const std::string sound = Section({{1, {"one"}}, {12, {"at"}}}, "McAdam\nIBMer");
  // Each cut section comes after a good load, so that there are lexicons to lose: the failure must
  // take away those from before as well as its own.
  for (size_t length = 0; length < sound.size(); length += 7) {
    ASSERT_EQ(Load(Section({{5, {"due"}}, {12, {"at"}}})), 0);
    ASSERT_EQ(Load(sound.substr(0, length)), kBadFile) << length;
    ASSERT_FALSE(AreLoaded() || LexiconsAcceptString("due") || LexiconsAcceptString("one"));
  }
}

TEST_F(LexiconRegistry, TheUserLexiconTakesWords) {
  EXPECT_EQ(AddLexiconWord("casa", 1), Result(EngineError::kNoTable));
  ASSERT_EQ(Load(Section({{kUserLexicon, {"internet"}}}), false), 0);
  EXPECT_FALSE(AreLoaded()) << "one word is no lexicon";
  EXPECT_EQ(AddLexiconWord("c a", 1), Result(EngineError::kOutOfMemory));
  EXPECT_FALSE(AreLoaded() || LexiconsAcceptString("casa"));
  EXPECT_EQ(AddLexiconWord("casa", 4), 0);
  EXPECT_TRUE(AreLoaded() && LexiconsAcceptString("casa"));
  UserLexiconCommit();
  EXPECT_FALSE(LexiconsAcceptString("casa"));
  EXPECT_TRUE(LexiconsAcceptString("internet"));
}

TEST_F(LexiconRegistry, AZoneIsReadWithTheLexiconsOfItsLanguages) {
  // The user lexicon has a load of its own; the second load brings other ids and leaves it in
  // place.
  ASSERT_EQ(Load(Section({{kUserLexicon, {"internet"}}}), false), 0);
  ASSERT_EQ(Load(Section({{1, {"a"}}, {2, {"b"}}, {32, {"c"}}, {47, {"d"}}, {12, {"e"}}})), 0);
  const struct {
    std::vector<int> languages;
    int mode;
    std::vector<int> lexicons;
  } kCases[] = {
      {{2, 1}, 1, {2, 1, kUserLexicon}},
      {{7}, 1, {kUserLexicon}},  // no lexicon is loaded
                                 // for it
      {{84, 2}, 1, {32, 2, kUserLexicon, 47}},
      {{1}, 0, {kUserLexicon}},
      {{1}, 2, {}},
  };
  for (const auto& zone : kCases) {
    const LexiconSetEntry items[] = {{LexiconItem::kLanguageSet, CreateLanguageSet(zone.languages)},
                                     {LexiconItem::kLexicon, 4},
                                     {LexiconItem::kLexicon, 16}};
    ASSERT_TRUE(SelectLanguageLexicons(CreateLexiconSet(items, zone.mode)));
    std::vector<const Lexicon*> expected;
    for (const int id : zone.lexicons) expected.push_back(LexiconMapFind(id));
    const EngineVector<const Lexicon*>& lexicons = CurrentZoneLexicons()->lexicons;
    EXPECT_EQ(std::vector(lexicons.begin(), lexicons.end()), expected);
    // The classes 4 and 16 are joined bit by bit, whatever the mode.
    EXPECT_EQ(CurrentZoneLexicons()->user_classes, 20u);
  }
  ASSERT_EQ(Load(Section({{1, {"a"}}, {12, {"e"}}})), 0);
  EXPECT_EQ(CurrentZoneLexicons(), nullptr) << "the lexicons have moved";
  UnloadLanguageSets();
  EXPECT_FALSE(SelectLanguageLexicons(1));
}

TEST_F(LexiconRegistry, MarksComeFromTheSettingsOrTheLanguage) {
  DataWriter writer;
  // Numbers are read up to the first character that doesn't fit, so " +44" gives 44, a comma, and
  // "46x" gives 46, a dot. The seventh field is not used; the eighth sets the comma flag.
  for (const char* field : {" +44", "46x", "145", "146", "147", "148", "0", "1"}) {
    writer.Text(field, 16);
  }
  for (int i = 8; i < 23; ++i) writer.Text("0123456789012345", 16);
  DataStream sound(writer.bytes);
  EXPECT_EQ(LexiconHeaderRead(sound), 0);
  EXPECT_TRUE(sound.AtEnd() && LexiconHeader().comma_before_small_letter);

  // One field short of 23: the read fails, and the marks from before must still be there.
  const std::string cut = std::string(22 * 16, '7');
  DataStream stream(cut);
  EXPECT_EQ(LexiconHeaderRead(stream), kBadFile);
  EXPECT_EQ(LanguageMark(Setting::kThousandsSeparator), ',');
  EXPECT_EQ(LanguageMark(Setting::kDecimalSeparator), '.');
  EXPECT_EQ(LanguageMark(Setting::kOpeningSingleQuote), 145);
  EXPECT_EQ(LanguageMark(Setting::kClosingDoubleQuote), 148);
  const PropertyRequest comma(Setting::kDecimalSeparator, std::string_view(","));
  ASSERT_EQ(SettingsSetList({&comma, 1}), 0);
  EXPECT_EQ(LanguageMark(Setting::kDecimalSeparator), ',');
}

}  // namespace
}  // namespace dorvane
