// Reads the zones of a ZonedPage word by word, with the recognition data of English: all of reading
// without the page's text, but for what the comparison of its characters says in the end.
//
//   WordReader reader;
//   ZonedPage page(DrawText("Hello, world").image);
//   EXPECT_EQ(reader.Read(page.AddPageZone()), "Hello, world\n");
#ifndef DORVANE_TESTKIT_WORD_READER_H_
#define DORVANE_TESTKIT_WORD_READER_H_

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_set.h"
#include "engine/classify/charset_table.h"
#include "engine/classify/font_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/recognition_data.h"
#include "engine/classify/zone_language.h"
#include "engine/lines/next_line.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/building/word_building.h"
#include "engine/words/page/page_comparisons.h"
#include "engine/words/records/word_records.h"
#include "engine/words/run/word_stream.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/data_writer.h"
#include "testkit/overlay_layers.h"
#include "testkit/page_blobs.h"
#include "testkit/source_path.h"
#include "testkit/text_page.h"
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
  explicit WordReader(const std::string& data_folder = SourcePath("data")) {
    StatusInit();
    SettingsDefaults();
    LanguagesInit();
    WordStreamInit();
    const std::string alphabets = ReadFile(data_folder + "/charsettable.chr");
    const std::string characters = ReadFile(data_folder + "/latin1.shp");
    const std::string english = ReadFile(data_folder + "/english.lng");
    DataStream alphabet_stream(alphabets), character_stream(characters), english_stream(english);
    if (LoadCharsetTable(alphabet_stream) != 0 || LoadRecognitionData(character_stream) <= 0) {
      throw std::runtime_error("broken data");
    }
    const int languages[] = {LoadLexiconFile(english_stream)};
    const LexiconSetEntry item{LexiconItem::kLanguageSet, CreateLanguageSet(languages)};
    lexicon_set_ = CreateLexiconSet({&item, 1}, 1);
    BuildCharacterSets(false);
  }
  ~WordReader() {
    MpdSessionEnd();
    FontTableClear();
    UnloadRecognitionData();
    LanguagesShutdown();
    SettingsDefaults();
    StatusInit();
    StatusSet(StatusWord::kState, 0);  // a host may start the engine next
  }
  WordReader(const WordReader&) = delete;
  WordReader& operator=(const WordReader&) = delete;

  // The words with a space between them, and a line end behind each line.
  std::string Read(int zone) {
    Start(zone, ZoneSourceSingle(zone));
    return ReadWords();
  }

  // The same for a drawn page, with the lines as they were drawn.
  std::string ReadTrueLines(const TextPage& page) {
    const ZonedPage zoned(page.image, page.dpi);
    const int zone = zoned.AddPageZone();
    Start(zone, [] { return 0; });
    for (const BlobLine& line : TrueLines(page, zone)) LineWordsBuild(line);
    return ReadWords();
  }

  // Makes the characters and lexicons of English the current ones, for passes that a test calls
  // itself.
  void SelectEnglish(std::string_view allowed = {}) const {
    CharacterSetSelect(LexiconSetLanguageSet(lexicon_set_), allowed);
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

  // The page's components, each in the line whose characters it lies among.
  static std::vector<BlobLine> TrueLines(const TextPage& page, int zone) {
    std::vector<BlobLine> lines;
    for (const Rect& box : page.Boxes(&TrueChar::line)) {
      BlobLine line;
      line.zone_id = zone;
      line.references.is_known = true;
      line.references.top = box.top;
      line.references.bottom = box.bottom;
      lines.push_back(line);
    }
    for (const TrueChar& character : page.chars) {
      LineReferences& references = lines[character.line].references;
      references.baseline = static_cast<int32_t>(std::lround(character.baseline));
      if (character.code == U'x' || character.code == U'e' || references.x_height == 0) {
        references.x_height = references.baseline - character.box.top;
      }
      references.median_stroke_width = page.dpi / 60;
    }
    // Lines that lie askew reach into each other: each blob goes with the character nearest to it.
    // Specks stay in their rows, and those far from all text are no part of a line.
    const auto distance = [](const TrueChar& character, const Blob* blob) {
      const Rect &box = character.box, &ink = blob->box;
      return std::max({box.left - ink.right, ink.left - box.right, 0}) +
             8 * std::max({box.top - ink.bottom, ink.top - box.bottom, 0});
    };
    for (Blob* blob : PageBlobs(page.image, zone)) {
      const TrueChar& nearest = *std::min_element(page.chars.begin(), page.chars.end(),
                                                  [&](const TrueChar& a, const TrueChar& b) {
                                                    return distance(a, blob) < distance(b, blob);
                                                  });
      if (distance(nearest, blob) > page.dpi) {
        BlobFree(blob);
        continue;
      }
      BlobLine& line = lines[static_cast<size_t>(nearest.line)];
      blob->next = nullptr;
      line.blobs = BlobChainMergeByLeft(line.blobs, blob);
    }
    return lines;
  }

  void Start(int zone, ZoneSource zones) {
    ZoneSetInt(zone, ZoneProperty::kLexiconSet, lexicon_set_);
    MpdResolutionChanged(0);
    MpdPageStart();
    LineRecReset(std::move(zones));
  }

  std::string ReadWords() {
    struct ReadLetter {
      Rect box;
      std::string text;
    };
    std::vector<std::vector<ReadLetter>> letters;  // of each word
    int line = 0;
    words_.clear();
    for (;;) {
      WordChunk* word = nullptr;
      int zone = 0;
      const WordResult result = NextRecognizedWord(word, zone);
      if (result == WordResult::kPageEnd) break;
      if (result == WordResult::kLineEnd) {
        ++line;
      }
      if (word == nullptr) continue;
      words_.push_back({{}, word->box, line, word->flags});
      letters.emplace_back();
      for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        letters.back().push_back({letter->box, letter->guesses != nullptr
                                                   ? ReadingToUtf8(letter->guesses->Text())
                                                   : "~"});
      }
      WordFree(word);
    }
    for (const SettledCharacter& settled : ComparePageCharacters().settled) {
      for (std::vector<ReadLetter>& of_word : letters) {
        const auto letter = std::ranges::find(of_word, settled.box, &ReadLetter::box);
        if (letter != of_word.end()) letter->text = settled.meant;
      }
    }
    std::string text;
    int last_line = 0;
    for (size_t i = 0; i < words_.size(); ++i) {
      for (const ReadLetter& letter : letters[i]) words_[i].text += letter.text;
      const auto ends =
          static_cast<size_t>(words_[i].line - std::exchange(last_line, words_[i].line));
      text += ends > 0 ? std::string(ends, '\n') : i > 0 ? " " : "";
      text += words_[i].text;
    }
    text += std::string(static_cast<size_t>(line - last_line), '\n');
    LineRecRelease();
    ZonesReleaseLexiconData();
    MpdDropPageTemplates();
    live_records_ = PoolsLiveCount(kPassLifetime);
    PoolsClearByLifetime(kPassLifetime);
    return text;
  }

  int lexicon_set_ = 0;
  std::vector<Word> words_;
  int live_records_ = 0;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_WORD_READER_H_
