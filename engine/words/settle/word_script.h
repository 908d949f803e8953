// Which alphabet a word is written in. In Greek and Cyrillic texts stand Latin names and addresses,
// and many letters look the same in both.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_WORD_SCRIPT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_WORD_SCRIPT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Lets a finished word have one alphabet, by its letters or by its neighbours. In other languages
// the letters of their own alphabet win over foreign ones that look nearly as well.
void WordScriptDecide(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_WORD_SCRIPT_H_
