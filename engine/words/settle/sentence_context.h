// Whether an O by itself is a word or a zero, told by its place in the sentence.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Tells a 0 that stands by itself from the word "O" of many languages.
void SettleLoneZero(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
