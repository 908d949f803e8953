// Worn zeros lose their tops and feet, and the halves that are left touch those of the next zero:
// "276,000" looks like "276,(XX)".
#ifndef DORVANE_ENGINE_WORDS_CUT_TOUCHING_ZEROS_H_
#define DORVANE_ENGINE_WORDS_CUT_TOUCHING_ZEROS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Brackets around an X are left where they reach below the figures.
void PartTouchingZeros(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_TOUCHING_ZEROS_H_
