// How recognised words become the page-text document.
#ifndef DORVANE_ENGINE_DOCUMENT_EMISSION_H_
#define DORVANE_ENGINE_DOCUMENT_EMISSION_H_

#include <cstdint>

#include "engine/zones/zone_row_scan.h"

namespace dorvane {

int EmitSessionStart();  // 0 or an error
void EmitSessionEnd();

// Reads all words of the zones into the document. Ends early when the host cancels.
void EmitPageText(ZoneSource zones);

// Forgets where the emission stood; the page text counts as not analysed.
void EmitStateReset();

enum class Finalisation { kAnalysis, kOutput };
void FinalizePageDocument(Finalisation purpose);
void PageDocumentClear();
bool PageDocumentHasPage();

// Builds the document from tagged page text, byte by byte. True when the page is complete.
void VeldTextReaderReset();
bool VeldTextReaderPut(uint8_t byte);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_EMISSION_H_
