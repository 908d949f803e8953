// Whether the print is so clear that letters are what they read as. In worn books lexicons mend one
// word in thirty, in clear print next to none. There a name that looks like a known word is a name.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_
#define DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/lexicon_walk.h"
#include "engine/classify/word.h"

namespace dorvane {

// False until many words have shown it.
bool PrintIsClear();

// For each word that was found when it was looked up for the first time.
void NoteFoundWord(const WordChunk& word, const VerifyCandidate& found);

// Whether a letter of what may be a name reads so clearly that it's no other, whatever word that
// would make. Which accent it has, and which kind of stroke it is, others tell.
bool IsClearlyOther(const Guess& reading, const Letter& letter);

// How high an x is in the word, as far as its own letters tell: what is known of its line may be
// the height of figures and capitals, if that has little else. 0 where it isn't known.
int32_t XHeightWithin(const WordChunk& word);

// Whether the reading has an i or a t, but the letter is a whole stem without a dot or a bar:
// "Iles" is no "lies", and "Hiller" no "Hitler".
bool LacksDotOrBar(std::string_view reading, const Letter& letter, int32_t x_height);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_
