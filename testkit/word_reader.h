// Reads the zones of a ZonedPage word by word, with the recognition data of English: all of reading
// without the page's text.
//
//   WordReader reader(DORVANE_SOURCE_DIR "/data");
//   ZonedPage page(DrawText("Hello, world").image);
//   EXPECT_EQ(reader.Read(page.AddPageZone()), "Hello, world\n");
#ifndef DORVANE_TESTKIT_WORD_READER_H_
#define DORVANE_TESTKIT_WORD_READER_H_

#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/recognition_data.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/estimate.h"
#include "engine/words/word_records.h"
#include "engine/words/word_stream.h"
#include "testkit/data_writer.h"
#include "testkit/overlay_layers.h"
#include "testkit/zoned_page.h"

namespace dorvane::testkit {

// Only one at a time: the engine has one state.
class WordReader {
 public:
  struct Word {
    std::string text;  // UTF-8, "~" for a letter that wasn't read
    Rect box;
    int line = 0;
    uint32_t flags = 0;
  };

  // Throws when the data can't be loaded.
  explicit WordReader(const std::string& data_folder) {
    StatusInit();
    SettingsDefaults();
    LanguagesInit();
    const std::string characters = ReadFile(data_folder + "/latin1.shp");
    const std::string english = ReadFile(data_folder + "/english.lng");
    DataStream character_stream(characters), english_stream(english);
    if (LoadRecognitionData(character_stream) <= 0) throw std::runtime_error("broken data");
    const int languages[] = {LoadLexiconFile(english_stream)};
    const LexiconSetEntry item{LexiconItem::kLanguageSet, CreateLanguageSet(languages)};
    lexicon_set_ = CreateLexiconSet({&item, 1}, 1);
  }
  ~WordReader() {
    MpdSessionEnd();
    UnloadRecognitionData();
    LanguagesShutdown();
    SettingsDefaults();
    StatusInit();
  }
  WordReader(const WordReader&) = delete;
  WordReader& operator=(const WordReader&) = delete;

  // The words with a space between them, and a line end behind each line.
  std::string Read(int zone) {
    std::string text;
    bool starts_line = true;
    words_.clear();
    ZoneSetInt(zone, ZoneProperty::kLexiconSet, lexicon_set_);
    MpdResolutionChanged(0);
    MpdPageStart();
    EstimateParamsInit();
    LineRecReset(ZoneSourceSingle(zone));
    ResetZoneLanguage();
    int line = 0;
    for (;;) {
      WordChunk* word = nullptr;
      int of_zone = 0;
      const WordResult result = NextRecognizedWord(word, of_zone);
      if (result == WordResult::kPageEnd) break;
      if (result == WordResult::kLineEnd) {
        text += '\n';
        starts_line = true;
        ++line;
      }
      if (word == nullptr) continue;
      words_.push_back({TextOf(*word), word->box, line, word->flags});
      if (!std::exchange(starts_line, false)) text += ' ';
      text += words_.back().text;
      WordFree(word);
    }
    LineRecRelease();
    ZonesReleaseLexiconData();
    MpdDropPageTemplates();
    live_records_ = PoolsLiveCount(kPassLifetime);
    PoolsClearByLifetime(kPassLifetime);
    return text;
  }

  // Makes the characters and lexicons of English the current ones, for passes that a test calls
  // itself.
  void SelectEnglish() const {
    CharacterSetSelect(LexiconSetLanguageSet(lexicon_set_), {});
    SelectLanguageLexicons(lexicon_set_);
    MpdResolutionChanged(0);
    MpdPageStart();
  }

  const std::vector<Word>& words() const { return words_; }
  int live_records() const { return live_records_; }  // that the last run has left behind

 private:
  static std::string ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("can't read " + path);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  static std::string TextOf(const WordChunk& word) {
    std::string text;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      text += letter->guesses != nullptr ? ReadingToUtf8(letter->guesses->Text()) : "~";
    }
    return text;
  }

  int lexicon_set_ = 0;
  std::vector<Word> words_;
  int live_records_ = 0;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_WORD_READER_H_
