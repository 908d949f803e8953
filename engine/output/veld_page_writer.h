// Writes the page-text document as tagged page text: OutputFormat::kVeld, which the host reads back
// letter by letter, and kVeldLayout, which leaves out most coordinates and keeps paragraphs and
// columns.
//
// First come the records of the page: its zones, pictures, rule lines and fonts; then the text,
// zone by zone. The header and the page's own record are written once, however often the page is.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_PAGE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_VELD_PAGE_WRITER_H_

#include "engine/output/page_text_request.h"

namespace dorvane {

void VeldPageWriter(const PageTextRequest& request);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_PAGE_WRITER_H_
