// Capitals within words: in many letters only their height tells them from small ones.
#ifndef DORVANE_ENGINE_WORDS_LETTER_CASE_H_
#define DORVANE_ENGINE_WORDS_LETTER_CASE_H_

#include "engine/classify/word.h"

namespace dorvane {

// A capital among small letters that is no higher than they are becomes a small one.
void SettleInnerCapitals(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_LETTER_CASE_H_
