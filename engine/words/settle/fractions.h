// Fractions and the numbers before them: "2½".
#ifndef DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words. Joins small figures on both sides of a slash, the first one raised, so that
// "2½" doesn't become 21/2; those that the code page lacks stay as they were read. And what stands
// before a fraction is made a number.
void SettleFractions(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_
