// The words that wait for their next run, and whose turn it is.
//
// New words are only taken from the lines when none that waits can be run. Those that are never
// finished otherwise are run to their end when the input ends or memory is low.
#ifndef DORVANE_ENGINE_WORDS_RUN_WAITING_WORDS_H_
#define DORVANE_ENGINE_WORDS_RUN_WAITING_WORDS_H_

#include "engine/classify/word.h"
#include "engine/words/building/word_building.h"

namespace dorvane {

// The next finished word in `word`; without one kWord means that there is none yet.
WordResult RecognizeLineWords(WordChunk*& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WAITING_WORDS_H_
