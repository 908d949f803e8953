// Characters that only the rest of their page tells. When all words are read, one judge after
// another goes over them (page_words.h): first it's told which are signs of money, then the figures
// are compared with each other, then the letters, then it's told what those are that look alike,
// and last of all worn words are compared with others that may be the same, and pairs of letters
// with those that may be printed there.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_

#include "engine/words/page/page_words.h"

namespace dorvane {

// Leaves there what is another character than it was read as, in the order in which it was found
// out: one may come twice.
const PageWords& ComparePageCharacters();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
