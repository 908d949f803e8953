// Looks for words that were cut or joined in the wrong place.
#ifndef DORVANE_ENGINE_WORDS_LETTER_PASS_H_
#define DORVANE_ENGINE_WORDS_LETTER_PASS_H_

#include "engine/classify/word.h"

namespace dorvane {

void WordLetterPass(WordChunk*& word, int mode);
void WordLetterPassInit();  // before each page

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_LETTER_PASS_H_
