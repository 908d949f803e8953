#include <stdexcept>

#include "datakit/lexicon_compiler.h"
#include "datakit/templates.h"

namespace dorvane::datakit {

// Nothing makes templates yet: a section without any.
void WriteTemplateSection(testkit::DataWriter& writer, const CodePageCharacters&, std::ostream&) {
  constexpr uint32_t kVersion = 5, kSets = 0;
  writer.U32(kVersion).U32(kSets);
}

// Nothing compiles lexicons yet, and the files need them.
void WriteUserLexicon(testkit::DataWriter&, int) {
  throw std::runtime_error("lexicons can't be made yet");
}
void WriteLanguageFile(testkit::DataWriter&, const Language&, std::ostream&) {
  throw std::runtime_error("lexicons can't be made yet");
}

}  // namespace dorvane::datakit
