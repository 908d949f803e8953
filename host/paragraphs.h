// Where an empty line belongs in the text of a page, so that readers see its paragraphs.
#ifndef DORVANE_HOST_PARAGRAPHS_H_
#define DORVANE_HOST_PARAGRAPHS_H_

#include "host/veld_parser.h"

namespace dorvane {

// Sets VELD_CBOX::space_follows at the ends of lines.
void MarkParagraphs(VELD_STPAGE& page);

}  // namespace dorvane

#endif  // DORVANE_HOST_PARAGRAPHS_H_
