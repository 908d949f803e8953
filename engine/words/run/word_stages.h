// The passes that every word goes through.
//
// A pass is a row of the stage table with the flags (WordFlag) that it needs, and those that make
// it superfluous. A word that isn't finished after its first run is run again when more of its page
// is known, and a last time at the end of the input. Whose turn it is tells waiting_words.h.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_

#include "engine/classify/word.h"

namespace dorvane {

enum class WordRun {
  kFinished,
  kWaits,          // for more templates or lines
  kWaitsForLines,  // for those below it
  kLimitReached,   // waits for the end of the input
  kGone = -1,      // freed, or not finished in the final run
};
WordRun RunWordStages(WordChunk*& word, RunMode mode);

// Whether there is now what the word has waited for.
bool WordIsDue(const WordChunk& word);

// The first word of the queue is run to its end; null when it was freed.
WordChunk* RunQueuedWordStages();

// Takes a finished word from the queue, with the reading that each letter keeps.
void LineWordsFinish(WordChunk& word);

// Adds the word to what the run has read so far.
void CountCharacters(const WordChunk& word);

// The word of the last word event no longer counts as being looked at.
void WordEventWordRelease(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_
