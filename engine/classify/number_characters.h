// What numbers are made of, for all who ask whether a word is one.
#ifndef DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_
#define DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_

#include "engine/classify/letter.h"

namespace dorvane {

// The figure that a character is, or that it looks like: an O may be a 0. 0 for none.
char FigureLike(char character);
char FigureLike(const Letter& letter);

bool IsMoneySign(char character);
bool IsMoneySign(const Letter& letter);

// Between the figures of "12.50" and "8/9/21".
bool IsMarkWithinNumbers(char character);
bool IsMarkWithinNumbers(const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_
