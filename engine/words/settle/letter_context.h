// Letters, figures and marks that look the same, told apart by those beside them: a slash and a 1,
// a bracket and an l. Whether one is a figure, a capital or a small letter, the page decides in the
// end (look_alike_judge.h).
#ifndef DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words that no lexicon knows. Readings that were clear stay.
void SettleByNeighbours(WordChunk& word);

// Comments of programs start with "//", which lexicons take for "II", and "yes / no" has an I for
// them.
void SettleSlashes(WordChunk& word);

// Bars reach below the line. What doesn't is a letter; which one, the page decides.
void SettleBars(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
