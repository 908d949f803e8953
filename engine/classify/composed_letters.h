// Vietnamese letters carry up to two accents, too small and too many to be told by the shape of
// the whole letter. Where they are printed apart, the body is read without them, and each of them
// by its own shape.
#ifndef DORVANE_ENGINE_CLASSIFY_COMPOSED_LETTERS_H_
#define DORVANE_ENGINE_CLASSIFY_COMPOSED_LETTERS_H_

#include "engine/classify/letter.h"

namespace dorvane {

struct WordChunk;

// Replaces the readings by those of the body with the accents that were seen. Leaves the letter as
// it is when an accent isn't clear. `mode` as for RecognizeLetter.
void ReadComposedLetter(const WordChunk& word, Letter& letter, int mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_COMPOSED_LETTERS_H_
