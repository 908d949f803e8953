/*
 * Turns the ink of one zone into lines by way of strips, bands and tracks, all kept in the
 * OrientationVote that the steps pass along. Both entry points settle the rows first, then make
 * strips, find bands, fill tracks and export these as lines. One builds lines only where the ink
 * is clear enough and not straight, and otherwise hands the zone back; the other goes on to score
 * the lines it tried.
 */
#include "engine/lines/bent_lines.h"

#include "engine/lines/line_course.h"
#include "engine/lines/vote_score.h"
#include "engine/lines/vote_steps.h"

namespace dorvane {
namespace {

// Rows set by the caller take precedence, and has_rows keeps the fragments from being measured
// again.
void EnsureRows(OrientationVote& vote) {
  if (!vote.has_rows) {
    OrientationVoteSetLimits(vote, DeskewFragments(vote.fragments, vote.course));
  }
}

// Up to the point where every track has its letters.
void FillTracks(OrientationVote& vote) {
  VoteMakeTracks(vote);
  VoteLinkStrips(vote);
  VotePurgeTracks(vote);
  VoteAssignFragments(vote);
  VoteMergeSparseTracks(vote);
  VotePurgeTracks(vote);
  VoteRepairTracks(vote);
}

// Every live track with fragments becomes a line.
void OrientationVoteExportLines(OrientationVote& vote) {
  // Strips point to tracks, so they go before the tracks do.
  vote.strips.clear();
  for (LineTrack& track : vote.tracks) {
    if (track.absorbed_into != nullptr || track.fragments.Fragments().empty()) continue;
    // The box has to be read before the swap below takes the fragments out of the track.
    const FragmentBox box = track.fragments.DeskewedBox();
    LineRecord& line = vote.lines.emplace_back();
    line.main.swap(track.fragments.Change());
    FragmentListSortByLeft(line.main);
    line.claim = line.band = line.text = {box.top, box.bottom};
    line.left_x = box.left;
    line.right_x = box.right;
  }
  vote.tracks.clear();
  // Tracks come in no promised order. The sort covers the whole list, along with lines that stood
  // in it before.
  vote.lines.sort(
      [](const LineRecord& a, const LineRecord& b) { return a.claim.top < b.claim.top; });
}

}  // namespace

void OrientationVoteSetLimits(OrientationVote& vote, RowRange rows) {
  vote.rows = rows;
  vote.has_rows = true;
}

bool OrientationVoteBuildLines(OrientationVote& vote) {
  constexpr size_t kFewestStrips = 3;
  constexpr double kStraight = 0.9;
  if (vote.fragments.empty()) return false;
  EnsureRows(vote);
  VoteMakeStrips(vote);
  const bool has_strips = vote.strips.size() >= kFewestStrips;
  if (has_strips) VoteFindBands(vote);
  // Counts as success: the fragments are dropped and no line is made, so the caller has nothing
  // left to group.
  if (vote.holds_no_lines) {
    vote.strips.clear();
    vote.fragments.clear();
    return true;
  }
  const bool can_tell = has_strips && !vote.is_noisy && !vote.is_speckled;
  // With fewer than three strips no bands were sought, and the test ends before it reads the
  // coherence. Fragments are still untouched here, which lets the caller go on with them.
  if (!can_tell || vote.coherence >= kStraight) {
    vote.strips.clear();
    return false;
  }
  FillTracks(vote);
  VoteSplitSpanningFragments(vote);
  VoteAssignSmallFragments(vote);
  VoteExtendTracks(vote);
  // Small fragments get a second chance once the tracks have been extended.
  VoteAssignSmallFragments(vote);
  VoteSplitSpanningFragments(vote);
  OrientationVoteExportLines(vote);
  return true;
}

OrientationVoteResult OrientationVoteRun(OrientationVote& vote) {
  if (vote.fragments.empty()) return {.ratio = 0, .confidence = 100};
  EnsureRows(vote);
  VoteMakeStrips(vote);
  // Mostly small ink gets a fixed answer, and no lines are exported.
  if (vote.small_mass > vote.large_mass) {
    vote.strips.clear();
    return {.ratio = 0, .confidence = 50};
  }
  VoteFindBands(vote);
  FillTracks(vote);
  OrientationVoteExportLines(vote);
  // Strips and tracks are gone by now, so the score has to come from what the export left.
  const VoteScore score = OrientationVoteScore(vote);
  return {.ratio = static_cast<int32_t>(score.ratio * 100.0),
          .confidence = static_cast<int32_t>(score.confidence * 100.0)};
}

}  // namespace dorvane
