// The network that knows where texts have a 1, an I or an l. See
// engine/words/page/look_alike_context.h.
#ifndef DORVANE_DATAKIT_LOOK_ALIKE_TRAINING_H_
#define DORVANE_DATAKIT_LOOK_ALIKE_TRAINING_H_

#include <ostream>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// As numbers that a source file includes.
void WriteLookAlikeNet(testkit::DataWriter& writer, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LOOK_ALIKE_TRAINING_H_
