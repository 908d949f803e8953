// The drop at the end of an f. On worn pages it breaks off and hangs over the next letter, which
// then looks like one with an accent: "for" reads "fór" or "fbr".
#ifndef DORVANE_ENGINE_WORDS_CUT_HANGING_DROPS_H_
#define DORVANE_ENGINE_WORDS_CUT_HANGING_DROPS_H_

#include "engine/classify/word.h"
#include "engine/words/cut/letter_building.h"

namespace dorvane {

// Gives such drops back to their f, if the two letters read better then.
void ReturnHangingDrops(WordChunk& word, const LetterLimits& limits);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_HANGING_DROPS_H_
