// Mends words whose letters were cut in the wrong place, fell in two or lost a stroke. The lexicons
// are asked whether the word makes sense with another reading.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_

#include "engine/classify/word.h"

namespace dorvane {

void VyConfusionPass(WordChunk& word);

// "I)." is a worn "D.", though lexicons know the I, and "I<7" is K7.
void RejoinHalvesOfCapitals(WordChunk& word);

// "the}'" is they, where no brace was opened.
void RejoinHalvesOfY(WordChunk& word);

// For a word that no lexicon knows. There an m that was cut reads "rn", as its halves look better,
// and a W "VV".
void RejoinCutLetters(WordChunk& word);

// Capitals behind a word's first letter become the small letters that look the same.
void GreekMapInnerLetters(WordChunk& word);

// In tight print they touch, and were cut into "wvvw.example.com".
void JoinWsOfAddresses(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_
