// The small raised o or a of "2.º", "1ª" and "№", which most typefaces underline by itself.
#ifndef DORVANE_ENGINE_CLASSIFY_UNDERLINED_LETTER_H_
#define DORVANE_ENGINE_CLASSIFY_UNDERLINED_LETTER_H_

#include "engine/classify/letter.h"

namespace dorvane {

struct WordChunk;

// Whether the letter's lowest piece is a stroke under all the rest.
bool IsUnderlinedAlone(const Letter& letter);

// Reads such a letter without its line: as º or ª, and the o as a degree sign where the language
// has no ordinals. Any other keeps its readings.
void ReadUnderlinedLetter(const WordChunk& word, Letter& letter, int mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_UNDERLINED_LETTER_H_
