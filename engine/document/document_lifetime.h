// How a document, a page and a zone begin and end. Whatever format analysis has found in them ends
// with them.
#ifndef DORVANE_ENGINE_DOCUMENT_DOCUMENT_LIFETIME_H_
#define DORVANE_ENGINE_DOCUMENT_DOCUMENT_LIFETIME_H_

#include "engine/document/page_document.h"

namespace dorvane {

// Starts a new document: no fonts, no name, no header, and nothing learnt of its format.
void PageDocumentNewPage();
void PageDocumentClear();  // forgets the page

DocZone* DocZoneNew();
void DocZoneFree(DocZone* zone);  // with all it holds, when no list has it any more

// Frees all that was learnt of the document's format, and what its values name of that.
void FaListsFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_DOCUMENT_LIFETIME_H_
