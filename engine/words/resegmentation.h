// Searches for other cuts between the letters of a word that reads badly.
//
// The word may be cut at many places; each piece of ink between two of them may be a letter. The
// search reads the most promising pieces first, and ends with the row of pieces that reads best.
#ifndef DORVANE_ENGINE_WORDS_RESEGMENTATION_H_
#define DORVANE_ENGINE_WORDS_RESEGMENTATION_H_

#include "engine/classify/word.h"

namespace dorvane {

void WordResegment(WordChunk& word, int mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RESEGMENTATION_H_
