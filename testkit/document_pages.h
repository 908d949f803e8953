// The documents by which reading is judged beside books and letters: what people save from a screen
// or get by mail. Each kind is drawn at several resolutions, as files hold them.
#ifndef DORVANE_TESTKIT_DOCUMENT_PAGES_H_
#define DORVANE_TESTKIT_DOCUMENT_PAGES_H_

#include <string>
#include <vector>

#include "testkit/document.h"

namespace dorvane::testkit {

struct DocumentKind {
  std::string name;  // "receipt"
  Document document;
  // What happened to the page before it was scanned, or while it was; null: nothing.
  PixPointer (*mar)(PixPointer picture, int dpi) = nullptr;
};
const std::vector<DocumentKind>& AllDocumentKinds();

// Pages on which a reader may lose his way: columns, tables, pictures and notes. Their parts stand
// in reading order.
const std::vector<DocumentKind>& DocumentsInOrder();

// Pages with what lies over, under or beside the print: stamps, folds, dust, bars, dashes, the
// spine of a book. Each needs a step of the reader that others don't.
const std::vector<DocumentKind>& HardDocuments();

// How a picture came to its file.
struct DocumentFile {
  const char* name;
  int dpi;               // the true ones
  int stated_dpi;        // 0: the file says nothing
  int jpeg_quality = 0;  // 0: kept without a loss
  bool scanned = false;  // from paper: a little skewed and blurred
  bool upside_down = false;
};
inline constexpr DocumentFile kDocumentFiles[] = {
    {"75 dpi", 75, 96},
    {"96 dpi", 96, 96},
    {"96 dpi, JPEG", 96, 0, 75},
    {"120 dpi", 120, 72},
    {"120 dpi, called 300", 120, 300},
    {"150 dpi, JPEG", 150, 96, 60},
    {"200 dpi, JPEG", 200, 0, 75},
    {"200 dpi, scanned", 200, 200, 75, true},
};

// Those in which DocumentsInOrder are drawn.
inline constexpr DocumentFile kOrderFiles[] = {
    {"150 dpi, JPEG", 150, 150, 75},
    {"200 dpi, scanned", 200, 200, 75, true},
    {.name = "200 dpi, upside down", .dpi = 200, .stated_dpi = 200, .upside_down = true},
};

// Those in which HardDocuments are drawn.
inline constexpr DocumentFile kHardFiles[] = {
    {"150 dpi", 150, 150},
    {"200 dpi", 200, 200},
};

// `text` is what a person reads there, row by row.
DrawnDocument DrawDocumentPage(const DocumentKind& kind, const DocumentFile& file);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DOCUMENT_PAGES_H_
