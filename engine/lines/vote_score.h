// How well the lines that the orientation vote has built look like text.
#ifndef DORVANE_ENGINE_LINES_VOTE_SCORE_H_
#define DORVANE_ENGINE_LINES_VOTE_SCORE_H_

#include "engine/lines/vote_record.h"

namespace dorvane {

// Both from 0 to 1.
struct VoteScore {
  float ratio = 0;       // of the ink and the letters that fit
  float confidence = 0;  // more letters, and more of one kind, say more
};

// Measures the references of the lines on the way. What is left of the vote's fragments counts as
// ink that fits no line.
VoteScore OrientationVoteScore(OrientationVote& vote);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_VOTE_SCORE_H_
