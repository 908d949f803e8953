// What the words before a word tell of it: whether it starts a sentence, and whether "O" is a word
// there or a zero.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// By the words before it, if need be those of the last finished line.
bool StartsSentence(const WordChunk& word);

// Tells a 0 that stands by itself from the word "O" of many languages.
void SettleLoneZero(WordChunk& word);

// The next line may go on with the sentence, when this one is gone already.
void NoteFinishedLine(const TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
