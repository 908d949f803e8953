// The candidate chooser: gives a letter the readings that its shape alone suggests, from the
// templates and networks of the recognition data.
//
// The letter recogniser asks it, and so does whoever looks at a part of a letter, or wants to know
// how well a letter would pass for another character.
#ifndef DORVANE_ENGINE_CLASSIFY_LETTER_CANDIDATES_H_
#define DORVANE_ENGINE_CLASSIFY_LETTER_CANDIDATES_H_

#include <span>

#include "engine/classify/letter.h"

namespace dorvane {

struct WordChunk;

// Whether what is read is a letter of the word, or a piece of its ink between two cuts on trial.
enum class LetterOrigin { kWord, kPiece };

// Classifies the letter whatever readings it has, and returns the best confidence that was added.
// `mode` is the number of the caller's pass, 0 to 2.
int ChooseBlobCandidates(Letter& letter, const WordChunk& word, int mode,
                         LetterOrigin origin = LetterOrigin::kWord);

// Classifies the letter among the wanted characters alone and adds the best `count` of them, marked
// with kRestrictedReading. A letter may look like one that its place or height rules out: then it
// gets only what that character is mistaken for.
void ChooseBlobCandidatesFor(Letter& letter, const WordChunk& word, int count,
                             std::span<const int> wanted);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LETTER_CANDIDATES_H_
