// Whether a word needs no more passes. Once it is trusted, its letters teach the line's estimate
// and the page's templates.
#ifndef DORVANE_ENGINE_WORDS_WORD_COMPLETION_H_
#define DORVANE_ENGINE_WORDS_WORD_COMPLETION_H_

#include "engine/classify/word.h"

namespace dorvane {

bool WordPassDone(WordChunk*& word, int mode);

// `feed` says what speaks for the word: 0 to 4.
void FeedWordEstimates(WordChunk& word, int feed);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_WORD_COMPLETION_H_
