// Joins a word with its neighbours where the gap between them is no more than a gap between
// letters: in spaced print, in numbers, in rows of dots, or because the lexicons know only the
// whole.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_MERGE_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_MERGE_H_

#include "engine/words/measure/letter_gaps.h"

namespace dorvane {

// The neighbours that are joined to the word are freed.
void MergeWithNext(WordChunk& word, GapLimits& limits, RunMode mode);
void MergeWithPrevious(WordChunk& word, GapLimits& limits, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_MERGE_H_
