// What happens to the letters of a page once they are in the host's container: Latin letters in
// Cyrillic words are put right, and words are looked up in the host's dictionaries.
#ifndef DORVANE_HOST_WORD_PASS_H_
#define DORVANE_HOST_WORD_PASS_H_

#include <cstdint>
#include <cstdio>
#include <span>

#include "hostkit/host_api.h"

namespace dorvane {

// Does nothing unless the page has a Cyrillic language, nor where a zone refuses its letters.
void FixCyrillicLookalikes(std::span<LETTER> letters, const CPage& page);

// Marks the letters of known words as verified. A word that is only known in parts is split at its
// hyphens. Without a checker all words count as known. `unknown_words` takes the others, one a line
// in UTF-8; null for none.
void CheckWords(std::span<LETTER> letters, PageHandle page, WordChecker* checker,
                std::FILE* unknown_words);

}  // namespace dorvane

#endif  // DORVANE_HOST_WORD_PASS_H_
