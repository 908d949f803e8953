// Roman numbers: "Chapter XIV", "Table II". Lexicons don't have them, and their strokes look like
// figures and small letters, or like an H where two of them touch.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Reads strokes as capitals, and an H without a bar as two, where that makes the word such a
// number. "X11" stays, as no more of its strokes look like capitals than like figures.
void SettleRomanNumber(WordChunk& word);

// Not when it's of one letter, or of strokes alone: "II" may still be 11.
bool ReadsRomanNumber(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_ROMAN_NUMBERS_H_
