#include "engine/classify/font_table.h"

namespace dorvane {

// No fonts are known. The real one takes its place as soon as it is linked.
[[gnu::weak]] FontRecord* FontRecordGet(int) {
  return nullptr;
}

}  // namespace dorvane
