/*
 * Sets up the engine's shared state with a recognition data file, then gives it one drawn letter
 * at a time and collects the codes of its guesses. The constructor resets status, settings and
 * languages before it loads the data, and the destructor unloads the data before it resets them
 * again. Read changes the resolution only when a sample's differs from the last one.
 */
#include "datakit/letter_reader.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/recognition_data.h"
#include "engine/classify/word.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/data_writer.h"
#include "testkit/letter_art.h"

namespace dorvane::datakit {
namespace {

// Below this many dots per inch the coarse mode is set: 200 is coarse, 230 is normal.
constexpr int kLowestFineResolution = 230;

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("can't read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

LetterReader::LetterReader(const std::string& data_file) {
  StatusInit();
  SettingsDefaults();
  LanguagesInit();
  const std::string data = ReadFile(data_file);
  testkit::DataStream stream(data);
  if (LoadRecognitionData(stream) <= 0) {
    // No destructor runs when the constructor throws, so the data has to be unloaded here.
    UnloadRecognitionData();
    throw std::runtime_error("broken recognition data: " + data_file);
  }
  // Letters are read with more patience when words can be looked up, as on an ordinary page.
  StatusSet(StatusWord::kLexiconsLoaded, 1);
}

LetterReader::~LetterReader() {
  UnloadRecognitionData();
  LanguagesShutdown();
  SettingsDefaults();
  StatusInit();
}

void LetterReader::SelectResolution(int dpi) {
  dpi_ = dpi;
  SetRecognitionResolution(dpi, dpi);
  MpdResolutionChanged(0);
  const bool is_coarse = dpi < kLowestFineResolution;
  SettingSet(Setting::kResolutionMode,
             static_cast<int32_t>(is_coarse ? ResolutionMode::kCoarse : ResolutionMode::kNormal));
}

std::vector<int> LetterReader::Read(const LetterSample& sample) {
  // dpi_ starts at 0, so the first real resolution is always set.
  if (sample.dpi != dpi_) SelectResolution(sample.dpi);
  testkit::DrawnLetter drawn(sample.image, 100, 100);
  TextLineRec line;
  // There is no line to measure, so the sample's x-height stands in for both sizes.
  line.spacing.letter_height = sample.x_height;
  line.spacing.letter_width = sample.x_height;
  WordChunk word;
  word.box = drawn.letter.box;
  word.line = &line;
  RecognizeLetter(word, drawn.letter, 0, true);
  std::vector<int> codes;
  // Without guesses the result is empty.
  for (const Guess* guess = drawn.letter.guesses; guess != nullptr; guess = guess->next) {
    codes.push_back(guess->FirstCode());
  }
  return codes;
}

}  // namespace dorvane::datakit
