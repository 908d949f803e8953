// Words that the page has more than once, compared with each other when all are read.
//
// Worn print spoils another letter each time. "hacbour" is no word; where it looks like "harbour"
// elsewhere on the page, and its c like no other c there, it's the same word.
#ifndef DORVANE_ENGINE_DOCUMENT_RETURNING_WORDS_H_
#define DORVANE_ENGINE_DOCUMENT_RETURNING_WORDS_H_

#include "engine/document/document_records.h"

namespace dorvane {

// Before the page's format is analysed. It must be the one that was read last.
void MendReturningWords(DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_RETURNING_WORDS_H_
