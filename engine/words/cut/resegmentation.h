// Searches for other cuts between the letters of a word that reads badly.
//
// The word may be cut at many places. The ink between two of them is a chunk, which may be a
// letter; chunks that cover the whole word are a row. The search
//   1. reads chunks, the most promising ones first, until they make a row;
//   2. judges the best row, which will do when all its letters read well, or fairly in a word that
//      the lexicons know;
//   3. otherwise cuts its doubtful chunks wherever a path leads through them, reads all that may be
//      a letter there, and judges again, a few times at most.
// In the end the word gets the letters of the best row that the lexicons know, or of the best one
// if that reads much better. One that is still unknown in its last run is read in all ways, and
// gets the letters of the most likely word (known_row.h). One that is nearly a number becomes one if
// it can (number_row.h), whatever the lexicons know. In a typewritten word each place is one
// letter, and there is one row.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEGMENTATION_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEGMENTATION_H_

#include "engine/classify/word.h"

namespace dorvane {

void WordResegment(WordChunk& word, RunMode mode);

// Only to find a number (number_row.h). When there is none, the word is left to be read again.
bool WordResegmentAsNumber(WordChunk& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEGMENTATION_H_
