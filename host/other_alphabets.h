// Lines of a document's page that are in other alphabets than the one it was read in. The page has
// one code page, so their letters get codes of it that its own text doesn't need
// (DocPage::other_letters): whoever writes the document asks its TextEncoding for the letters.
#ifndef DORVANE_HOST_OTHER_ALPHABETS_H_
#define DORVANE_HOST_OTHER_ALPHABETS_H_

#include "engine/document/document_records.h"
#include "hostkit/host_api.h"

namespace dorvane {

// `lines` come from other readings of the same image. They take the place of what was read there.
// Before the page is analysed.
void TakeLinesOfOtherAlphabets(CLetterCont& lines, DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_HOST_OTHER_ALPHABETS_H_
