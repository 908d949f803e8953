// The 1, I and l of a page, compared with each other when all are read.
//
// In "Item 1:" and "Part II" no neighbour tells figures from capitals, and each type has its own
// serifs and flags. But those in "1985" and "It" show how this page prints them.
#ifndef DORVANE_ENGINE_CLASSIFY_PAGE_STROKES_H_
#define DORVANE_ENGINE_CLASSIFY_PAGE_STROKES_H_

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

void NotePageStrokes(const WordChunk& word);  // a finished one

// Those that stand by themselves and look like another of the three than they were read as.
EngineVector<SettledCharacter> SettlePageStrokes();

void PageStrokesReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_PAGE_STROKES_H_
