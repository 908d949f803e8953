// Words are told apart by the white between the outlines of neighbours, as the eye does it. Type is
// cut so that this white is nearly the same between all letters of a word, however wide the gaps
// between their boxes are: "AV" has it as "HI" has. A blank adds the same to it in a whole line,
// whether justified or not.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_

#include <span>

#include "engine/classify/letter.h"
#include "engine/lines/blob.h"

namespace dorvane {

// As a part of the height, which is that of tall letters.
double WhiteBetween(const Letter& left, const Letter& right, double height);

struct Neighbours {
  const Blob* left;
  const Blob* right;
};

double WhiteBetween(const Neighbours& neighbours, double height);

class WordWhite {
 public:
  // Measures a line whose tallest letters have this height, in columns. `known_blank` is the usual
  // white between two words of the page's lines so far, as a part of the height; 0 before any.
  WordWhite(std::span<const Neighbours> line, double height, double& known_blank);

  // Whether a new word starts with `right`. The allowance is white that says nothing, as a part of
  // the height.
  bool Parts(const Neighbours& neighbours, double allowance = 0) const;

  // How much wider the white is than any within a word, in columns.
  double Blank(const Neighbours& neighbours) const;

 private:
  // Both as parts of the height.
  double widest_ = 0;  // within a word
  double height_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_
