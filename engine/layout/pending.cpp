#include "engine/layout/text_blocks.h"

namespace dorvane {

// Conflicting columns are not looked at again yet.
void LaRun(LaPage&) {}
int32_t LaTextConflictQuery(LaPage&) {
  return 0;
}

}  // namespace dorvane
