// Where files of the repository lie, for tests and tools that read them.
#ifndef DORVANE_TESTKIT_SOURCE_PATH_H_
#define DORVANE_TESTKIT_SOURCE_PATH_H_

#include <string>

namespace dorvane::testkit {

// The path of a file or folder that is named from the top of the repository: SourcePath("data").
std::string SourcePath(const std::string& name);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_SOURCE_PATH_H_
