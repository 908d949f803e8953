// Fractions that are one character, but printed in three pieces: "2½".
#ifndef DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words. Joins small figures on both sides of a slash, the first one raised, so that
// "2½" doesn't become 21/2. Those that the code page lacks stay as they were read.
void JoinFractions(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_FRACTIONS_H_
