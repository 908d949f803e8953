// In tight print, an apostrophe stands over the foot of an A or an L: 'All, D'Arcy, L'Amour. It
// keeps clear of the letter there, as no piece that broke off does, and stands beside its ink, as
// accents don't.
#ifndef DORVANE_ENGINE_WORDS_CUT_KERNED_APOSTROPHES_H_
#define DORVANE_ENGINE_WORDS_CUT_KERNED_APOSTROPHES_H_

#include "engine/classify/word.h"

namespace dorvane {

bool IsApostropheBeside(const Blob& mark, const Blob& body);

// Letters are read in the order of their blobs, by their left edges, but the foot of the A may
// begin before the apostrophe.
void MoveLettersBehindApostrophes(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_KERNED_APOSTROPHES_H_
