// The passes that every word goes through.
//
// A pass is a row of the stage table with the flags (WordFlag) that it needs, and those that make
// it superfluous. A word that isn't finished after its first run is run again when more of its page
// is known, and a last time at the end of the input.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_

#include <cstdint>

#include "engine/classify/word.h"
#include "engine/words/building/word_building.h"

namespace dorvane {

// A pass may free the word; it leaves null then.
using WordPass = void (*)(WordChunk*& word, RunMode mode);

struct WordStage {
  const char* name;
  WordPass pass;
  uint32_t required;  // all of them
  uint32_t skipped_by;
  uint32_t clears;
};

// The next finished word in `word`; without one kWord means that there is none yet.
WordResult RecognizeLineWords(WordChunk*& word);

enum class WordRun {
  kFinished,
  kWaits,          // for more templates or lines
  kWaitsForLines,  // for those below it
  kLimitReached,   // waits for the end of the input
  kGone = -1,      // freed, or not finished in the final run
};
WordRun RunWordStages(WordChunk*& word, RunMode mode);

// The word of the last word event no longer counts as being looked at.
void WordEventWordRelease(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_STAGES_H_
