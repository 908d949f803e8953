// Lines that bend. The orientation vote looks whether a zone's ink runs in straight lines of text.
// Where it doesn't, because lines bend or step across the zone, it finds the lines strip by strip
// and builds them itself, in place of the line builder's grouping.
#ifndef DORVANE_ENGINE_LINES_BENT_LINES_H_
#define DORVANE_ENGINE_LINES_BENT_LINES_H_

#include <cstdint>

#include "engine/lines/vote_record.h"

namespace dorvane {

// The deskewed rows of the fragments, when the caller knows them.
void OrientationVoteSetLimits(OrientationVote& vote, RowRange rows);

// True when the vote has built the lines of the zone; else everything is as before.
bool OrientationVoteBuildLines(OrientationVote& vote);

// How much of the ink fits into lines of text, and how sure that is; both in percent. The lines
// that were tried stand in the vote's list afterwards.
struct OrientationVoteResult {
  int32_t ratio = 0;
  int32_t confidence = 0;
};
OrientationVoteResult OrientationVoteRun(OrientationVote& vote);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BENT_LINES_H_
