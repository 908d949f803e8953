// What a reader should know of a page's text: that it's missing, or that much of it is in doubt.
#ifndef DORVANE_PROGRAM_DOUBTFUL_TEXT_H_
#define DORVANE_PROGRAM_DOUBTFUL_TEXT_H_

#include <string_view>

#include "hostkit/host_page.h"

namespace dorvane {

// Whether the page has lines of print of which next to nothing was read. Blank pages, photographs
// and drawings have none.
bool IsHardlyRead(CLetterCont& letters, HostPage& page);

// What may help where many letters are doubtful, or else nothing. Some poor scans are as doubtful
// as pages in an alphabet that none of their languages has.
std::string_view HelpForDoubtful(CLetterCont& letters, const HostPage& page);

}  // namespace dorvane

#endif  // DORVANE_PROGRAM_DOUBTFUL_TEXT_H_
