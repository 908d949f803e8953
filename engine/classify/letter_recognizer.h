// The letter recogniser: gives a letter its ranked readings.
//
// Every letter image of a word comes here, when it is cut out and again whenever a pass changes it.
// What the document has taught is asked first, then the templates and networks of the recognition
// data; at the end, decisions between characters that look alike set the order right.
#ifndef DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_
#define DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_

#include <span>

#include "engine/classify/letter.h"

namespace dorvane {

struct WordChunk;

// Whether what is read is a letter of the word, or a piece of its ink between two cuts on trial.
enum class LetterOrigin { kWord, kPiece };

// Classifies the letter unless its readings are good enough already, and returns the confidence of
// the first one. `mode` is the number of the caller's pass, 0 to 2. With `only_if_weak` a letter
// below the usual threshold is classified; otherwise only its flags can ask for it.
int RecognizeLetter(const WordChunk& word, Letter& letter, int mode, bool only_if_weak,
                    LetterOrigin origin = LetterOrigin::kWord);

// Classifies the letter whatever readings it has, and returns the best confidence that was added.
int ChooseBlobCandidates(Letter& letter, const WordChunk& word, int mode,
                         LetterOrigin origin = LetterOrigin::kWord);

// Classifies the letter among the wanted characters alone and adds the best `count` of them, marked
// with kRestrictedReading. The result is the best confidence that one got, 0 for none.
int ChooseBlobCandidatesFor(Letter& letter, const WordChunk& word, int count,
                            std::span<const int> wanted);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LETTER_RECOGNIZER_H_
