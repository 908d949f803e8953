// Whether letters are printed upright or in italics, and which strokes may be slashes then. A word
// may hold both types, but what stands between two of its marks is in one: "--file=NAME".
#ifndef DORVANE_ENGINE_WORDS_MEASURE_TYPE_SLANT_H_
#define DORVANE_ENGINE_WORDS_MEASURE_TYPE_SLANT_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// A single stroke, or what reads as an i but has no dot.
bool MayBeSlash(const Letter& letter);

// The run between two marks that begins with this letter, or is this mark, ends before the answer.
Letter* EndOfRun(Letter& first);

// How many more of these letters are in italics than upright. Strokes don't count, for slashes lean
// as well.
int SlantOf(const Letter* first, const Letter* end);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_TYPE_SLANT_H_
