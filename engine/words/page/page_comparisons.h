// Characters that only the rest of their page tells. When all words are read, one judge after
// another goes over them (page_words.h): first it's told which are signs of money, then the figures
// are compared with each other, then the letters, and last of all it's told what those are that
// look alike.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_

#include "engine/classify/settled_character.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// The characters that are others than they were read as, in the order in which it was found out:
// one may come twice.
EngineVector<SettledCharacter> ComparePageCharacters();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
