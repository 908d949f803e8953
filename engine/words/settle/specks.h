// Takes dirt out of words that is too small for any mark of their print.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_SPECKS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_SPECKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// What reads as a mark, but has less ink than any of the text, or floats where none does.
void DropSpecks(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_SPECKS_H_
