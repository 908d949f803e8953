// The verdict on a word that the end of a line cuts in two (line_end_hyphen.h).
#ifndef DORVANE_ENGINE_WORDS_VERIFY_HYPHEN_JOIN_H_
#define DORVANE_ENGINE_WORDS_VERIFY_HYPHEN_JOIN_H_

#include "engine/classify/word.h"

namespace dorvane {

// When the lexicons know the word and its other half as one, both get the verdict on the whole.
void HyphenJoinLines(WordChunk& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_HYPHEN_JOIN_H_
