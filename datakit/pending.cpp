#include "datakit/templates.h"

namespace dorvane::datakit {

// Nothing makes templates yet: a section without any.
void WriteTemplateSection(testkit::DataWriter& writer, const CodePageCharacters&, std::ostream&) {
  constexpr uint32_t kVersion = 5, kSets = 0;
  writer.U32(kVersion).U32(kSets);
}

}  // namespace dorvane::datakit
