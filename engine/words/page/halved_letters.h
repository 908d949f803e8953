// Letters that were read as two: "clay" is "day", "rnade" is "made", "\Vhen" is "When", "the}'" is
// "they", and "it." is "it" where the foot of the t was taken for a full stop.
//
// Each half may look like a sure letter, and both words may be known. But both halves together look
// like a letter that the page has elsewhere, and one of them looks like no other of its kind. Only
// of capitals a page may have no other, and the lexicons tell.
#ifndef DORVANE_ENGINE_WORDS_PAGE_HALVED_LETTERS_H_
#define DORVANE_ENGINE_WORDS_PAGE_HALVED_LETTERS_H_

#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

// Their page must be the current one.
void JoinHalvedLetters(PageWords& page, const PageAlphabet& alphabet);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_HALVED_LETTERS_H_
