// Characters that only the rest of their page tells: those that look alike are compared with each
// other when all are read. What is compared, and how, stands in page_digits.h and the other files
// of that name.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

void NoteForComparisons(const WordChunk& word);  // a finished one

// The characters that are others than they were read as. Of several for one place the first counts.
EngineVector<SettledCharacter> ComparePageCharacters();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_COMPARISONS_H_
