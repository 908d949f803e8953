/*
 * Writes a small pair of data files, keeps their bytes in memory and loads them whole, cut or
 * damaged. The return codes show which check refused a file. Since a failed load can leave the
 * data counted as loaded, the tests unload before they try the next file.
 */
#include "engine/classify/recognition_data.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <string>

#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/data_writer.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

class RecognitionData : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    SettingsDefaults();
    LanguagesInit();
    testkit::WriteSmallData(folder_);
    characters_ = Read("latin1.shp");
    words_ = Read("english.lng");
  }
  // RecognitionDataFree asks for no engine state, so it cleans up wherever a test stopped.
  void TearDown() override {
    RecognitionDataFree();
    LanguagesShutdown();
    StatusInit();
  }

  std::string Read(const char* name) const {
    std::ifstream file(folder_.Path(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  static int Load(const std::string& bytes) {
    testkit::DataStream stream(bytes);
    return LoadRecognitionData(stream);
  }
  static int LoadWords(const std::string& bytes) {
    testkit::DataStream stream(bytes);
    return LoadLexiconFile(stream);
  }

  testkit::TemporaryFolder folder_;
  std::string characters_, words_;
};

TEST_F(RecognitionData, IsLoadedOnceAndWhole) {
  EXPECT_EQ(LoadWords(words_), Result(EngineError::kBadDataFile)) << "no characters yet";
  ASSERT_EQ(Load(characters_), 1252);
  EXPECT_EQ(Load(characters_), Result(EngineError::kRecognitionDataLoaded));
  EXPECT_EQ(LoadWords(words_), 1);
  // The header refuses this one: its kind is 124 where a lexicon file has 125.
  EXPECT_EQ(LoadWords(characters_), Result(EngineError::kBadDataFile));
  EXPECT_EQ(UnloadRecognitionData(), 0);
  EXPECT_EQ(StatusGet(StatusWord::kCodePage), 0);

  // With one byte gone the first four sections still load. The fifth is the last one missing, so
  // its own error comes through instead of kBadDataFile.
  const std::string cut = characters_.substr(0, characters_.size() - 1);
  EXPECT_EQ(Load(cut), Result(EngineError::kMalformedData)) << "the last section is the templates";
  EXPECT_EQ(Load(characters_), Result(EngineError::kRecognitionDataLoaded))
      << "what there is stays";
  UnloadRecognitionData();
  EXPECT_EQ(Load(characters_), 1252);
}

// Whatever a damaged file says, it is refused or read safely, and a sound one loads afterwards.
TEST_F(RecognitionData, DamagedFilesDoNoHarm) {
  // The fixed seed gives the same damage in every run, so a failing round can be repeated.
  std::mt19937 random(5);
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 2'000;
  for (int round = 0; round < rounds; ++round) {
    const bool damages_words = round % 4 == 0;
    std::string damaged = damages_words ? words_ : characters_;
    // Most damage goes where the counts and offsets stand.
    const size_t reach = random() % 2 == 0 ? damaged.size() : std::min<size_t>(damaged.size(), 400);
    // The limit is drawn anew before each pass. One byte is always hit, a second follows two times
    // in three, a third after that one time in three, and never a fourth.
    for (unsigned i = 0; i <= random() % 3; ++i) {
      damaged[random() % reach] = static_cast<char>(random());
    }
    if (damages_words) {
      ASSERT_EQ(Load(characters_), 1252);
      LoadWords(damaged);
    } else {
      // The result isn't tested, for the damage may hit a byte that doesn't matter or write the
      // value that was there.
      Load(damaged);
    }
    ASSERT_EQ(UnloadRecognitionData(), 0);
  }
  EXPECT_EQ(Load(characters_), 1252);
  EXPECT_TRUE(HasDefaultCharacterSet());
}

}  // namespace
}  // namespace dorvane
