// Other readings for letters whose surroundings tell more than their ink.
#ifndef DORVANE_ENGINE_WORDS_RECORDS_LETTER_CHOICE_H_
#define DORVANE_ENGINE_WORDS_RECORDS_LETTER_CHOICE_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// The first letter that is no opening bracket or quotation mark; or null.
Letter* FirstBehindOpeningMarks(const WordChunk& word);

// An I, l, 1 or bar, which may be any of them.
bool ReadsAsStroke(const Letter* letter);

// The best reading of one character that has the class (CharClass); or null.
Guess* FindOfClass(const Letter& letter, uint32_t char_class);

// Only one that looks nearly as well as the first reading.
inline constexpr int kNear = 150;
Guess* FindNear(const Letter& letter, uint32_t char_class, int near = kNear);

// Puts the reading first, whether the letter had it or not.
void ReadAs(Letter& letter, std::string_view text);
void ReadAs(Letter& letter, char character);

// The same, where nothing else will do.
void ReadOnlyAs(Letter& letter, std::string_view text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RECORDS_LETTER_CHOICE_H_
