// Letters that touch are read as one glyph, and the templates offer every text that looks much like
// it: "hi" may as well be "in" or "th". Which of them it is, the strokes tell that rise above small
// letters: at the end of "hi" there is one, at the end of "in" none.
#ifndef DORVANE_ENGINE_CLASSIFY_TOUCHING_TOPS_H_
#define DORVANE_ENGINE_CLASSIFY_TOUCHING_TOPS_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/letter.h"

namespace dorvane {

// How far the ink at the top of a glyph stands from its sides.
class TouchingTops {
 public:
  explicit TouchingTops(const Letter& letter);

  // False when a stroke rises at one end of the text, and none of the ink there, or the other way
  // round. Always true for a text without such strokes.
  bool MayBe(std::string_view text) const;

 private:
  int left_ = 0, right_ = 0;  // in percent of the width
};

// Whether an f stands at one end of the text, but the ink doesn't bend over there, or a t, but the
// ink is no wider at the height of its bar, or an i, but the ink is a whole stem as high as an l.
// Where print is worn, hooks and bars are gone, and dots have run into their stems. 0 for the
// height of an x where it isn't known.
bool LacksHook(const Letter& letter, std::string_view text);
bool LacksBar(const Letter& letter, std::string_view text);
bool LacksDot(const Letter& letter, std::string_view text, int32_t x_height);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_TOUCHING_TOPS_H_
