// Letters or digits? In "1O0" and "c0de" the characters around one decide what it is.
//
// Asked where a word is verified, so that lexicons and patterns see the result. What they leave
// open is settled at the end (letter_context.h).
#ifndef DORVANE_ENGINE_WORDS_SETTLE_DIGIT_RUNS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_DIGIT_RUNS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Lets each run of letters and digits in the word agree on one kind, where the readings allow it.
// False when a letter has none: nothing is decided then.
bool WordDigitRunPass(WordChunk& word);

// No word is an l alone. Read as the 1 that it looks like, too, it is joined with the number whose
// other figures stand apart.
void ReadLoneStroke(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_DIGIT_RUNS_H_
