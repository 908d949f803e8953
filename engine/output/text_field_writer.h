// Writes the page-text document as plain text: kPlainText in characters that every system can
// print, kPlainText105 in the zones' code page, and kPlainText106 and kPlainText0 in Unicode.
//
// Zone follows zone. Lines keep their indents and wide gaps, and empty lines stand for distance.
// Where the zones are the fields of a form, each stands between its marks.
#ifndef DORVANE_ENGINE_OUTPUT_TEXT_FIELD_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_TEXT_FIELD_WRITER_H_

#include "engine/output/page_text_request.h"

namespace dorvane {

void TextFieldWriter(const PageTextRequest& request);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_TEXT_FIELD_WRITER_H_
