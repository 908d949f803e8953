// The digits of a page, compared with each other when all are read.
//
// No lexicon knows which number is right, but a page prints every 3 alike. One that has filled in
// until it could be a 5 still looks like the other 3s of the page more than like its 5s, and most
// of those show what they are.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_DIGITS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_DIGITS_H_

#include "engine/words/page/page_words.h"

namespace dorvane {

void SettlePageDigits(PageWords& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_DIGITS_H_
