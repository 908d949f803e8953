#include "engine/lines/rule_segments.h"
#include "engine/lines/segment_line.h"

namespace dorvane {

// Rule segments are not collected.
void RuleSegmentFile(const RuleSegment&) {}

// Strokes stay in their blobs.
bool FitSegmentLine(Blob*, bool, Blob*&) {
  return false;
}

}  // namespace dorvane
