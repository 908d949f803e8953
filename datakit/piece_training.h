// Trains the network that tells whether the ink between two cuts is a letter
// (engine/words/cut/piece_judge.h).
#ifndef DORVANE_DATAKIT_PIECE_TRAINING_H_
#define DORVANE_DATAKIT_PIECE_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

void WritePieceNet(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_PIECE_TRAINING_H_
