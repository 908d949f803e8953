// Writes the page-text document as OutputFormat::kVeldColumns: tagged page text that the engine
// itself reads back (veld_text_reader.h).
//
// The page is written as recognition has left it. There are no paragraphs and columns yet; whoever
// loads the text finds them anew. Places stand in page coordinates, zones in the document's order,
// and a line that was written once is not written again.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_COLUMNS_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_VELD_COLUMNS_WRITER_H_

#include "engine/output/page_text_request.h"

namespace dorvane {

void VeldPageWriter3(const PageTextRequest& request);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_COLUMNS_WRITER_H_
