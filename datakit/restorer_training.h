// The network that restores small print. See pagescan/restored_print.h.
#ifndef DORVANE_DATAKIT_RESTORER_TRAINING_H_
#define DORVANE_DATAKIT_RESTORER_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// As numbers that a source file includes.
void WritePrintRestorer(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_RESTORER_TRAINING_H_
