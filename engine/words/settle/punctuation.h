// The pass that decides by height and place what a letter can be: o, O or 0, a comma or an
// apostrophe. It also joins raised marks to the word that they belong to.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_PUNCTUATION_H_
#define DORVANE_ENGINE_WORDS_SETTLE_PUNCTUATION_H_

#include "engine/classify/word.h"

namespace dorvane {

void CheckWordPunctuation(WordChunk*& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_PUNCTUATION_H_
