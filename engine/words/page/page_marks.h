// Whether a mark on the baseline is a comma or a full stop, a semicolon or a colon, is decided
// here, last of all, for all marks at the ends of words and within numbers. What was decided before
// is only a reading.
//
// Worn commas lose their tails and look like full stops. But what is left still hangs lower, and
// leans. That, the words around a mark (mark_context.h) and the blank behind it add up. A missing
// tail counts as much as the page keeps the others, and numbers are written as the page writes the
// others.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_MARKS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_MARKS_H_

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// For a line whose words are finished, while the next one is there.
void NotePageMarks(const TextLineRec& line);

EngineVector<SettledCharacter> SettlePageMarks();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_MARKS_H_
