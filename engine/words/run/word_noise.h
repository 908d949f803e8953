// Tells words from specks, strokes and other ink that only looks like a word.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_

#include "engine/classify/word.h"

namespace dorvane {

// True when the word is no text: its letters read as nothing then. A bullet or dash that may stand
// alone is finished at once.
bool WordNoisePass(WordChunk& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_
