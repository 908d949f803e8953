/*
 * Draws one sentence and takes its words through recognition and then verification, each word
 * through both before the next begins. The text is collected after each stage and compared with
 * what was drawn, so a failure tells which stage went wrong.
 */
#include "engine/words/word_recognition.h"

#include <gtest/gtest.h>

#include "engine/words/word_stages.h"
#include "engine/words/word_verification.h"
#include "testkit/drawn_line.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;

// Words in a real font, read with the real recognition data.
class WordRecognition : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }
  testkit::WordReader reader_{DORVANE_SOURCE_DIR "/data"};
};

// Puts the readings of each letter in brackets of their own, which shows where the word was cut
// into letters.
std::string ReadingsOf(const WordChunk& word) {
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    text += "[" + testkit::ReadingsOf(*letter) + "]";
  }
  return text;
}

TEST_F(WordRecognition, ReadsCleanPrint) {
  const std::string text =
      "The quick brown fox jumps over the lazy dog while 25 judges, mixing five (black) wizards; "
      "say: \"No, it isn't half-bad!\" Why?";
  DrawnLine line(DrawText(text));
  std::string read, verified;
  for (size_t i = 0; i < line.size(); ++i) {
    WordRecognizeStage(line.word(i), kFirstRun);
    // Taken before verification, which works on the same word.
    read += DrawnLine::TextOf(*line.word(i)) + " ";
    std::cout << ReadingsOf(*line.word(i)) << "\n";
    VerifyWord(line.word(i), kFirstRun);
    verified += DrawnLine::TextOf(*line.word(i)) + " ";
  }
  // Each word is followed by a blank, the last one too.
  EXPECT_EQ(read, text + " ");
  EXPECT_EQ(verified, text + " ");
}

}  // namespace
}  // namespace dorvane
