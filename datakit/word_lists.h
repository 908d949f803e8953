// Which words a language's lexicon gets: those of its word lists without what does more harm than
// good, and a few more.
#ifndef DORVANE_DATAKIT_WORD_LISTS_H_
#define DORVANE_DATAKIT_WORD_LISTS_H_

#include <string>
#include <string_view>
#include <vector>

#include "datakit/languages.h"

namespace dorvane::datakit {

// Whether a word, in UTF-8, is fit for the lexicon. The shorter a word, the more misread ones it
// would accept; of short ones only those that the language names are.
bool IsLexiconWord(std::string_view word, const Language& language);

// Sorted, in the language's code page. Throws when a list isn't there.
std::vector<std::string> ReadWords(const Language& language);

// Those that occur most, for a lexicon that has no room for all.
std::vector<std::string> ReadCommonWords(const Language& language, size_t most);

// In UTF-8, for the host, which brings this dictionary: the syllables that texts have, as one
// letter makes another syllable of nearly every one. Each also stands with the dot that is for all
// marks behind a word.
std::string VietnameseWords();

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_WORD_LISTS_H_
