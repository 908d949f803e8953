// The last decisions about a word, which need the words beside it: how many characters its ink is,
// of which kind and alphabet each one is, its case and its accent.
//
// kSettlings in the .cpp lists them in their order.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_SETTLED_READINGS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_SETTLED_READINGS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words, whose neighbours have been read, too.
void SettleReadings(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_SETTLED_READINGS_H_
