// Words that the page has more than once, compared with each other.
//
// Worn print spoils another letter each time. "hacbour" is no word; where it looks like "harbour"
// elsewhere on the page, and its c like no other c there, it's the same word.
#ifndef DORVANE_ENGINE_WORDS_PAGE_RETURNING_WORDS_H_
#define DORVANE_ENGINE_WORDS_PAGE_RETURNING_WORDS_H_

#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

// Their page must be the current one.
void MendReturningWords(PageWords& page, const PageAlphabet& alphabet);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_RETURNING_WORDS_H_
