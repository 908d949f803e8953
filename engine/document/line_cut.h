// Cuts a line of text in two, with its white runs, attributes and fonts.
#ifndef DORVANE_ENGINE_DOCUMENT_LINE_CUT_H_
#define DORVANE_ENGINE_DOCUMENT_LINE_CUT_H_

#include "engine/document/document_records.h"

namespace dorvane {

// The part behind a white run, as a line of its own that follows in the same zone. There must be
// characters on both sides. The white run is freed.
DocLine* CutLine(DocLine& line, WhiteMarkup& white);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LINE_CUT_H_
