// A small but complete set of recognition data, for tests that load languages and run pages: the
// characters of English, no templates, and a few words for each language.
#ifndef DORVANE_TESTKIT_SMALL_DATA_H_
#define DORVANE_TESTKIT_SMALL_DATA_H_

#include "testkit/temporary_folder.h"

namespace dorvane::testkit {

// For English, German and Russian, the word list of Catalan, and Latvian without words.
void WriteSmallData(const TemporaryFolder& folder);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_SMALL_DATA_H_
