// Letters that look the same, told apart by the place of their word in the sentence and by the
// words beside it: "O" and "0", "In" and "ln", "Part III". Those within a word stand in
// letter_context.h.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// By the words before it, if need be those of the last finished line.
bool StartsSentence(const WordChunk& word);

// Tells a 0 that stands by itself from the word "O" of many languages.
void SettleLoneZero(WordChunk& word);

// Within a sentence "la" is more likely than "Ia" and "in" than "In", where the language has both.
void SettleFirstStroke(WordChunk& word);

// Dictionaries number what a word means, as in "leap n. 1. a jump", and "34 (1)" is an issue.
void SettleLoneOne(WordChunk& word);

// In "Part III, page 2" the lexicon knows "Ill", which only a sentence starts with.
void SettleRomanThree(WordChunk& word);

// The next line may go on with the sentence, when this one is gone already.
void NoteFinishedLine(const TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_SENTENCE_CONTEXT_H_
