// The paper that a document's pages fit on, and where its text stands there.
#ifndef DORVANE_ENGINE_DOCUMENT_PAGE_GEOMETRY_H_
#define DORVANE_ENGINE_DOCUMENT_PAGE_GEOMETRY_H_

#include <cstdint>

#include "engine/document/page_document.h"

namespace dorvane {

enum class PaperSize : int32_t { kLetter = 1, kLegal = 2, kA3 = 3, kA4 = 4 };

// In tenths of a millimetre. The landscape box stands on the paper turned by 90 degrees.
struct PageGeometry {
  PaperSize paper = PaperSize::kLetter;
  Rect portrait;
  Rect landscape;
  int32_t scaling = 100;  // percent that the text is reduced to
};

// From the extents of the pages so far. Lowers the document's scaling to what the paper needs.
PageGeometry FaPageGeometry(PageDocument& document);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PAGE_GEOMETRY_H_
