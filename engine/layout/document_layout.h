// Layout analysis over the page-text document. It puts the document's zones into reading order and
// tells them their columns, as automatic zoning does with the zones of an image.
#ifndef DORVANE_ENGINE_LAYOUT_DOCUMENT_LAYOUT_H_
#define DORVANE_ENGINE_LAYOUT_DOCUMENT_LAYOUT_H_

#include "engine/document/page_document.h"

namespace dorvane {

enum class DocLayout {
  kFull,
  kOrder,  // only the order of the zones
};
void RunDocumentLayout(DocPage& page, DocLayout what);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_DOCUMENT_LAYOUT_H_
