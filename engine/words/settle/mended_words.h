// Mends words whose letters lost a stroke or fell in two. The lexicons are asked whether the word
// makes sense with another reading. So a host that is asked about words sees them mended; what only
// the whole page tells comes later (halved_letters.h).
#ifndef DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_

#include "engine/classify/word.h"

namespace dorvane {

void VyConfusionPass(WordChunk& word);

// For a word that no lexicon knows, on a page that may have no other m: one that was cut reads
// "rn", as its halves look better.
void RejoinCutLetters(WordChunk& word);

// Capitals behind a word's first letter become the small letters that look the same.
void GreekMapInnerLetters(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_MENDED_WORDS_H_
