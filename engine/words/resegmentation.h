// Searches for other cuts between the letters of a word that reads badly.
#ifndef DORVANE_ENGINE_WORDS_RESEGMENTATION_H_
#define DORVANE_ENGINE_WORDS_RESEGMENTATION_H_

#include "engine/classify/word.h"

namespace dorvane {

void WordResegment(WordChunk& word, int mode);
void WordResegmentReset();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RESEGMENTATION_H_
