// Full stops and commas that touch the letter before them. The two are one piece of ink and read
// as some other letter, or as the letter alone: "it." becomes "iL" or "it".
#ifndef DORVANE_ENGINE_WORDS_CUT_TOUCHING_MARKS_H_
#define DORVANE_ENGINE_WORDS_CUT_TOUCHING_MARKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Parts them where the letter reads better alone.
void PartTouchingMarks(WordChunk& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_TOUCHING_MARKS_H_
