// Many letters have the same shape as capitals and as small ones. Only their height tells which
// they are.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_LETTER_CASE_H_
#define DORVANE_ENGINE_WORDS_SETTLE_LETTER_CASE_H_

#include "engine/classify/word.h"

namespace dorvane {

// A capital among small letters that is no higher than they are becomes a small one.
void SettleInnerCapitals(WordChunk& word);

// In "Physics" set in small capitals, the s is as high as the H and the Y, and so is one, too.
void SettleSmallCapitals(WordChunk& word);

// Letters of a finished word that have the same shape in both cases get the one that is as high in
// the other words of the line.
void SettleCaseByLine(WordChunk& word);

// In a finished word whose letters don't tell where its lines run, those of a word beside it tell
// whether the first letter is a capital.
void SettleCaseByNeighbour(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_LETTER_CASE_H_
