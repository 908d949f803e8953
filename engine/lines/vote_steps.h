// The steps of the orientation vote (zone_orientation_vote.h), in the order in which it takes them.
//
// A zone is cut into strips, each about as wide as ten letters. The bands of a strip's row profile
// become tracks (line_track.h); those of neighbouring strips are linked; then fragments are handed
// to the tracks, and tracks that hold two lines, or broke apart, are repaired.
#ifndef DORVANE_ENGINE_LINES_VOTE_STEPS_H_
#define DORVANE_ENGINE_LINES_VOTE_STEPS_H_

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/lines/vote_record.h"

namespace dorvane {

// vote_strips.cpp: sizes of the fragments, and strips whose borders run where the least ink is.
void VoteMakeStrips(OrientationVote& vote);

// The bands of all strips, and how well they line up.
void VoteFindBands(OrientationVote& vote);

// The bands of a profile: they end where it falls below half of their peak and rises again to more
// than twice what it fell to, or where it is empty. One that ends with the profile ends behind it.
EngineVector<ProfileBand> ProfileBands(std::span<const uint32_t> profile, int32_t first_row);

// The index of the strip that holds the column; the first one for columns left of all.
size_t StripOf(const OrientationVote& vote, int32_t column);

// Parts the strip that holds the column behind it, if it doesn't end there anyway. Both halves have
// the same tracks. Returns the first column behind the cut; for the first column of a strip that is
// the column itself.
int32_t SplitStrip(OrientationVote& vote, int32_t column);

// vote_links.cpp: a track for each band, and tracks that run from strip to strip.
void VoteMakeTracks(OrientationVote& vote);
void VoteLinkStrips(OrientationVote& vote);

// Ends tracks that were absorbed, in the strips too.
void VotePurgeTracks(OrientationVote& vote);

// The strips in which the ends of a track lie.
size_t FirstStripOf(const OrientationVote& vote, const LineTrack& track);
size_t LastStripOf(const OrientationVote& vote, const LineTrack& track);

// Puts the track into a strip's list, in front of the first track that lies lower at the column.
void InsertInStrip(VoteStrip& strip, LineTrack& track, int32_t column, int32_t top);

// vote_fragments.cpp: fragments go from the vote's list to the tracks.
void VoteAssignFragments(OrientationVote& vote);
void VoteMergeSparseTracks(OrientationVote& vote);
void VoteAssignSmallFragments(OrientationVote& vote);
void VoteSplitSpanningFragments(OrientationVote& vote);

// vote_repair.cpp: what ambiguous links have left behind.
void VoteRepairTracks(OrientationVote& vote);

// vote_extension.cpp: tracks grow towards the edges of the zone, and join those that they meet.
void VoteExtendTracks(OrientationVote& vote);

// The tracks of the strip beside one end of a track that reach into its rows there; with `facing`,
// only those that have an end of their own there.
enum class TrackEnd { kLeft, kRight };
struct TrackNeighbours {
  EngineVector<LineTrack*> tracks;  // top to bottom
  LineTrack* best = nullptr;        // shares the most rows

  // How much competition there is: for each neighbour, the most rows that one above it shares.
  int32_t overlap_sum = 0;
};
TrackNeighbours NeighboursOf(const OrientationVote& vote, const LineTrack& track, TrackEnd end,
                             bool facing);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_VOTE_STEPS_H_
