// Takes dirt out of words that is too small for any mark of their print.
#ifndef DORVANE_ENGINE_WORDS_CUT_SPECKS_H_
#define DORVANE_ENGINE_WORDS_CUT_SPECKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// One of the two dots above an ö, with the other one beside it: however small, it's no speck.
bool IsDotOfPair(const WordChunk& word, const Rect& dot);

// Takes specks out of a word that has no letters yet. One beside a letter would be read as a mark,
// and one below it as a part of the letter.
void DropSpecks(WordChunk& word);

// The same for a finished word: what reads as a mark, but has less ink than any of the text.
void DropSpecksAmongLetters(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_SPECKS_H_
