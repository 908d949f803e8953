#include "engine/words/word_noise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/words/filler_runs.h"
#include "engine/words/word_stages.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// In the last run a word that no lexicon knows is text if its letters are.
TEST(WordNoise, LettersOfAnUnknownWordAreText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  struct Case {
    std::vector<std::string> letters;
    uint16_t first_sources;
    bool is_noise;
  };
  const Case kCases[] = {
      {{"d 600", "o 600", "x 600", "y 600"}, kFromClassifier, false},
      {{"d 600", "o 600", "x 600", "y 600"}, kFromLearnt | kFromSteadiestTemplate, false},
      {{"~ 600", "o 100", "~ 600", "y 100"}, kFromClassifier, true},
  };
  for (const Case& test : kCases) {
    testkit::MadeWord word(test.letters);
    word->marks |= kBlobLetterSize;
    word.letter(0).guesses->sources = test.first_sources;
    EXPECT_EQ(WordNoiseTest(*word, kFinalRun), test.is_noise) << word.Text();
  }
}

// Some of a row of dots may read as something else; a mark above them is none of the row.
TEST(FillerRuns, OnlyWhatStandsInTheRowBecomesAFiller) {
  SetRecognitionResolution(300, 300);
  testkit::MadeWord word({". 900", ". 900", ". 900", ", 900", "' 900"});
  word->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
  for (int i = 0; i < 4; ++i) word.letter(i).box.top = 24;
  word.letter(4).box.bottom = 8;
  EXPECT_TRUE(FillerRunCheck(*word));
  EXPECT_EQ(word.Text(), "....'");
}

// Each of them is a word, so small that it would be dirt if it stood alone.
TEST(WordNoise, SpacedFullStopsAreText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  for (const char* family : {"Liberation Sans", "Lato"}) {
    const std::string text = reader.ReadTrueLines(
        testkit::DrawText("Well . . . I do not know . . . maybe.\nThe next day came and went.\n",
                          {.font = testkit::InstalledFont(family), .points = 11}));
    EXPECT_EQ(std::count(text.begin(), text.end(), '.'), 8) << text;
  }
}

}  // namespace
}  // namespace dorvane
