// Trains the network that tells the Cyrillic letters for i, n and p
// (engine/classify/confusable_net.h).
#ifndef DORVANE_DATAKIT_CONFUSABLE_TRAINING_H_
#define DORVANE_DATAKIT_CONFUSABLE_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Writes the numbers that the engine includes.
void WriteConfusableNet(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_CONFUSABLE_TRAINING_H_
