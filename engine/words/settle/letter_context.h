// Letters, figures and brackets that look the same, told apart by those beside them: a 6 and an ó,
// an L and a bracket.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words that no lexicon knows. Readings that were clear stay.
void SettleByNeighbours(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
