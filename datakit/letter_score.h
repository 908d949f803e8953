// Measures how well single letters are read: letters and digits of the fonts that no template was
// made from, upright and italic, in the sizes and resolutions of ordinary pages.
#ifndef DORVANE_DATAKIT_LETTER_SCORE_H_
#define DORVANE_DATAKIT_LETTER_SCORE_H_

#include <functional>
#include <ostream>
#include <vector>

#include "datakit/property_table.h"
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

// Answers the code that comes first, or 0 for none.
using LetterClassifier = std::function<int(const LetterSample&)>;

// A reading counts as right when it looks the same but for size and place: o O 0.
struct LetterScores {
  struct Character {
    int code = 0;
    int samples = 0;
    int right = 0;
    double Share() const { return static_cast<double>(right) / samples; }
  };
  struct Confusion {
    int code = 0;
    int read_as = 0;
    int count = 0;
  };

  double Share() const;

  std::vector<Character> characters;  // worst first
  std::vector<Confusion> confusions;  // most frequent first
};

// Calls the classifier with at least 100 samples of each character, always the same ones.
LetterScores ScoreLetters(const CodePageCharacters& characters, const LetterClassifier& classify);

void PrintScores(const LetterScores& scores, std::ostream& out);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LETTER_SCORE_H_
