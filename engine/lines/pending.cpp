#include "engine/lines/line_passes.h"

namespace dorvane {

// Everything in a zone counts as text.
bool ZoneFragmentClassify(const RegionQuery&, int, FragmentVector&, FragmentVector&,
                          const LineBuildParams&) {
  return false;
}

}  // namespace dorvane
