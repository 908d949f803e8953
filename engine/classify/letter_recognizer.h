// The letter recogniser: gives a letter its ranked readings.
//
// Every letter image of a word comes here, when it is cut out and again whenever a pass changes it.
// What the document has taught is asked first, then the templates and networks of the recognition
// data; at the end, decisions between characters that look alike set the order right.
#ifndef DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_
#define DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_

#include "engine/classify/letter.h"
#include "engine/classify/letter_candidates.h"

namespace dorvane {

struct WordChunk;

// Classifies the letter unless its readings are good enough already, and returns the confidence of
// the first one. `mode` is the number of the caller's pass, 0 to 2. With `only_if_weak` a letter
// below the usual threshold is classified; otherwise only its flags can ask for it.
int RecognizeLetter(const WordChunk& word, Letter& letter, int mode, bool only_if_weak,
                    LetterOrigin origin = LetterOrigin::kWord);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_
