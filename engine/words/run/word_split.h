// Cuts a word in two or more where a gap between its letters stands out, if the lexicons know the
// pieces.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_SPLIT_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_SPLIT_H_

#include "engine/words/measure/letter_gaps.h"

namespace dorvane {

// True when the word was cut. The new words stand behind it, in its line and in the queue.
bool SplitWord(WordChunk& word, const LetterGapTable& table, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_SPLIT_H_
