#include "engine/lines/line_passes.h"
#include "engine/lines/rule_segments.h"

namespace dorvane {

// Everything in a zone counts as text.
bool ZoneFragmentClassify(const RegionQuery&, int, FragmentVector&, FragmentVector&,
                          const LineBuildParams&) {
  return false;
}

// Rule segments are not collected.
void RuleSegmentFile(const RuleSegment&) {}

}  // namespace dorvane
