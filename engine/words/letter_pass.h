// Looks for words that were cut or joined in the wrong place, now that their letters are known, and
// for those that are no text at all.
#ifndef DORVANE_ENGINE_WORDS_LETTER_PASS_H_
#define DORVANE_ENGINE_WORDS_LETTER_PASS_H_

#include "engine/classify/word.h"

namespace dorvane {

// May take neighbours into the word, but never frees the word itself.
void WordLetterPass(WordChunk*& word, int mode);
void WordLetterPassInit();  // before each page

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_LETTER_PASS_H_
