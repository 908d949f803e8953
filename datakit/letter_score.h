// Measures how well single characters are read, upright and italic, in the sizes and resolutions of
// ordinary pages. The fonts should be some that no template was made from.
#ifndef DORVANE_DATAKIT_LETTER_SCORE_H_
#define DORVANE_DATAKIT_LETTER_SCORE_H_

#include <functional>
#include <ostream>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "datakit/property_table.h"
#include "testkit/font.h"
#include "testkit/page_image.h"

namespace dorvane::datakit {

struct LetterSample {
  int code = 0;
  double points = 0;
  int dpi = 0;
  testkit::PageImage image;  // tight around the ink
  // Of the line that the letter would stand in, in pixels.
  int baseline = 0;  // row of the image that letters like x end on; may lie outside
  int x_height = 0;
  int capital_height = 0;
};

// Answers the codes of all readings, the best one first.
using LetterClassifier = std::function<std::vector<int>(const LetterSample&)>;

struct LetterScores {
  struct Count {
    double Share() const { return samples != 0 ? static_cast<double>(right) / samples : 0; }
    int samples = 0;
    int right = 0;
  };
  struct Character : Count {
    int code = 0;
  };
  struct Family : Count {
    std::string name;
  };
  struct Confusion {
    int code = 0;
    int read_as = 0;  // 0 for nothing
    int count = 0;
  };

  double Share() const;

  std::vector<Family> families;       // in the order of the fonts
  std::vector<Character> characters;  // worst first
  std::vector<Confusion> confusions;  // most frequent first
};

// Letters and digits. The first reading counts, as right also when it looks the same but for size
// and place: o O 0. Each character has 30 samples in every upright and italic face, always the same
// ones.
LetterScores ScoreLetters(std::span<const testkit::FontFile> fonts,
                          const CodePageCharacters& characters, const LetterClassifier& classify);

// All other marks. One is right when it is among the readings, or another mark of its shape: the
// line tells a comma from an apostrophe, but not that a letter is one.
LetterScores ScoreMarks(std::span<const testkit::FontFile> fonts,
                        const CodePageCharacters& characters, const LetterClassifier& classify);

void PrintScores(std::string_view title, const LetterScores& scores, std::ostream& out);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LETTER_SCORE_H_
