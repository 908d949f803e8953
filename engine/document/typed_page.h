// Which lines of the page-text document are typed (typed_lines.h).
#ifndef DORVANE_ENGINE_DOCUMENT_TYPED_PAGE_H_
#define DORVANE_ENGINE_DOCUMENT_TYPED_PAGE_H_

#include <map>

#include "engine/document/document_records.h"
#include "engine/document/typed_lines.h"

namespace dorvane {

class TypedPage {
 public:
  explicit TypedPage(const DocPage& page);

  // Its places are pixels of the page.
  const TypedLine& Of(const DocLine& line) const;

 private:
  std::map<const DocLine*, TypedLine> lines_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TYPED_PAGE_H_
