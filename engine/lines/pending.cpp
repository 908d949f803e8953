#include "engine/lines/rule_segments.h"

namespace dorvane {

// Rule segments are not collected.
void RuleSegmentFile(const RuleSegment&) {}

}  // namespace dorvane
