// The capitals and figures of a page that look alike, compared with each other when all are read:
// B and 8, S and 5.
//
// In "Room B12" and "Plan B" no neighbour tells which one it is, and types differ more than the two
// do within one. But the capitals in words and the figures in long numbers show how this page
// prints them.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_TWINS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_TWINS_H_

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

void NotePageTwins(const WordChunk& word);  // a finished one

// Those in codes and by themselves that look like the other one.
EngineVector<SettledCharacter> SettlePageTwins();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_TWINS_H_
