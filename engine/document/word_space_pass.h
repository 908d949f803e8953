// Cleans what recognition has left at the edges of lines.
#ifndef DORVANE_ENGINE_DOCUMENT_WORD_SPACE_PASS_H_
#define DORVANE_ENGINE_DOCUMENT_WORD_SPACE_PASS_H_

#include "engine/document/document_records.h"

namespace dorvane {

// Evens out baselines, drops noise and white space at the ends of lines, and puts font changes in
// order. For recognised pages, while their lines stand in page coordinates.
void PageWordSpacePass(DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_WORD_SPACE_PASS_H_
