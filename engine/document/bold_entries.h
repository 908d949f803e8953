// Entries of a glossary, or the like: each begins with its word in bold, at the margin, and its
// text runs on behind it. By their lines alone, several look like one paragraph.
#ifndef DORVANE_ENGINE_DOCUMENT_BOLD_ENTRIES_H_
#define DORVANE_ENGINE_DOCUMENT_BOLD_ENTRIES_H_

#include "engine/document/page_document.h"

namespace dorvane {

// Ends the paragraph above each entry. Bold names that happen to begin a line leave it as it is.
void PartBoldEntries(DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_BOLD_ENTRIES_H_
