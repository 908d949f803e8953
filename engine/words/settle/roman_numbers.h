// Two strokes of a Roman number whose serifs touch look like an H: "VHI" is VIII.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Where an H without a bar makes the word such a number, read as two strokes.
void PartTouchingStrokes(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_
