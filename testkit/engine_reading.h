// A short text and the recognition data to read it with, for tests of the engine's calls.
#ifndef DORVANE_TESTKIT_ENGINE_READING_H_
#define DORVANE_TESTKIT_ENGINE_READING_H_

#include <algorithm>
#include <fstream>
#include <iterator>
#include <map>
#include <string>

#include "engine/bitmap/bitmap.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/recognition_data.h"
#include "engine/zones/zone_table.h"
#include "testkit/bitmap_art.h"
#include "testkit/data_writer.h"
#include "testkit/source_path.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

inline const std::string& DataFile(const char* name) {
  static std::map<std::string, std::string> files;
  std::string& data = files[name];
  if (data.empty()) {
    std::ifstream file(SourcePath("data/") + name, std::ios::binary);
    data.assign(std::istreambuf_iterator<char>(file), {});
  }
  return data;
}

// New zones are read as English then. Returns 0 or the engine's error.
inline int LoadEnglish() {
  DataStream characters(DataFile("latin1.shp"));
  if (const int result = LoadRecognitionData(characters); result < 0) return result;
  DataStream english(DataFile("english.lng"));
  const int languages[] = {LoadLexiconFile(english)};
  if (languages[0] < 0) return languages[0];
  const LexiconSetEntry item{LexiconItem::kLanguageSet, CreateLanguageSet(languages)};
  return std::min(0, ZoneSetInt(0, ZoneProperty::kLexiconSet, CreateLexiconSet({&item, 1}, 1)));
}

// Its rows are as LoadPage wants them.
inline constexpr size_t kCharactersOfText = 14 * 3;
inline Bitmap ThreeLinesOfText() {
  static const PageImage page =
      DrawText("Three tall trees\nThree tall trees\nThree tall trees").image;
  return BitmapFromPage(page);
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ENGINE_READING_H_
