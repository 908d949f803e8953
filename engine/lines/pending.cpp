#include "engine/lines/line_passes.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/segment_line.h"

namespace dorvane {

// Everything in a zone counts as text.
bool ZoneFragmentClassify(const RegionQuery&, int, FragmentVector&, FragmentVector&,
                          const LineBuildParams&) {
  return false;
}

// Rule segments are not collected.
void RuleSegmentFile(const RuleSegment&) {}

// Strokes stay in their blobs.
bool FitSegmentLine(Blob*, bool, Blob*&) {
  return false;
}

}  // namespace dorvane
