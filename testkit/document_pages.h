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
};
const std::vector<DocumentKind>& AllDocumentKinds();

// How a picture came to its file.
struct DocumentFile {
  int dpi;           // the true ones
  int stated_dpi;    // 0: the file says nothing
  int jpeg_quality;  // 0: kept without a loss
};
inline constexpr DocumentFile kDocumentFiles[] = {{75, 96, 0},  {96, 96, 0},   {96, 0, 75},
                                                  {120, 72, 0}, {150, 96, 60}, {200, 0, 75}};

// `text` is what a person reads there, row by row.
DrawnDocument DrawDocumentPage(const DocumentKind& kind, const DocumentFile& file);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DOCUMENT_PAGES_H_
