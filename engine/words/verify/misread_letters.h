// The word that the lexicons have in place of one that was misread in a letter or two.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_MISREAD_LETTERS_H_
#define DORVANE_ENGINE_WORDS_VERIFY_MISREAD_LETTERS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For a word that no lexicon knows: prefers the readings with which one would. The fewest letters
// change that make a word of it, and those only to what they look like too, unless they were read
// so badly that they may be anything; then it must be the only word. False when there is none.
bool MendMisreadLetters(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_MISREAD_LETTERS_H_
