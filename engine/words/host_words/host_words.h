// Words that the host is asked about while recognition runs (Setting::kVerifyWordsByHost). How it
// reads and answers stands in host_word_request.h.
//
// The exchange is one word behind: an answered word waits until the next one has been answered, as
// the host may go back to it. Meanwhile it is out of the queue, but still in its line.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORDS_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORDS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Asks the host about the word, which waits from then on. In its place comes the one that has
// waited, with its answer, or null. A word that can't be told stays with the caller. -1 when it has
// no letters.
int HostWordOffer(WordChunk*& word);

// Asks about the waiting word again if the host wants that.
void HostWordExchangeRun();
WordChunk* HostWordPendingWord();  // null: none

// The word that has waited, with its answer in it, or null.
WordChunk* HostWordCollect();

void HostWordRelease(const WordChunk& word);  // it is freed, and waits no more

// A word that the host is asked about or has answered. It is what the host says: no pass changes it
// any more, nor joins it with others.
bool IsHostsWord(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORDS_H_
