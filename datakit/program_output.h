// What other programs know, as spelling checkers and the system's manuals.
#ifndef DORVANE_DATAKIT_PROGRAM_OUTPUT_H_
#define DORVANE_DATAKIT_PROGRAM_OUTPUT_H_

#include <string>

namespace dorvane::datakit {

// What a command of the shell writes to its standard output. Throws when it fails.
std::string OutputOf(const std::string& command);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_PROGRAM_OUTPUT_H_
