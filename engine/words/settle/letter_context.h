// Letters that look the same, told apart by those beside them: 0 and O in "10:02", l, I and 1 in
// "lista_01.png", 5 and S in "S52". These rules have the last word, after all passes.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words that no lexicon knows. Readings that were clear stay.
void SettleLookAlikes(WordChunk& word);

// Comments of programs start with "//", which lexicons take for "II", and "yes / no" has an I for
// them.
void SettleSlashes(WordChunk& word);

// A bar reaches below the capitals beside it. In "I. INTRODUCTION" nothing does.
void SettleBarsAmongCapitals(WordChunk& word);

// Whether a name from `first` to `last` ends in a 1, as "file1" does, and not in an l: it reads so
// first, isn't the plain bar that a 1 is in no font, and no lexicon knows the word with an l.
bool EndsInOne(const Letter& first, const Letter& last);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_LETTER_CONTEXT_H_
