// Writes the networks of the recognition data: two that turn what is known of a letter and its word
// into the confidence that the host gets, and the one that tells accents.
#ifndef DORVANE_DATAKIT_NETWORK_SECTION_H_
#define DORVANE_DATAKIT_NETWORK_SECTION_H_

#include "testkit/data_writer.h"
#include "testkit/network_writer.h"

namespace dorvane::datakit {

// Section 'n' of a recognition data file. The net that tells accents may be missing.
void WriteNetworkSection(testkit::DataWriter& writer, const testkit::Network* accents = nullptr);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_NETWORK_SECTION_H_
