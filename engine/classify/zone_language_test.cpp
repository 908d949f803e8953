/*
 * Runs SelectZoneLanguage over two words in two zones and checks through CharIsKnown and
 * CurrentZoneLexicons that characters and lexicons change with the zone. The engine is set up
 * first, with recognition data read from a temporary folder. Then come lexicon sets, zones and
 * words in this order, since a zone holds the number of its set and a word the number of its zone.
 */
#include "engine/classify/zone_language.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "engine/classify/character_codes.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/recognition_data.h"
#include "engine/classify/word.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_table.h"
#include "testkit/data_writer.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

TEST(ZoneLanguage, FollowsTheWordsFromZoneToZone) {
  StatusInit();
  SettingsDefaults();
  StartupPropertiesDefaults();
  LanguagesInit();
  ZoneTableInit();
  const testkit::TemporaryFolder folder;
  testkit::WriteSmallData(folder);
  std::ifstream file(folder.Path("latin1.shp"), std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(file), {}};
  testkit::DataStream stream(bytes);
  ASSERT_EQ(LoadRecognitionData(stream), 1252);

  UnloadLanguageSets();
  const int language[] = {1};
  const LexiconSetEntry letters[] = {{LexiconItem::kLanguageSet, CreateLanguageSet(language)}};
  const LexiconSetEntry digits[] = {{LexiconItem::kCharFilter, CreateCharFilter("0123456789")}};
  // The first set has a language and no filter, the second a filter and no language, so '7' must
  // be known under both and 'a' under the first alone.
  const int sets[] = {CreateLexiconSet(letters, 1), CreateLexiconSet(digits, 1)};
  WordChunk words[2];
  for (int i = 0; i < 2; ++i) {
    const int zone = ZoneUpdate(kNewZone, {{ZoneProperty::kLexiconSet, sets[i]}},
                                RectList{{0, i * 100, 50, i * 100 + 50}});
    ASSERT_GT(zone, 0);
    words[i].zone_id = static_cast<uint16_t>(zone);
  }

  // The second round goes back from digits to letters, which fails if the filter of the word
  // before stays in force.
  for (int round = 0; round < 2; ++round) {
    SelectZoneLanguage(words[0]);
    EXPECT_TRUE(CharIsKnown('a') && CharIsKnown('7'));
    EXPECT_NE(CurrentZoneLexicons(), nullptr);
    SelectZoneLanguage(words[1]);
    EXPECT_TRUE(CharIsKnown('7') && !CharIsKnown('a'));
    EXPECT_EQ(CurrentZoneLexicons(), nullptr) << "digits are in no lexicon";
  }
  ReadingState::ForgetAll();
  ZonesRemoveAll();
  RecognitionDataFree();
  LanguagesShutdown();
  StatusInit();
}

}  // namespace
}  // namespace dorvane
