/*
 * Sets up languages page after page on a folder of small data files and checks what the engine
 * then holds: the languages of the lexicon set, the code page, the accepted words and the
 * punctuation. The fixture writes the data and starts the engine before each test and stops it
 * afterwards. The tests at the end cover the Vietnamese codes and the repair of Latin letters in
 * Cyrillic text, which depends on the languages set up last.
 */
#include "host/language_setup.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/classify/languages.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/vietnamese.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "host/engine_start.h"
#include "host/word_pass.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "hostkit/word_checker.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

constexpr auto kCatalan = HostLanguage::kCatalan, kEnglish = HostLanguage::kEnglish,
               kRussian = HostLanguage::kRussian, kVietnameseHost = HostLanguage::kVietnamese;

class LanguageSetupTest : public testing::Test {
 protected:
  void SetUp() override {
    testkit::WriteSmallData(data_);
    SetHostDataFolder(data_.Path(""));
    ASSERT_EQ(EnsureEngineStarted(), HostResult::kOk);
  }
  void TearDown() override { StopEngine(); }

  static bool SetUpFor(std::initializer_list<HostLanguage> languages) {
    HostPage page{PageScan()};
    for (const HostLanguage language : languages) page.EnableLanguage(language);
    return DVN_SetUpLanguages(page);
  }
  // The engine's numbers of the languages that the page is read in.
  static std::vector<int> Languages() {
    // The page's lexicon set names a language set, and this one holds the numbers.
    const auto languages = LanguageSetLanguages(LexiconSetLanguageSet(PageLexiconSetId()));
    return {languages.begin(), languages.end()};
  }

  testkit::TemporaryFolder data_;
};

TEST_F(LanguageSetupTest, EachPageGetsItsLanguages) {
  // All cases run in one engine, so each also has to replace what the one before has loaded.
  // English is 1 alone but 47 beside Russian, where it comes from another file, and it's gone
  // beside Vietnamese.
  const struct {
    std::vector<HostLanguage> enabled;
    std::vector<int> expected;
    HostCodePage code_page;
  } cases[] = {
      {{}, {1}, HostCodePage::k1252},
      {{kEnglish}, {1}, HostCodePage::k1252},
      {{HostLanguage::kGerman, kEnglish}, {1, 2}, HostCodePage::k1252},
      {{kRussian}, {13}, HostCodePage::k1251},
      {{kEnglish, kRussian}, {47, 13}, HostCodePage::k1251},  // its plain letters alone
      {{HostLanguage{39}}, {50}, HostCodePage::k1252},        // has no lexicon
      {{kVietnameseHost, kEnglish}, {31}, HostCodePage::k1252},
      {{kCatalan}, {37}, HostCodePage::k1252},
  };
  for (const auto& [enabled, expected, code_page] : cases) {
    HostPage page{PageScan()};
    for (const HostLanguage language : enabled) page.EnableLanguage(language);
    ASSERT_TRUE(DVN_SetUpLanguages(page));
    EXPECT_EQ(Languages(), expected);
    EXPECT_EQ(CurrentCodePage(), code_page);
    EXPECT_EQ(VietnameseEnabled(), expected[0] == 31);
  }
}

TEST_F(LanguageSetupTest, NothingIsLoadedTwice) {
  ASSERT_TRUE(SetUpFor({kEnglish}));
  // With the shape file gone, only a setup that reads nothing can succeed. German needs the file
  // and fails, and as this has unloaded English, English fails afterwards too.
  std::filesystem::remove(data_.Path("latin1.shp"));
  EXPECT_TRUE(SetUpFor({kEnglish}));
  EXPECT_FALSE(SetUpFor({HostLanguage::kGerman}));
  EXPECT_FALSE(SetUpFor({kEnglish}));
}

TEST_F(LanguageSetupTest, DamagedDataFailUntilTheyAreSound) {
  for (const char* name : {"latin1.shp", "english.lng", "missing"}) {
    // Cut short, the file still opens, so the failure comes from reading its contents.
    std::filesystem::resize_file(data_.Path("latin1.shp"), 300);
    EXPECT_FALSE(SetUpFor({kEnglish})) << name;
    EXPECT_FALSE(StateHasAny(EngineState::kRecognitionDataLoaded));
    testkit::WriteSmallData(data_);
    EXPECT_TRUE(SetUpFor({kEnglish})) << name;
    // Replaces English, so that the next round has to read latin1.shp again instead of finding it
    // loaded.
    SetUpFor({kRussian});
  }
  // Now the shapes are sound and the lexicon is missing, which isn't optional for English.
  std::filesystem::remove(data_.Path("english.lng"));
  EXPECT_FALSE(SetUpFor({kEnglish}));
}

TEST_F(LanguageSetupTest, LatvianIsReadWithoutItsWords) {
  ASSERT_TRUE(SetUpFor({HostLanguage::kLatvian}));
  EXPECT_EQ(Languages(), std::vector{68});
}

TEST_F(LanguageSetupTest, WordListsBringTheirPunctuation) {
  // Catalan has a word list, and no lexicon file is loaded beside it, so SetPunctuation takes the
  // decimal separator from the table.
  ASSERT_TRUE(SetUpFor({kCatalan}));
  EXPECT_TRUE(LexiconsAcceptString("paraula"));
  EXPECT_STREQ(SettingGetString(Setting::kDecimalSeparator), ".");
  // The English lexicon file makes SetPunctuation clear the settings, while the Catalan words
  // stay.
  ASSERT_TRUE(SetUpFor({kCatalan, kEnglish}));
  EXPECT_TRUE(LexiconsAcceptString("dia"));
  EXPECT_TRUE(LexiconsAcceptString("engine"));
  EXPECT_EQ(SettingGetString(Setting::kDecimalSeparator), nullptr) << "English brings its own";

  // The languages are the same, but the changed setting makes the setup run again, this time
  // without any lexicon.
  SetHostSetting("sts_EnableSpell", 0);
  EXPECT_TRUE(SetUpFor({kCatalan, kEnglish}));
  EXPECT_FALSE(LexiconsAcceptString("engine"));
  // Host settings aren't part of the fixture, so the test puts this one back itself.
  SetHostSetting("sts_EnableSpell", 1);
}

TEST_F(LanguageSetupTest, VietnameseWordsComeFromTheHost) {
  // The second word begins with a capital that has no code, so AddOneUnicodeWord refuses it. The
  // word "nam" has to arrive all the same.
  SetMainDictionary(kVietnameseHost,
                    std::make_shared<Dictionary>(
                        3, std::vector<std::u16string>{u"bi\u1EC7t", u"\u1EC6m", u"nam"}));
  // Without this flag HasLexicon leaves the dictionary out.
  SetHostFlag("dvn_load_Vie_dict", "1");
  ASSERT_TRUE(SetUpFor({kVietnameseHost}));
  EXPECT_TRUE(LexiconsAcceptString("nam"));
  ASSERT_TRUE(SetUpFor({kEnglish}));
  EXPECT_FALSE(LexiconsAcceptString("nam"));
  ClearHostFlag("dvn_load_Vie_dict");
  SetMainDictionary(kVietnameseHost, nullptr);

  // From code to character and back, for characters from U+1E00 to U+1EFF. Code 0 is left out, as
  // it stands for no code.
  for (int code = 1; code < 256; ++code) {
    const char16_t character = VietCodeToUnicode(static_cast<uint8_t>(code));
    if (character < 0x1E00 || character >= 0x1F00) continue;
    EXPECT_EQ(UnicodeToVietCode(character), code);
  }
  EXPECT_EQ(UnicodeToVietCode(u'\u1EC6'), 0);
  // The other way round, from letter to code and back, including letters outside that range.
  for (const char16_t letter : std::u16string_view(
           u"àáảãạăằắẳẵặâầấẩẫậđèéẻẽẹêềếểễệìíỉĩịòóỏõọôồốổỗộơờớởỡợùúủũụưừứửữựỳýỷỹỵĐ")) {
    EXPECT_EQ(VietCodeToUnicode(UnicodeToVietCode(letter)), letter);
  }
}

// Puts each UTF-16 unit into a LETTER and joins the codes again after the repair. The page given
// has no languages enabled; what counts is the last setup, as BOT shows, which stays under English
// and changes under Russian.
std::u16string WithoutLookalikes(std::u16string_view text) {
  std::vector<LETTER> letters(text.size());
  for (size_t i = 0; i < text.size(); ++i) letters[i].code = text[i];
  FixCyrillicLookalikes(letters, HostPage{PageScan()});
  std::u16string result;
  for (const LETTER& letter : letters) result += letter.code;
  return result;
}

TEST_F(LanguageSetupTest, LatinLettersInCyrillicText) {
  ASSERT_TRUE(SetUpFor({kEnglish}));
  EXPECT_EQ(WithoutLookalikes(u"BOT"), u"BOT");
  ASSERT_TRUE(SetUpFor({kRussian}));
  // Many pairs look the same in print: in the first, the left side is Latin and the right
  // Cyrillic. Latin stays in WORD, in mail.com and in part numbers such as AB-410, while OC, T-34
  // and 12A are changed.
  const std::pair<std::u16string_view, std::u16string_view> cases[] = {
      {u"BOT", u"ВОТ"},
      {u"WORD", u"WORD"},
      {u"дoм", u"дом"},
      {u"да, s", u"да, з"},
      {u"дi", u"дi"},
      {u"zz", u"zz"},
      {u"и a и", u"и а и"},
      {u"   ", u"   "},
      {u"на mail.com", u"на mail.com"},
      {u"да, IPC", u"да, IPC"},
      {u"cc -c", u"сс -c"},
      {u"20 °C [май]", u"20 °C [май]"},
      {u"Windows 10, Mac и да", u"Windows 10, Mac и да"},
      {u"Linux, OC и да", u"Linux, ОС и да"},
      {u"да, AB-410 (X5) [X49/7]", u"да, AB-410 (X5) [X49/7]"},
      {u"да, RW 858H", u"да, RW 858H"},
      {u"да, T-34, 12A", u"да, Т-34, 12А"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(WithoutLookalikes(text), expected);
}

}  // namespace
}  // namespace dorvane
