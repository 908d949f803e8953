// Marks, strokes and worn letters that look alike, told apart by where they stand on their line.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_MARKS_BY_PLACE_H_
#define DORVANE_ENGINE_WORDS_SETTLE_MARKS_BY_PLACE_H_

#include "engine/classify/word.h"
#include "engine/words/measure/reference_bands.h"

namespace dorvane {

// A comma hangs from the baseline, a full stop stands on it, an apostrophe high above.
void TellMarksByPlace(WordChunk& word, const ReferenceBands& bands);

// What reads as an l is an i if there is white below its top.
void ReadStrokesWithDots(WordChunk& word, const ReferenceBands& bands);

// In "Jr.13" the 1 may look like an apostrophe or a t, and in "Jr.30" the 0 like a degree sign. But
// none of these stands like the figure beside it.
void MakeRaisedFigures(WordChunk& word);

// Two underscores on either side of a name, as of __init__, touch in most types and read as one,
// but one is hardly wider than other characters.
void ReadTouchingUnderscores(WordChunk& word);

// Before the last figures of a card's number, what is as small as the stars around it is one, too:
// "****A***1234".
void ReadStarsOfMask(WordChunk& word);

// What stands in the tick boxes of a form is an x, and no "I" or "v" that would be read with the
// words beside it. Boxes may also hold figures and letters.
void ReadTicks(WordChunk& word);

// Lists begin their entries with ticks and squares that no code page has. They are bullets, not a 1
// or a v.
void ReadListMark(WordChunk& word);

// The dot of "Home · About", which looks like a full stop, an apostrophe or a speck.
void ReadDotBetweenWords(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_MARKS_BY_PLACE_H_
