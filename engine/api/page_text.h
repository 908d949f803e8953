// The engine calls for the page's text.
//
// D_AnalyzePageText finishes what recognition has found, D_GetPageText writes it in one of the
// output formats and hands it to the caller's stream.
#ifndef DORVANE_ENGINE_API_PAGE_TEXT_H_
#define DORVANE_ENGINE_API_PAGE_TEXT_H_

#include "engine/output/page_text_buffer.h"
#include "engine/output/page_writers.h"

namespace dorvane {

class EngineStream;

// 0, kNotAllowed, or kCancelled when the host has asked for it meanwhile.
int D_AnalyzePageText();

// The number of bytes that the stream has taken; what it has no room for stays pending
// (PageTextPending). kNotAllowed before the analysis, kBadArgument for an unknown format or a
// second analysis (kVeldColumns makes its own), kWrongCodePage for kPlainText of a page that is not
// in 1252, kNothingToOutput when nothing was written or the output was closed.
int D_GetPageText(EngineStream& stream, const PageTextRequest& request);

// Builds the page's text from a stream of tagged page text, which may come in pieces: 0 when the
// page is complete, 1 when more must come, or an error; kNothingToOutput when the engine already
// holds a page. After kMalformedData all is as it was before the first piece.
int LoadPageText(EngineStream& stream, bool starts_page);

// Ends the output: at once, or as soon as the writer that is at work notices.
int CloseOutput();
void PageOutputReset();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_PAGE_TEXT_H_
