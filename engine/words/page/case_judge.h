// Decides whether a letter is a capital or a small one where both have the same shape, as o and O,
// s and S.
//
// It speaks when all words of a line are read, and nobody after it asks again. What counts is how
// high a letter is beside those that have a shape of their own in each case, so that "getItem",
// "OpenSSL" and "iPod" stand as they are printed. Only where that doesn't tell do its neighbours.
// Prose is compared with prose and typed words with typed ones, as both may share a line.
#ifndef DORVANE_ENGINE_WORDS_PAGE_CASE_JUDGE_H_
#define DORVANE_ENGINE_WORDS_PAGE_CASE_JUDGE_H_

#include "engine/classify/word.h"

namespace dorvane {

// Of a line whose words are finished.
void NoteCaseHeights(const TextLineRec& line);

// For a finished word, as others are measured by it, and once more when all of its line are.
void JudgeCase(WordChunk& word);

// As no letter with an accent is.
bool IsAsHighAsCapitals(const WordChunk& word, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_CASE_JUDGE_H_
