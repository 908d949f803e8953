// The letters of a page, compared with each other when all are read.
//
// In small or worn print a letter loses its thin strokes and looks like another. The same strokes
// are gone from all of its kind on the page, and those in words of the lexicon show what they are.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_LETTERS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_LETTERS_H_

#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

// Those in unknown and short words that look like others than they were read as, and in other words
// those that were hardly read.
// Adds to the alphabet what several words prove together.
void SettlePageLetters(PageWords& page, PageAlphabet& alphabet);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_LETTERS_H_
