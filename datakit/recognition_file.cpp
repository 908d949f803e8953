#include "datakit/recognition_file.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "datakit/accent_training.h"
#include "datakit/languages.h"
#include "datakit/lexicon_compiler.h"
#include "datakit/network_section.h"
#include "datakit/property_table.h"
#include "datakit/templates.h"
#include "engine/classify/recognition_data.h"

namespace dorvane::datakit {
namespace {

// Where whole pages are read better with the net that tells accents.
constexpr int kPagesWithAccentNet[] = {1252, 1250, kVietnamesePage};

// Pairs of strings with weights: no pairs, and their common divisor.
void WriteStringSection(testkit::DataWriter& writer) {
  constexpr uint32_t kReserved = 0, kPairs = 0, kDivisor = 1;
  writer.U32(kReserved).U32(kPairs).U16(kDivisor);
}

// It's the last section, and begins with its version and the number of its sets, which fits into a
// byte. Without its tag.
std::string TemplateSectionOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  const std::string bytes((std::istreambuf_iterator<char>(file)), {});
  testkit::DataWriter tag, start;
  tag.U32('t');
  start.Bytes(tag.bytes).U32(5).U8(0).U8(0).U8(0);
  const size_t place = bytes.find(start.bytes);
  if (place == bytes.npos) throw std::runtime_error("no templates in " + path);
  return bytes.substr(place + tag.bytes.size());
}

}  // namespace

void WriteRecognitionFile(testkit::DataWriter& writer, int code_page, std::ostream& report,
                          const std::string& old_file) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(code_page);
  report << characters.characters.size() << " characters, " << characters.groups.size()
         << " groups of accented letters\n";

  const auto page = static_cast<uint32_t>(code_page == kVietnamesePage ? 1252 : code_page);
  writer.U32(0).U32(kRecognitionFileKind).U32(kRecognitionFileFormat).U32(0).U32(page);
  WriteStringSection(writer.U32('c'));
  WriteUserLexicon(writer.U32('m'), code_page);
  if (std::ranges::find(kPagesWithAccentNet, code_page) != std::end(kPagesWithAccentNet)) {
    const testkit::Network accents = TrainAccentNet(characters, report);
    WriteNetworkSection(writer.U32('n'), &accents);
  } else {
    WriteNetworkSection(writer.U32('n'));
  }
  WriteCharacterSection(writer.U32('s'), characters);
  writer.U32('t');
  if (old_file.empty()) {
    WriteTemplateSection(writer, characters, report);
  } else {
    writer.Bytes(WithRareForms(TemplateSectionOf(old_file), characters, report));
  }
}

}  // namespace dorvane::datakit
