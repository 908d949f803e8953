/*
 * Puts the source folder, fixed at compile time, before a name.
 */
#include "testkit/source_path.h"

namespace dorvane::testkit {

std::string SourcePath(const std::string& name) {
  return DORVANE_SOURCE_DIR "/" + name;
}

}  // namespace dorvane::testkit
