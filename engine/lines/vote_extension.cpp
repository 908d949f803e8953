#include <algorithm>

#include "engine/lines/vote_steps.h"

namespace dorvane {
namespace {

// What lies beside an end of a track, in its rows.
struct Surroundings {
  RowRange free_rows = kNoRows;  // the widest gap between other tracks
  int32_t free_overlap = 0;      // with the rows of the track

  LineTrack* best = nullptr;     // of the tracks that begin there, the one that shares most rows
  RowRange best_rows = kNoRows;  // which it would take beside the track
  int32_t best_overlap = 0;
  int32_t overlap_sum = 0;  // of all that begin there
};

// True when the other track lies wholly beyond that end of this one.
bool LiesBeyond(const OrientationVote& vote, const LineTrack& track, const LineTrack& other,
                TrackEnd end) {
  if (end == TrackEnd::kLeft) {
    return LastStripOf(vote, other) < FirstStripOf(vote, track) &&
           other.samples.rbegin()->first <= track.samples.begin()->first;
  }
  return FirstStripOf(vote, other) > LastStripOf(vote, track) &&
         other.samples.begin()->first >= track.samples.rbegin()->first;
}

Surroundings LookBeyond(const OrientationVote& vote, LineTrack& track, TrackEnd end,
                        int32_t column) {
  const bool is_left = end == TrackEnd::kLeft;
  const RowRange own = is_left ? FirstRows(track) : LastRows(track);
  const TrackNeighbours neighbours = NeighboursOf(vote, track, end, false);
  Surroundings found;
  int32_t free_top = own.top;
  const auto look_at_gap = [&](int32_t bottom) {
    if (bottom <= free_top) return false;
    const RowRange gap = {free_top, bottom};
    const int32_t overlap = RangeOverlapLength(gap, own);
    if (overlap > found.free_overlap) {
      found.free_overlap = overlap;
      found.free_rows = gap;
    }
    return true;
  };
  for (size_t i = 0; i < neighbours.tracks.size(); ++i) {
    LineTrack& other = *neighbours.tracks[i];
    if (other.absorbed_into != nullptr) continue;
    const RowRange rows = TrackRowsAt(other, column);
    const bool has_gap_above = look_at_gap(rows.top - 1);
    if (LiesBeyond(vote, track, other, end)) {
      const RowRange facing = is_left ? LastRows(other) : FirstRows(other);
      const int32_t overlap = RangeOverlapLength(facing, own);
      found.overlap_sum += overlap;
      if (overlap > found.best_overlap) {
        found.best = &other;
        found.best_overlap = overlap;
        found.best_rows = facing;
        if (has_gap_above) {
          found.best_rows.top = std::min(free_top, facing.top);
          if (i + 1 < neighbours.tracks.size()) {
            const int32_t next_top = TrackRowsAt(*neighbours.tracks[i + 1], column - 1).top;
            found.best_rows.bottom = std::max(facing.bottom, next_top);
          }
        }
      }
    }
    free_top = rows.bottom + 1;
  }
  look_at_gap(own.bottom);
  return found;
}

// False when the neighbour is one of several lines that run together in the track, or the other
// way round.
bool MayJoin(const OrientationVote& vote, const LineTrack& track, const Surroundings& found,
             TrackEnd end) {
  if (2 * found.best_overlap < found.overlap_sum) return false;
  const bool is_split = end == TrackEnd::kLeft ? found.best->split_right : found.best->split_left;
  if (!is_split || 2 * found.best_overlap >= found.best_rows.Height()) return true;
  const TrackEnd back = end == TrackEnd::kLeft ? TrackEnd::kRight : TrackEnd::kLeft;
  const TrackNeighbours rivals = NeighboursOf(vote, *found.best, back, true);
  return rivals.best == nullptr ||
         (rivals.best == &track && rivals.overlap_sum <= 2 * found.best_overlap);
}

// The strips of the other track now list this one; where they list both, they keep the dead one.
void Join(OrientationVote& vote, LineTrack& track, LineTrack& other) {
  const size_t first = FirstStripOf(vote, track);
  const size_t last = LastStripOf(vote, track);
  const size_t other_last = LastStripOf(vote, other);
  for (size_t i = FirstStripOf(vote, other); i <= other_last; ++i) {
    if (i >= first && i <= last) continue;
    EngineVector<LineTrack*>& tracks = vote.strips[i].tracks;
    const auto place = std::ranges::find(tracks, &other);
    if (place == tracks.end()) continue;
    *place = &track;
    std::erase(tracks, &other);
  }
  LineTrackAbsorb(track, other);
  other.absorbed_into = &track;
}

// By one strip, which must be there: into a track that goes on there, or into free rows.
bool ExtendOneStrip(OrientationVote& vote, LineTrack& track, TrackEnd end) {
  const bool is_left = end == TrackEnd::kLeft;
  VoteStrip& strip =
      vote.strips[is_left ? FirstStripOf(vote, track) - 1 : LastStripOf(vote, track) + 1];
  const int32_t column = is_left ? strip.last_column : strip.first_column;
  const int32_t height = (is_left ? FirstRows(track) : LastRows(track)).Height();
  const Surroundings found = LookBeyond(vote, track, end, column);
  const auto is_enough = [](int32_t overlap, int32_t rows) { return 10 * overlap > 4 * rows; };
  const auto take_strip = [&strip](LineTrack& taker, RowRange rows) {
    taker.samples[strip.first_column] = rows;
    taker.samples[strip.last_column] = rows;
  };

  if (found.best != nullptr) {
    if (!MayJoin(vote, track, found, end)) return false;
    if (is_enough(found.best_overlap, height) ||
        is_enough(found.best_overlap, found.best_rows.Height())) {
      take_strip(*found.best, found.best_rows);
      Join(vote, track, *found.best);
      return true;
    }
  }
  if (!is_enough(found.free_overlap, height)) return false;
  take_strip(track, found.free_rows);
  InsertInStrip(strip, track, column, found.free_rows.top);
  return true;
}

}  // namespace

void VoteExtendTracks(OrientationVote& vote) {
  vote.tracks.sort([](const LineTrack& a, const LineTrack& b) { return a.peak_sum > b.peak_sum; });
  for (LineTrack& track : vote.tracks) {
    if (track.absorbed_into != nullptr) continue;
    while (FirstStripOf(vote, track) > 0 && ExtendOneStrip(vote, track, TrackEnd::kLeft)) {
    }
    while (LastStripOf(vote, track) + 1 < vote.strips.size() &&
           ExtendOneStrip(vote, track, TrackEnd::kRight)) {
    }
  }
}

}  // namespace dorvane
