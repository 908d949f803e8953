// Whether the lexicons know the language of the text: in Latin, English ones know one word in ten.
// There they may not choose other letters than those that were read, as "bone" for "bene". Also
// tells which language it is that is being read as English.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_TEXT_LANGUAGE_H_
#define DORVANE_ENGINE_WORDS_VERIFY_TEXT_LANGUAGE_H_

#include <string_view>

#include "engine/classify/word.h"

namespace dorvane {

// True until many words have shown otherwise.
bool LexiconsKnowLanguage();

// Whether its very letters are strange: Russian reads as English like "paCCeHJIC5I". No other cuts
// make words of that.
bool TextIsOfOtherAlphabet();

// The other language that the words since the last call are in, though they were read as English:
// "polish" and so on, as hosts name it (host/language_table.h). Empty where they are English or too
// few tell. Brazilian is "portuguese", as both are read alike.
std::string_view TakeOtherLanguage();

// For each word that was looked up for the first time. The latest ones count most, as the language
// may change.
void NoteWordOfText(const WordChunk& word, bool is_known);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_TEXT_LANGUAGE_H_
