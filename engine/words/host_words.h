// Words that the host is asked about while recognition runs (Setting::kVerifyWordsByHost).
//
// At most one word is with the host at a time. It is out of the queue, but still in its line.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_H_

#include "engine/classify/word.h"

namespace dorvane {

// -1 when the word has nothing to ask for.
int HostWordOffer(WordChunk*& word);

void HostWordExchangeRun();
WordChunk* HostWordPendingWord();  // null: none

// The word whose answer has arrived, with the answer in it, or null.
WordChunk* HostWordCollect();

void HostWordRelease(bool free_word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_H_
