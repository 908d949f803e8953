// Words of texts in two scripts: which of the two a word is written in.
#ifndef DORVANE_ENGINE_WORDS_WORD_SCRIPT_H_
#define DORVANE_ENGINE_WORDS_WORD_SCRIPT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Settles the script of a finished word with the help of its neighbours, and lets readings in that
// script win.
void WordScriptDecide(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_WORD_SCRIPT_H_
