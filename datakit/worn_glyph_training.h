// Trains the networks that read worn letters, digits and money signs
// (engine/classify/worn_glyph.h).
#ifndef DORVANE_DATAKIT_WORN_GLYPH_TRAINING_H_
#define DORVANE_DATAKIT_WORN_GLYPH_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// All write the numbers that the engine includes.
void WriteWornLetterNet(testkit::DataWriter& writer, std::ostream& report);
void WriteWornDigitNet(testkit::DataWriter& writer, std::ostream& report);
void WriteMoneySignNet(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_WORN_GLYPH_TRAINING_H_
