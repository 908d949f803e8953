// Words are told apart by the white between the outlines of neighbours, as the eye does it. Type is
// cut so that this white is nearly the same between all letters of a word, however wide the gaps
// between their boxes are: "AV" has it as "HI" has. A blank adds the same to it in a whole line,
// whether justified or not.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_

#include <span>

#include "engine/classify/letter.h"
#include "engine/lines/blob.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// As a part of the height, which is that of tall letters.
double WhiteBetween(const Letter& left, const Letter& right, double height);

struct Neighbours {
  const Blob* left;
  const Blob* right;
};

double WhiteBetween(const Neighbours& neighbours, double height);

// How far the strokes of a line lean to the right, in columns a row. The white between italics is
// that between the same letters set upright.
class LineLean {
 public:
  explicit LineLean(std::span<const Neighbours> line);

  double At(int32_t column) const;  // 0 in upright type

 private:
  double lean_ = 0;              // of the line's italics
  EngineVector<int32_t> turns_;  // where they begin and end
};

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
  struct Measured {
    Neighbours neighbours;
    double white;
  };

  double White(const Neighbours& neighbours) const;
  double Measure(const Neighbours& neighbours) const;

  double widest_ = 0;  // within a word, as a part of the height
  double height_;
  LineLean lean_;
  EngineVector<Measured> line_;  // from left to right, as each is asked for several times
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_WORD_WHITE_H_
