// The networks that say how sure a letter is: of letters with a confidence of 90 %, nine in ten are
// right.
#ifndef DORVANE_DATAKIT_CONFIDENCE_TRAINING_H_
#define DORVANE_DATAKIT_CONFIDENCE_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Reads drawn pages with the data of data/ to see which letters come out right. Writes both
// networks as numbers for network_section.cpp: that for ordinary pages, then that for coarse ones.
void WriteConfidenceNets(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_CONFIDENCE_TRAINING_H_
