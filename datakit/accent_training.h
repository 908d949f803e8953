// Trains the network that tells accents by the upper part of a letter
// (engine/classify/net_passes.h).
#ifndef DORVANE_DATAKIT_ACCENT_TRAINING_H_
#define DORVANE_DATAKIT_ACCENT_TRAINING_H_

#include <ostream>

#include "datakit/property_table.h"
#include "testkit/network_writer.h"

namespace dorvane::datakit {

// For the letters of one code page. Shows how well it does with fonts that it hasn't seen.
testkit::Network TrainAccentNet(const CodePageCharacters& characters, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_ACCENT_TRAINING_H_
