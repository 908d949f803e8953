// The page's text as a document: zones, lines, characters and fonts.
#ifndef DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_
#define DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_

#include <cstdint>

namespace dorvane {

void PageDocumentClear();
bool PageDocumentHasPage();
int PageDocumentCodePage();  // of its first zone, 0 without one

// Finds paragraphs, columns, tables and fonts. Ends early when EngineState::kOutputCloseRequested
// appears.
enum class Finalisation { kAnalysis, kOutput };
void FinalizePageDocument(Finalisation purpose);

// Builds the document from tagged page text, byte by byte. True when the page is complete.
void VeldTextReaderReset();
bool VeldTextRead(uint8_t byte);
void VeldTextReaderFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PAGE_DOCUMENT_H_
