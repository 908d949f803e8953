// Does the next line begin a new paragraph? A weighted vote of many small tests on the lines around
// the last one of a LineGroupMember.
//
// There are two votes because some tests count only for justified paragraphs and others only for
// ragged ones.
#ifndef DORVANE_ENGINE_DOCUMENT_PARAGRAPH_VOTES_H_
#define DORVANE_ENGINE_DOCUMENT_PARAGRAPH_VOTES_H_

#include <cstdint>

#include "engine/document/format_records.h"

namespace dorvane {

// Scores from 200 to 499 are uncertain.
enum LineVote : int32_t {
  kNotVoted = kDocUnset,
  kParagraphGoesOn = -3,
  kNewParagraph = -4,
};

void LineStartVote(LineGroupMember& member);        // sets both votes
int32_t MemberVote(const LineGroupMember& member);  // the one that counts

// From the right edges of the lines so far.
Justification JustifyVote(const LineGroupMember& member);

// How much the member's last line looks like the last one of its paragraph, as a vote.
int32_t LabelledEndVote(const LineGroupMember& member, Justification justification);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PARAGRAPH_VOTES_H_
