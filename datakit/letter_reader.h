// Reads single letters with the engine's letter recogniser and a recognition data file.
#ifndef DORVANE_DATAKIT_LETTER_READER_H_
#define DORVANE_DATAKIT_LETTER_READER_H_

#include <string>
#include <vector>

#include "datakit/letter_score.h"
#include "engine/classify/letter.h"

namespace dorvane::datakit {

// Only one at a time: the engine has one state.
class LetterReader {
 public:
  // Throws when the data can't be loaded.
  explicit LetterReader(const std::string& data_file);
  ~LetterReader();
  LetterReader(const LetterReader&) = delete;
  LetterReader& operator=(const LetterReader&) = delete;

  // The codes that it could be, the best one first. The letter stands alone, as the first word of
  // an ordinary line.
  std::vector<int> Read(const LetterSample& sample);

 private:
  void SelectResolution(int dpi);

  int dpi_ = 0;
};

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LETTER_READER_H_
