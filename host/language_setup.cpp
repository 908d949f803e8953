/*
 * Brings the engine's recognition data and lexicons in line with a page's languages.
 * DVN_SetUpLanguages compares the languages and two settings with g_setup and returns at once when
 * nothing has changed. Otherwise it unloads everything, weighs the languages, loads one shape file
 * for all of them, and has LexiconLoader walk the language table and join what it finds into one
 * lexicon set. The id of this set also tells that the last setup went through: it stays 0 after a
 * failure, so the next page starts over.
 */
#include "host/language_setup.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <vector>

#include "engine/classify/languages.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/recognition_data.h"
#include "engine/classify/vietnamese.h"
#include "engine/runtime/property.h"
#include "engine/runtime/settings.h"
#include "host/customisation.h"
#include "host/host_log.h"
#include "host/language_table.h"
#include "host/streams.h"

namespace dorvane {
namespace {

constexpr size_t kMostLanguages = 10;
constexpr size_t kMostWordLists = 10;
constexpr size_t kLongestWord = 99;
constexpr size_t kEnglish = static_cast<size_t>(HostLanguage::kEnglish);
constexpr size_t kVietnameseHost = static_cast<size_t>(HostLanguage::kVietnamese);
constexpr size_t kLanguage124 = 124;

using LanguageList = std::array<uint32_t, kHostLanguageCount>;

// The first three fields are what a new page is compared with; the others are what the last setup
// led to.
struct LanguageSetupState {
  LanguageList enabled = {};
  int spelling = -1;  // -1: nothing is loaded
  int32_t yen_sign = 0;
  int lexicon_set = 0;
  HostCodePage code_page = HostCodePage::k1252;
};
LanguageSetupState g_setup;

// With dvn_vie_disables_eng set, Vietnamese switches English off here, so that the comparison with
// the last page and all later steps agree on it. The page's list must fit into kHostLanguageCount
// entries.
LanguageList LanguagesToRead(const CPage& page) {
  LanguageList languages;
  std::ranges::copy(page.GetEnabledLanguages(), languages.begin());
  if (languages[kVietnameseHost] == 1 && dvn_vie_disables_eng != 0) languages[kEnglish] = 0;
  return languages;
}

// How much each language of the host is wanted. A language that the engine doesn't have adds to the
// one that reads it best.
struct LanguageWeights {
  std::array<int32_t, kHostLanguageCount> states = {};  // 0 unknown, 1 known, more: to be read
  // The part of `states` that comes from languages the engine doesn't have.
  std::array<int32_t, kHostLanguageCount> recommended = {};

  explicit LanguageWeights(const LanguageList& enabled);
  bool IsWanted(const LanguageRow& row) const { return State(row) > 1; }
  // And not only for another language's sake.
  bool IsEnabled(const LanguageRow& row) const {
    // A known language that isn't enabled has state 1. One recommendation makes it 2, so it is
    // wanted, but 2 - 1 = 1 isn't above 1, so it gets no lexicon. An enabled one has 2 - 0 = 2.
    return State(row) - recommended[static_cast<size_t>(row.host_language)] > 1;
  }
  ShapeGroup Group() const;

 private:
  int32_t State(const LanguageRow& row) const {
    return states[static_cast<size_t>(row.host_language)];
  }
};

LanguageWeights::LanguageWeights(const LanguageList& enabled) {
  // The states of all languages in the table must be there before the second loop, which hands
  // them to ChrRecommendLanguageDvn.
  for (const LanguageRow& row : kLanguageTable) {
    const auto id = static_cast<size_t>(row.host_language);
    states[id] = enabled[id] == 1 ? 2 : 1;
  }
  for (int32_t id = 0; id < kHostLanguageCount; ++id) {
    const bool is_known = std::ranges::find(kLanguageTable, id, &LanguageRow::host_language) !=
                          std::end(kLanguageTable);
    if (is_known || enabled[static_cast<size_t>(id)] != 1) continue;
    const int32_t best = ChrRecommendLanguageDvn(id, states.data());
    // Without a usable recommendation the language is passed over.
    if (best < 0 || best >= kHostLanguageCount) continue;
    ++states[static_cast<size_t>(best)];
    ++recommended[static_cast<size_t>(best)];
  }
}

// One file has to do for the page. All of them hold the plain Latin letters.
ShapeGroup LanguageWeights::Group() const {
  // Relies on the order of ShapeGroup, where the higher value wins. It stays kLatin1 when no
  // language is wanted.
  ShapeGroup highest = ShapeGroup::kLatin1;
  for (const LanguageRow& row : kLanguageTable) {
    if (IsWanted(row)) highest = std::max(highest, row.group);
  }
  return highest;
}

// ---- Lexicons ----

// Adds a list of words, in the engine's code page, to the user lexicon.
bool LoadWordLexicon(const std::string& path, uint32_t lexicon) {
  TraceEntry("LoadWordLexicon", "%s, %u", path.c_str(), lexicon);
  CIoFileObj file(path);
  if (!file.IsOpen()) {
    TraceMessage("LoadWordLexicon", kLogInformation, "could not open %s", path.c_str());
    return false;
  }
  std::string word;
  // The end of the file, -1, goes through the same path as white space, so a last word without a
  // newline is added too.
  for (int byte = 0; byte != -1;) {
    byte = file.GetByte();
    if (byte != -1 &&
        std::string_view(" \t\n\v\f\r").find(static_cast<char>(byte)) == std::string_view::npos) {
      word += static_cast<char>(byte);
      continue;
    }
    // Two separators in a row, such as "\r\n", leave an empty word. A word that is too long or is
    // refused doesn't stop the rest.
    if (!word.empty() && word.size() <= kLongestWord) {
      const int result = AddLexiconWord(word, lexicon);
      if (result < 0) {
        TraceMessage("LoadWordLexicon", kLogInformation, "failed to add word (%d): %s", result,
                     word.c_str());
      }
    }
    word.clear();
  }
  return true;
}

// The only dictionary that the table names is Vietnamese.
int32_t AddOneUnicodeWord(const char16_t* text, void* lexicon) {
  // Called back by DMD_EnumerateDict. `lexicon` points to LoadDMDLexicon's parameter, so it holds
  // during the enumeration only. The answer is 0 for an added word and -1 for a refused one.
  const std::u16string_view word(text);
  const auto refuse = [&](const char* reason) {
    TraceMessage("AddOneUnicodeWord", kLogInformation, "%s: %s", reason, ToUtf8(word).c_str());
    return -1;
  };
  if (word.size() > kLongestWord) return refuse("Too long word");
  std::string codes;
  for (const char16_t character : word) {
    codes += static_cast<char>(UnicodeToVietCode(character));
    // Code 0 means that the character has none in the engine's code page. The whole word is
    // refused, as it would be a different one without it.
    if (codes.back() == 0) return refuse("Unpredictable character");
  }
  return AddLexiconWord(codes, *static_cast<const uint32_t*>(lexicon)) < 0
             ? refuse("Failed to add word")
             : 0;
}

bool LoadDMDLexicon(int32_t host_language, uint32_t lexicon) {
  TraceEntry("LoadDMDLexicon", "%d, %u", host_language, lexicon);
  const auto fail = [&](const char* reason) {
    TraceMessage("LoadDMDLexicon", kLogInformation, "%s for lang: %d", reason, host_language);
    return false;
  };
  const Dictionary* dictionary = nullptr;
  // A failed query and a host without a dictionary are logged apart, but both answer false.
  if (ChkGetMDMD(host_language, &dictionary) != 0) return fail("failed to get DMD");
  if (dictionary == nullptr) return fail("not found DMD");
  if (DMD_EnumerateDict(dictionary, AddOneUnicodeWord, &lexicon) != 0) {
    return fail("failed to enumerate DMD");
  }
  return true;
}

// What the languages of a page bring, in the order of the table.
class LexiconLoader {
 public:
  LexiconLoader(const LanguageWeights& weights, ShapeGroup group)
      : weights_(weights), group_(group) {}

  // Must run before the other two, which use what it gathers.
  bool Load();  // false when a lexicon file is missing
  void SetPunctuation() const;
  int MakeLexiconSet() const;

 private:
  bool LoadRow(const LanguageRow& row);
  bool HasLexicon(const LanguageRow& row) const;

  // Belongs to the caller and must outlive the loader.
  const LanguageWeights& weights_;
  const ShapeGroup group_;
  std::vector<int> languages_;
  std::vector<int> word_lists_;  // each a bit of its own
  bool has_lexicon_file_ = false;
  // From the first word list that was loaded; at least six characters, in the order of the
  // settings from kOpeningSingleQuote on.
  const char* punctuation_ = nullptr;
};

bool LexiconLoader::Load() {
  bool found = false;
  for (const LanguageRow& row : kLanguageTable) {
    if (!weights_.IsWanted(row) || languages_.size() == kMostLanguages) continue;
    found = true;
    if (!LoadRow(row)) return false;
  }
  // A page without any wanted language is read in the first of the table, without its lexicon.
  if (!found) languages_.push_back(kLanguageTable[0].engine_language);
  return true;
}

bool LexiconLoader::HasLexicon(const LanguageRow& row) const {
  // The Vietnamese dictionary is used only when dvn_load_Vie_dict isn't 0.
  const bool is_left_out = row.engine_language == kVietnameseId && dvn_load_Vie_dict == 0;
  return sts_EnableSpell && row.file != nullptr && !is_left_out && weights_.IsEnabled(row);
}

bool LexiconLoader::LoadRow(const LanguageRow& row) {
  // The language is still read, just without words to check against.
  if (!HasLexicon(row)) {
    languages_.push_back(row.engine_language);
    return true;
  }
  // The first row is English. Beside a group other than Latin 1 it gets a different file, and with
  // it another engine language.
  const bool is_foreign_english = &row == kLanguageTable && group_ != ShapeGroup::kLatin1;
  const std::string path = HostDataPath(is_foreign_english ? kEnglishBesideOthers : row.file);
  if (path.ends_with(".lng")) {
    CIoFileObj file(path);
    // A missing optional file costs only the words, while any other missing .lng file fails the
    // whole setup.
    if (!file.IsOpen() && row.is_file_optional) {
      languages_.push_back(row.engine_language);
      return true;
    }
    if (!file.IsOpen()) {
      TraceError("DVN_SetUpLanguages", "could not open %s", path.c_str());
      return false;
    }
    // The language's number comes from the file, not from the table. If it isn't positive, nothing
    // is added and the setup goes on.
    const int language = LoadLexiconFile(file);
    if (language > 0) {
      languages_.push_back(language);
      has_lexicon_file_ = true;
    }
    return true;
  }
  if (word_lists_.size() == kMostWordLists) return true;
  // The lists get the bits 1, 2, 4 and so on: with two lists loaded, the third gets 1 << 2 = 4.
  const int bit = 1 << word_lists_.size();
  const uint32_t lexicon = static_cast<uint32_t>(bit);
  const bool is_loaded = path.ends_with(".dmd") ? LoadDMDLexicon(row.host_language, lexicon)
                                                : LoadWordLexicon(path, lexicon);
  // Unlike a missing lexicon file, a list that can't be loaded doesn't fail the setup.
  if (!is_loaded) return true;
  word_lists_.push_back(bit);
  languages_.push_back(row.engine_language);
  if (punctuation_ == nullptr) punctuation_ = row.punctuation;
  return true;
}

// Lexicon files bring the punctuation of their language; otherwise it's set here.
void LexiconLoader::SetPunctuation() const {
  const bool is_set = !has_lexicon_file_ && punctuation_ != nullptr;
  // Six settings with consecutive numbers. Empty values are written as well, so that the
  // punctuation of an earlier page doesn't stay behind.
  std::array<PropertyRequest, 6> requests;
  for (size_t i = 0; i < requests.size(); ++i) {
    const auto setting =
        static_cast<Setting>(static_cast<int>(Setting::kOpeningSingleQuote) + static_cast<int>(i));
    requests[i] = {setting, is_set ? std::string_view(punctuation_ + i, 1) : std::string_view()};
  }
  SettingsSetList(requests);
}

int LexiconLoader::MakeLexiconSet() const {
  std::vector<LexiconSetEntry> items;
  // May be empty, for instance when the list of the only wanted language couldn't be loaded.
  if (!languages_.empty()) {
    items.push_back({LexiconItem::kLanguageSet, CreateLanguageSet(languages_)});
  }
  for (const int list : word_lists_) items.push_back({LexiconItem::kLexicon, list});
  return CreateLexiconSet(items, 1);
}

void UnloadLanguages() {
  UnloadRecognitionData();
  UserLexiconCommit();
  // The lexicon set goes before the language sets, since it refers to one of them.
  if (g_setup.lexicon_set > 0) DeleteLexiconSet(g_setup.lexicon_set);
  g_setup.lexicon_set = 0;
  UnloadLanguageSets();
}

bool LoadShapes(const char* name) {
  const std::string path = HostDataPath(name);
  CIoFileObj file(path);
  if (!file.IsOpen()) {
    TraceError("DVN_SetUpLanguages", "could not open %s", path.c_str());
    return false;
  }
  const int result = LoadRecognitionData(file);
  if (result >= 0) return true;
  TraceError("DVN_SetUpLanguages", "%s is damaged (%d)", path.c_str(), result);
  // Leaves nothing of a damaged file in the engine.
  UnloadRecognitionData();
  return false;
}

}  // namespace

bool DVN_SetUpLanguages(const CPage& page) {
  const LanguageList languages = LanguagesToRead(page);
  const int spelling = sts_EnableSpell ? 1 : 0;
  const int32_t yen_sign = SettingGet(Setting::kYenSign);
  // The same languages and settings aren't enough: without a lexicon set the last setup failed or
  // was forgotten.
  if (g_setup.spelling == spelling && g_setup.yen_sign == yen_sign && g_setup.lexicon_set > 0 &&
      g_setup.enabled == languages) {
    return true;
  }
  // Stored before anything is loaded. A failure later on can't pass for a finished setup, because
  // UnloadLanguages sets lexicon_set to 0.
  g_setup.spelling = spelling;
  g_setup.yen_sign = yen_sign;
  g_setup.enabled = languages;
  UnloadLanguages();

  const LanguageWeights weights(languages);
  const ShapeGroup group = weights.Group();
  const bool is_latin1 = group == ShapeGroup::kLatin1;
  // Vietnamese has shapes of its own, used only while no wanted language needs a higher group. The
  // code page stays that of the group.
  const bool has_vietnamese = is_latin1 && languages[kVietnameseHost] == 1;
  SetHostLanguages(is_latin1 && languages[kLanguage124] == 1, has_vietnamese);
  const ShapeFile& shapes = kShapeFiles[static_cast<size_t>(group)];
  g_setup.code_page = shapes.code_page;
  if (!LoadShapes(has_vietnamese ? kVietnameseShapes : shapes.name)) return false;

  LexiconLoader lexicons(weights, group);
  if (!lexicons.Load()) return false;
  lexicons.SetPunctuation();
  g_setup.lexicon_set = lexicons.MakeLexiconSet();
  return true;
}

void ForgetLanguages() {
  // Only forgets; there is nothing left to delete. Without a lexicon set, the next page loads
  // everything again.
  g_setup = {};
}

bool IsLanguageEnabled(int32_t host_language) {
  // The index must be below kHostLanguageCount. English counts as off where Vietnamese has
  // switched it off.
  return g_setup.enabled[static_cast<size_t>(host_language)] == 1;
}
HostCodePage CurrentCodePage() {
  return g_setup.code_page;
}
int PageLexiconSetId() {
  return g_setup.lexicon_set;
}

}  // namespace dorvane
