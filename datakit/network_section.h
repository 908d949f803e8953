// Writes the networks of the recognition data.
//
// There are two so far, and nobody trained them: they turn the classifier's confidence in a letter
// into the one that the host gets, and trust words of the lexicons more.
#ifndef DORVANE_DATAKIT_NETWORK_SECTION_H_
#define DORVANE_DATAKIT_NETWORK_SECTION_H_

#include "testkit/data_writer.h"
#include "testkit/network_writer.h"

namespace dorvane::datakit {

// Section 'n' of a recognition data file. The net that tells accents may be missing.
void WriteNetworkSection(testkit::DataWriter& writer, const testkit::Network* accents = nullptr);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_NETWORK_SECTION_H_
