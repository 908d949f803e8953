// Trains the network that tells worn digits apart (engine/classify/worn_digit.h).
#ifndef DORVANE_DATAKIT_WORN_DIGIT_TRAINING_H_
#define DORVANE_DATAKIT_WORN_DIGIT_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Writes the numbers that the engine includes.
void WriteWornDigitNet(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_WORN_DIGIT_TRAINING_H_
