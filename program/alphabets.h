// Pages in languages of different alphabets. The engine reads a page with the letters of one code
// page, so it reads such a page once for each, and every line stays as the reading has it that
// knows it best. A document is made of the surest reading, and of lines that others know better.
#ifndef DORVANE_PROGRAM_ALPHABETS_H_
#define DORVANE_PROGRAM_ALPHABETS_H_

#include <vector>

#include "hostkit/host_api.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The languages that can be read together, in the order in which they are first named.
std::vector<std::vector<HostLanguage>> ByAlphabet(const std::vector<HostLanguage>& languages);

// Blanks and marks that look the same in all alphabets.
bool IsPlainMark(char16_t character);

// How sure a page's letters are, 1 at most.
double CertaintyOf(CLetterCont& letters);

// Takes those lines of another reading of the page that are surer there.
void TakeSurerLines(CLetterCont& letters, CLetterCont& other);

// Those lines that another reading has given.
CLetterCont TakenLines(CLetterCont& letters, CLetterCont& before);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PROGRAM_ALPHABETS_H_
