// Tells words from specks, strokes and other ink that only looks like a word.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_

#include "engine/classify/word.h"

namespace dorvane {

// True when the word is no text. A bullet or dash that may stand alone is finished at once.
bool WordNoiseTest(WordChunk& word, int mode);
void RejectNoise(WordChunk& word);  // its letters read as nothing then

void WordNoiseReset();  // before each page

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_NOISE_H_
