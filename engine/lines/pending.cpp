#include "engine/lines/fragment_split.h"
#include "engine/lines/line_passes.h"

namespace dorvane {

// Fragments are not taken apart or measured yet.
void FragmentSplitRows(Fragment&, FragmentList&, FragmentList&, int32_t, IpConnectivity) {}
FragmentVector FragmentExtractLongRuns(Fragment&, RowRange, int32_t) {
  return {};
}
int64_t FragmentPointDistance(Fragment&, int32_t, int32_t, int64_t, int64_t limit) {
  return limit + 1;
}
FragmentRuns FragmentRunStats(Fragment&, int32_t) {
  return {};
}
bool FragmentStrokeOutlier(Fragment&, const LineRecord&) {
  return false;
}

// Everything in a zone counts as text, and none of it is grouped into lines yet.
bool ZoneFragmentClassify(const RegionQuery&, int, FragmentVector&, FragmentVector&,
                          const LineBuildParams&) {
  return false;
}
bool LineBuilderGroupLines(LineBuilder&) {
  return false;
}
void LineAssignLeftovers(LineBuilder&) {}
void LineBuilderVoteSetup(LineBuilder&, const FragmentBox&) {}
void LineCleanNoiseAndMarks(LineRecord&, const LineBuildParams&) {}
void LineWordMarks(LineBuilder&) {}

}  // namespace dorvane
