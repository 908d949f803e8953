// Whether the print is so clear that letters are what they read as. In worn books lexicons mend one
// word in thirty, in clear print next to none. There a name that looks like a known word is a name.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_
#define DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_

#include "engine/classify/lexicon_walk.h"
#include "engine/classify/word.h"

namespace dorvane {

// False until many words have shown it.
bool PrintIsClear();

// For each word that was found when it was looked up for the first time.
void NoteFoundWord(const WordChunk& word, const VerifyCandidate& found);

// Whether the letter was read as another one, whatever its case and its accent. Which kind of
// stroke it is, its place tells.
bool ExchangesLetter(const Guess& reading, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_PRINT_CLARITY_H_
