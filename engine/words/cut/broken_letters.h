// Letters that fell apart. Thin lines get lost in small print and on worn pages, and an h, n or m
// then lies there as bars side by side. Each bar reads well, so nobody would doubt "tlle"; but no
// letter is a bar of the height of an x.
#ifndef DORVANE_ENGINE_WORDS_CUT_BROKEN_LETTERS_H_
#define DORVANE_ENGINE_WORDS_CUT_BROKEN_LETTERS_H_

#include "engine/words/cut/letter_building.h"

namespace dorvane {

// Joins such parts with what stands close to them, so that the word reads best.
void JoinBrokenLetters(WordChunk& word, const LetterLimits& limits);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_BROKEN_LETTERS_H_
