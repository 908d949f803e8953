// Whether a word needs no more passes. Once it is trusted, its letters teach the line's estimate
// and the page's templates, by which later words are read.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_COMPLETION_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_COMPLETION_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

bool WordPassDone(WordChunk*& word, RunMode mode);

// Whether a word of the zone that begins above `row` has not been recognised yet.
bool ZoneHasPendingWord(int zone, int32_t row);

// What speaks for the readings of a word. The first three are learnt as templates, too.
enum class WordFeed {
  kLetters,
  kLexicon,
  kHost,
  kEstimateOnly,
  kLineEnd,  // of the last word, whose neighbours have nothing to add
};

// Each reading teaches only once, however often this is called.
void FeedWordEstimates(WordChunk& word, WordFeed feed);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_COMPLETION_H_
