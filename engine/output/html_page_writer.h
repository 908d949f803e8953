// Writes the page-text document as an HTML page of a series that a host publishes. The settings
// name the files and folders.
//
//   kHtml     text that flows, for browsers that can't show the next one
//   kHtml108  the same page with everything at its place
//   kHtml109  text that flows, for a series without the other form
//   kHtml110  the same, with text columns below each other
#ifndef DORVANE_ENGINE_OUTPUT_HTML_PAGE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_HTML_PAGE_WRITER_H_

#include "engine/output/page_text_request.h"

namespace dorvane {

// Always writes all zones.
void HtmlPageWriter(OutputFormat format);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_PAGE_WRITER_H_
