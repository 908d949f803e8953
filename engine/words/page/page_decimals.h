// The decimal points of a page, compared with each other when all are read.
//
// No lexicon knows whether "212,29" should have a point, but an invoice or a table writes all its
// sums alike. A comma that is no higher than their points is a worn one of them.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_DECIMALS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_DECIMALS_H_

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

void NotePageDecimals(const WordChunk& word);  // a finished one

EngineVector<SettledCharacter> SettlePageDecimals();

void PageDecimalsReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_DECIMALS_H_
