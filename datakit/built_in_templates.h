// Chooses the templates that the engine brings itself, beside those of the recognition data: for
// print that the data serves badly, and for characters that only some of the host's languages need
// (BuiltInTemplates of engine/classify/signature_data.h).
#ifndef DORVANE_DATAKIT_BUILT_IN_TEMPLATES_H_
#define DORVANE_DATAKIT_BUILT_IN_TEMPLATES_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Writes the rows that the engine includes. Looks at the latin1.shp of data/, so make that first.
void WriteBuiltInTemplates(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_BUILT_IN_TEMPLATES_H_
