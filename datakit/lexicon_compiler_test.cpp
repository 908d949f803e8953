/*
 * Compiles word lists, loads the bytes with the engine's own reader and asks which texts it
 * accepts, and as what class. This is done for a small list, for a hundred thousand words and for
 * the user lexicon, which also takes words at run time. Later tests load the language files of the
 * data folder, and the last one checks the filter for words. The engine keeps loaded sections and
 * files between calls, so tests that load them set its state first and free it at the end.
 */
#include "datakit/lexicon_compiler.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>
#include <random>
#include <sstream>
#include <unordered_set>

#include "datakit/property_table.h"
#include "datakit/word_lists.h"
#include "engine/classify/character_set.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/recognition_data.h"
#include "engine/runtime/status.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// Results are bits, one for each class that the compiler wrote behind the word: class 0 gives 1,
// and class 2, written as code 8, gives 4.
constexpr int kWord = 1;
constexpr int kNumber = 4;
constexpr int kAbbreviated = kWord | kAbbreviation;

std::string Western(std::string_view text) {
  return ToCodePage(text, 1252);
}

// The record has no id in front, so the lexicon starts at the first byte. Reaching the end shows
// that the loader took exactly what the writer made.
Lexicon Compile(std::span<const std::string> words) {
  testkit::DataWriter writer;
  WriteLexiconRecord(writer, 1252, words);
  testkit::DataStream stream(writer.bytes);
  std::optional<Lexicon> lexicon = LexiconLoad(stream);
  EXPECT_TRUE(lexicon && stream.AtEnd());
  return std::move(*lexicon);
}

TEST(LexiconCompiler, AcceptsWordsInTheirMarksAndNumbers) {
  // The compiler leaves out "well-known", as it is made of listed words and is reached over the
  // hyphen. It must store "ad-libbed" whole, because "libbed" is no word, and still let "ad-ant"
  // through.
  const std::vector<std::string> words = {
      "ant",          "cats",           "the",   "it",         "it's",
      Western("été"), "well",           "known", "well-known", "ad",
      "ad-libbed",    Western("œuvre"), "n.",    "n.pl.",      "adv.",
  };
  const Lexicon lexicon = Compile(words);
  // "'it'" needs the extra entry "it'", since the way to "it's" would hide the closing mark.
  // "1'234'567.80" has three digits behind each apostrophe and passes, "1'10" has two and fails.
  // "n" fails because it is listed only with its stop.
  const struct {
    int classes;
    std::vector<std::string_view> texts;
  } kCases[] = {
      {kWord,
       {"Cats,", "(cats).", "\"the\"", "„cats“", "it's", "été.", "well-known.", "'it'", "it',",
        "CATS!?", "cats-ant", "ad-libbed", "ad-ant", "‘Œuvre’", "¿the?", "«it’s»"}},
      {kNumber,
       {"12.50", "$12,000", "50%", "(3)", "10-12", "+49/30", "#1", "5'", "11\"", "\"20.\"",
        "1'234'567.80"}},
      {kAbbreviated, {"n.", "n.pl.", "Adv.", "(n.)", "“adv.”"}},
      {0,
       {"n", "adv", "n.pl", "well-", "12a", "antt", "//", "", "ete", "an", "a12", "libbed", "-",
        "(", "cats(", "$", "1'10"}},
  };
  for (const auto& [classes, texts] : kCases) {
    for (const std::string_view text : texts) {
      EXPECT_EQ(LexiconFind(lexicon, Western(text)), classes) << text;
    }
  }
}

// A list of Debian where there is one, or else as many words made of syllables.
std::vector<std::string> ManyWords() {
  std::vector<std::string> words;
  std::ifstream file("/usr/share/dict/american-english");
  for (std::string word; std::getline(file, word);) words.push_back(Western(word));
  // The fixed seed gives the same words in each run. Without the file, nothing was read above and
  // all words are made here.
  std::mt19937 random(1);
  while (words.size() < 100000) {
    std::string& word = words.emplace_back();
    for (unsigned syllables = 1 + random() % 4; syllables > 0; --syllables) {
      word += "bcdfghjklmnprstvwz"[random() % 18];
      word += "aeiouy"[random() % 6];
      if (random() % 3 == 0) word += "lnrst"[random() % 5];
    }
  }
  return words;
}

// In code page 1252 these capitals lie 0x20 below their small letters: É is 0xC9, é is 0xE9. The
// lexicon gives both the same codes, so the set of known words must fold them, too.
std::string Lower(std::string word) {
  for (char& letter : word) {
    const auto code = static_cast<uint8_t>(letter);
    const bool is_capital = (code >= 'A' && code <= 'Z') || (code >= 0xC0 && code <= 0xDE);
    if (is_capital) letter = static_cast<char>(code + 0x20);
  }
  return word;
}

TEST(LexiconCompiler, AHundredThousandWordsAndNoOthers) {
  const std::vector<std::string> words = ManyWords();
  const Lexicon lexicon = Compile(words);
  std::unordered_set<std::string> known;
  for (const std::string& word : words) known.insert(Lower(word));

  std::mt19937 random(2);
  int changed_words = 0;
  for (const std::string& word : words) {
    ASSERT_EQ(LexiconFind(lexicon, word), kWord) << word;
    ASSERT_EQ(LexiconFind(lexicon, word + ","), kWord) << word;
    std::string changed = Lower(word);
    char& letter = changed[random() % changed.size()];
    // Leaves apostrophes and accented letters as they are.
    if (letter < 'a' || letter > 'z') continue;
    letter = static_cast<char>('a' + random() % 26);
    // The new letter may be the old one, or may make another word of the list, which is accepted
    // with good reason.
    if (known.contains(changed)) continue;
    ++changed_words;
    ASSERT_EQ(LexiconFind(lexicon, changed), 0) << changed;
  }
  // The two skips above could empty the test unnoticed; this bounds them.
  EXPECT_GT(changed_words, 80000);
}

TEST(LexiconCompiler, TheUserLexiconHoldsManyWords) {
  testkit::DataWriter writer;
  WriteUserLexicon(writer, 1252);
  testkit::DataStream stream(writer.bytes);
  StatusInit();
  StateSet(EngineState::kStarted);
  ASSERT_EQ(LexiconSectionLoad(stream, false), 0);
  // "internet" is the only word compiled in, and its capital shares the code of the small letter.
  EXPECT_TRUE(stream.AtEnd() && LexiconsAcceptString("Internet"));

  // Every second one of 40,000 words, with and without the mark that may end it.
  const std::vector<std::string> words = ManyWords();
  const size_t end = 80000;
  for (size_t i = 0; i < end; i += 2) {
    ASSERT_EQ(AddLexiconWord(words[i], 2), 0) << i;
    ASSERT_EQ(AddLexiconWord(words[i] + ".", 2), 0) << i;
  }
  const Lexicon& lexicon = *LexiconMapFind(kUserLexicon);
  // Words added at run time answer with the negative of the number they were added with. "!" has
  // the same code as ".", so the second form added above matches.
  for (size_t i = 0; i < end; i += 10) ASSERT_EQ(LexiconFind(lexicon, words[i] + "!"), -2);
  // The byte 0x13 and the dot in "col·legi" get their codes only from MapFurtherLetters.
  const std::string vietnamese = "b\x13n\xE0\x96";
  for (const std::string& word : {vietnamese, Western("col·legi")}) {
    EXPECT_EQ(AddLexiconWord(word, 4), 0) << word;
    EXPECT_EQ(LexiconFind(lexicon, word), -4) << word;
  }
  UserLexiconCommit();
  for (size_t i = 0; i < end; i += 10) {
    // After the commit the added words are no longer found. The comparison gives 1, the same as
    // kWord, for the compiled word and 0 for the others.
    ASSERT_EQ(LexiconFind(lexicon, words[i]), words[i] == "internet");
  }
  LexiconStateFree();
}

TEST(LexiconCompiler, VietnameseWordsMayBeginWithACapitalD) {
  testkit::DataWriter writer;
  WriteUserLexicon(writer, kVietnamesePage);
  testkit::DataStream stream(writer.bytes);
  StatusInit();
  StateSet(EngineState::kStarted);
  ASSERT_EQ(LexiconSectionLoad(stream, false), 0);
  // Only the small letter is added; the capital is found because MapFurtherLetters gives 0xD0 the
  // code of 0xF0.
  ASSERT_EQ(AddLexiconWord("\xF0i", 4), 0);
  EXPECT_EQ(LexiconFind(*LexiconMapFind(kUserLexicon), "\xD0i"), -4);
  LexiconStateFree();
}

// The lexicon file of a language in the data folder, loaded.
class LoadedLanguage {
 public:
  // Sets the engine's state, then loads the characters of the code page, then the lexicon file,
  // which must be used up to its end. A failed EXPECT doesn't stop the constructor.
  explicit LoadedLanguage(const Language& language) {
    StatusInit();
    StateSet(EngineState::kStarted);
    testkit::DataWriter characters;
    WriteCharacterSection(characters, PropertyTable::Read().ForCodePage(language.code_page));
    testkit::DataStream character_stream(characters.bytes);
    EXPECT_EQ(CharsetSectionLoad(kDefaultLanguage, language.code_page, character_stream), 0);
    std::ifstream file(testkit::SourcePath("data/") + std::string(language.file), std::ios::binary);
    const std::string bytes((std::istreambuf_iterator<char>(file)), {});
    testkit::DataStream stream(bytes);
    EXPECT_EQ(LoadLexiconFile(stream), language.id) << language.file;
    EXPECT_TRUE(stream.AtEnd());
    words = LexiconMapFind(language.id);
    addresses = LexiconMapFind(kAddressLexicon);
  }
  // The calls name no language and end the state of the whole engine, so only one object may live
  // at a time.
  ~LoadedLanguage() {
    LexiconStateFree();
    CharacterSetsFree();
  }
  // A copy would free the engine's state twice and leave the other object's pointers dangling.
  LoadedLanguage(const LoadedLanguage&) = delete;
  LoadedLanguage& operator=(const LoadedLanguage&) = delete;

  // Both belong to the engine and end with this object.
  const Lexicon* words;
  const Lexicon* addresses;
};

TEST(LexiconFiles, OfTheDataFolderLoad) {
  for (const Language& language : Languages()) {
    // A language whose file ends in .txt has a plain word list, with no record to load.
    if (!language.file.ends_with(".lng")) continue;
    const LoadedLanguage loaded(language);
    ASSERT_TRUE(loaded.words != nullptr && loaded.addresses != nullptr);
    std::istringstream short_words{std::string(language.short_words)};
    for (std::string word; short_words >> word;) {
      // One opening mark leads back to the start of the automaton, and two closing ones follow the
      // end of the word.
      const std::string text = "(" + ToCodePage(word, language.code_page) + ").";
      EXPECT_EQ(LexiconFind(*loaded.words, text), kWord) << language.name << ": " << word;
    }
    EXPECT_EQ(LexiconFind(*loaded.words, "xxxix"), kWord);
    // The name takes letters, digits, dots and hyphens, "@" leads to the host, and the host may
    // end behind each of its characters, even the comma. The name alone has no end, so a text
    // without "@" gives 0.
    EXPECT_EQ(LexiconFind(*loaded.addresses, "jo.doe-3@example.org,"), kWord) << language.name;
    EXPECT_EQ(LexiconFind(*loaded.addresses, "(jo@example.org)"), kWord) << language.name;
    EXPECT_EQ(LexiconFind(*loaded.addresses, "example.org"), 0);
    EXPECT_EQ(LanguageMark(Setting::kDecimalSeparator), language.marks.decimal);
  }
}

TEST(LexiconFiles, KnowWordsOfTheirLanguage) {
  const std::map<std::string_view, std::vector<std::string_view>> kWords = {
      {"English", {"house", "it's", "ISO"}},
      {"German", {"größte", "Häuser", "weiß"}},
      {"French", {"l'été", "qu'il", "aujourd'hui", "d'œuvre"}},
      {"Italian", {"dell'acqua", "perché"}},
      {"Russian", {"говорила", "колёса"}},
      {"Polish", {"żółtych", "książkami"}},
      {"Czech", {"mají", "stojí"}},
      {"Turkish", {"İstanbul", "ışık"}},
      {"Greek", {"γλώσσας", "ελληνικά"}},
  };
  for (const Language& language : Languages()) {
    const auto words = kWords.find(language.name);
    // Languages without an entry above are passed over.
    if (words == kWords.end()) continue;
    const LoadedLanguage loaded(language);
    for (const std::string_view word : words->second) {
      const std::string text = ToCodePage(word, language.code_page);
      EXPECT_EQ(LexiconFind(*loaded.words, text), kWord) << word;
    }
  }
}

TEST(WordLists, LeaveOutWhatMisreadWordsWouldMatch) {
  // Relies on English being the first language of the list.
  const Language& english = Languages()[0];
  // Neither capitals nor accents decide alone: "ISO" and "café" pass, while "NFL" and
  // "smörgåsbord" below don't.
  for (const char* word : {"house", "café", "Mr", "I", "it's", "ISO", "IDs's", "McAdam", "Ed's"}) {
    EXPECT_TRUE(IsLexiconWord(word, english)) << word;
  }
  for (const char* word : {"l", "rn", "RI", "cf's", "NFL", "NFL's", "CPUs", "smörgåsbord", "1st"}) {
    EXPECT_FALSE(IsLexiconWord(word, english)) << word;
  }
}

}  // namespace
}  // namespace dorvane::datakit
