// Makes the signature templates of a code page: characters drawn in many fonts and sizes, brought
// to signatures by the engine itself, and as few of them kept as tell the characters apart.
#ifndef DORVANE_DATAKIT_TEMPLATES_H_
#define DORVANE_DATAKIT_TEMPLATES_H_

#include <ostream>
#include <string>

#include "datakit/property_table.h"
#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Section 't' of a recognition data file. Progress and what was made go to `report`.
void WriteTemplateSection(testkit::DataWriter& section, const CodePageCharacters& characters,
                          std::ostream& report);

// A section that is there already, with what program text and old-style figures need beside its
// templates. Those stay as they are, and a section that has all comes out unchanged.
std::string WithRareForms(const std::string& section, const CodePageCharacters& characters,
                          std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_TEMPLATES_H_
