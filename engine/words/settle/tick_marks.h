// The ticks and crosses in the cells of a table. As there are no characters for them, they are read
// as slashes and as X.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_TICK_MARKS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_TICK_MARKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Whether the word is one by its ink, whatever it reads as, and as far from others as cells are.
// One that explains those of its table is, too: "/ = included".
bool IsTickMark(const WordChunk& word);

void ReadTickMark(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_TICK_MARKS_H_
