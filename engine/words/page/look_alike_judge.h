// Decides whether a character is a figure, a capital, a small letter or a mark where these look
// alike: 1 I l | /, 0 O, 5 S and 8 B. What earlier passes made of it is only its first reading.
//
// It speaks when all words of the page are read. Bars and slashes are told by their place and shape
// (look_alike_marks.h). For the others, two things count: how much the character looks
// like those that known words and numbers prove on the same page, as far as these show that the
// page tells both forms apart, and how usual a kind is between its neighbours. Few words are like
// "sha1sums" and "getItem", but where the shape is clear, they stand. Columns and the like may tell
// what is expected, too (expected_kinds.h).
#ifndef DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_JUDGE_H_
#define DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_JUDGE_H_

#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

void JudgeLookAlikes(PageWords& page, const PageAlphabet& alphabet);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_JUDGE_H_
