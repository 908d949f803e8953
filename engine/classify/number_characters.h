// What numbers are made of, for all who ask whether a word is one.
#ifndef DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_
#define DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_

#include <cstddef>
#include <string_view>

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

// The number of a card is masked before its last figures, "************1234". Answers how many
// characters that are, though some are worn and read as others; 0 for any other text.
size_t CountMasked(std::string_view text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NUMBER_CHARACTERS_H_
