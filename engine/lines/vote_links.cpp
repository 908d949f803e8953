/*
 * Turns the bands of each strip into tracks and joins these from left to right into lines.
 * VoteMakeTracks has to come first; VoteLinkStrips then takes the strips in turn, clears away thin
 * tracks, evens out rows, links and merges tracks with those of the next strip, and runs unlinked
 * ones on into free rows. A merge puts the left track into the list of the next strip, so the next
 * round carries on with it. The lists must stay ordered from top to bottom. Absorbed tracks remain
 * in vote.tracks until VotePurgeTracks removes them.
 */
#include <algorithm>

#include "engine/lines/vote_steps.h"

namespace dorvane {
namespace {

using Tracks = EngineVector<LineTrack*>;

// The outermost samples also tell FirstStripOf and LastStripOf how far the track reaches, so
// setting rows in a further strip lengthens it.
void SetRows(LineTrack& track, const VoteStrip& strip, RowRange rows) {
  track.samples[strip.first_column] = rows;
  track.samples[strip.last_column] = rows;
}

// Whether a thin track of a strip, a dot or an accent, belongs to its neighbour in the list.
bool IsPartOf(const OrientationVote& vote, const VoteStrip& strip, LineTrack& thin,
              LineTrack& neighbour) {
  const int32_t resolution = vote.params.x_resolution;
  const RowRange rows = LastRows(thin);
  const RowRange beside = LastRows(neighbour);
  const int32_t height = std::max(rows.Height(), 1);
  const int32_t gap =
      std::max(beside.top <= rows.top ? rows.top - beside.bottom : beside.top - rows.bottom, 0);
  // At a resolution of 300, up to 11 rows with a gap of up to 18 are enough, and 15 rows or more
  // are too many. In the cases between, the neighbour must have covered more than half of the rows
  // just before this strip.
  if (25 * height < resolution && 16 * gap < resolution) return true;
  if (20 * height >= resolution) return false;
  const RowRange before =
      TrackRowsOver(neighbour, strip.first_column - resolution, strip.first_column);
  return 2 * RangeOverlapLength(before, rows) > height;
}

// Thin tracks that begin in the strip go to the nearer of their neighbours.
void AbsorbThinTracks(const OrientationVote& vote, VoteStrip& strip) {
  Tracks& tracks = strip.tracks;
  for (size_t i = 0; i < tracks.size();) {
    LineTrack& track = *tracks[i];
    const RowRange rows = FirstRows(track);
    LineTrack* winner = nullptr;
    if (track.samples.begin()->first >= strip.first_column &&
        rows.Height() <= vote.params.y_resolution / 16) {
      LineTrack* upper = i > 0 ? tracks[i - 1] : nullptr;
      LineTrack* lower = i + 1 < tracks.size() ? tracks[i + 1] : nullptr;
      if (upper != nullptr && !IsPartOf(vote, strip, track, *upper)) upper = nullptr;
      if (lower != nullptr && !IsPartOf(vote, strip, track, *lower)) lower = nullptr;
      // With equal gaps the lower neighbour wins.
      const bool is_upper_nearer =
          upper != nullptr && (lower == nullptr || rows.top - LastRows(*upper).bottom <
                                                       LastRows(*lower).top - rows.bottom);
      winner = is_upper_nearer ? upper : lower;
    }
    if (winner == nullptr) {
      ++i;
      continue;
    }
    LineTrackAbsorb(*winner, track);
    track.absorbed_into = winner;
    // The next track moves into place i, so i stays. One list is enough: a track that begins in
    // this strip hasn't been carried into the next one yet.
    tracks.erase(tracks.begin() + static_cast<ptrdiff_t>(i));
  }
}

// A track also takes the rows in this strip that it had in the one before, as far as the next track
// leaves them free: one short word doesn't make a line lower.
void ResampleStrip(VoteStrip& strip, int32_t previous_column) {
  int32_t floor = 0;
  for (size_t i = 0; i < strip.tracks.size(); ++i) {
    LineTrack& track = *strip.tracks[i];
    const RowRange reached = TrackRowsOver(track, previous_column, kToTheEnd);
    int32_t bottom = reached.bottom;
    if (i + 1 < strip.tracks.size()) {
      LineTrack& next = *strip.tracks[i + 1];
      const int32_t next_top = TrackRowsOver(next, previous_column, kToTheEnd).top;
      bottom = std::min(bottom, LastRows(next).top - 1);
      // Both tracks want these rows, so they meet halfway: a bottom of 50 and a next top of 44
      // give 47.
      if (next_top < bottom) bottom = (bottom + next_top) / 2;
    }
    const RowRange own = LastRows(track);
    // Rows that the track has in this strip are kept in any case; `floor` only limits what it adds
    // at the top.
    const RowRange rows = {std::min(std::max(floor, reached.top), own.top),
                           std::max(own.bottom, bottom)};
    SetRows(track, strip, rows);
    floor = rows.bottom + 1;
  }
}

// Finds for each track the one of the next strip that shares most of its rows.
void LinkToNext(const VoteStrip& strip, const VoteStrip& next) {
  size_t cursor = 0;
  for (LineTrack* track : strip.tracks) {
    track->right = {};
    const RowRange rows = LastRows(*track);
    // Both lists run downwards, so what lies above this track lies above the later ones too, and
    // the cursor never goes back.
    while (cursor < next.tracks.size() && FirstRows(*next.tracks[cursor]).bottom <= rows.top) {
      ++cursor;
    }
    int32_t best = 0;
    int32_t sum = 0;
    for (; cursor < next.tracks.size(); ++cursor) {
      const RowRange other = FirstRows(*next.tracks[cursor]);
      if (other.top > rows.bottom) break;
      const int32_t overlap = RangeOverlapLength(rows, other);
      sum += overlap;
      if (overlap > best) {
        best = overlap;
        track->right.track = next.tracks[cursor];
      }
      // The cursor stays on a track that reaches further down, because the next track of this
      // strip may share rows with it as well.
      if (other.bottom > rows.bottom) break;
    }
    // Overlaps of 10 and 10 are a split (50 < 60), while 12 and 8 still link to the first (60 =
    // 60). A split counts only if the shared rows make up at least half of the track.
    if (sum != 0 && 5 * best < 3 * sum) {
      track->split_right = 2 * sum >= rows.Height();
      track->right = {.is_ambiguous = track->split_right};
    }
  }
}

// A track of the next strip goes on with one track alone; of several that want it, with the one
// that clearly fits best, or with none.
void ConfirmLinks(const VoteStrip& strip) {
  for (size_t i = 0; i < strip.tracks.size(); ++i) {
    LineTrack& track = *strip.tracks[i];
    if (track.split_right) {
      track.right = {.is_ambiguous = true};
      continue;
    }
    LineTrack* next = track.right.track;
    if (next == nullptr) continue;
    // An earlier track has won this one already, or it was found ambiguous.
    if (next->left.Exists()) {
      track.right = {};
      continue;
    }
    const RowRange rows = LastRows(track);
    const RowRange next_rows = FirstRows(*next);
    const int32_t overlap = RangeOverlapLength(rows, next_rows);
    const auto [lower, higher] = std::minmax({rows.Height(), next_rows.Height()});
    if (3 * overlap > 2 * higher) {
      next->left.track = &track;
      continue;
    }
    int32_t most = overlap;
    int32_t others = 0;
    for (size_t j = i + 1; j < strip.tracks.size(); ++j) {
      if (strip.tracks[j]->right.track != next) break;
      const int32_t rival = RangeOverlapLength(LastRows(*strip.tracks[j]), next_rows);
      others += rival;
      most = std::max(most, rival);
    }
    // Rivals are the tracks further down that want the same one. Overlaps of 5 and 15 make this
    // track give way (45 >= 40), and the rival is judged in its own turn; 10 and 9 leave no clear
    // winner (30 < 38), so neither gets it.
    if (2 * overlap > lower && overlap > 2 * others) {
      next->left.track = &track;
    } else if (3 * most >= 2 * (overlap + others)) {
      track.right = {};
    } else {
      next->split_left = true;
      next->left = track.right = {.is_ambiguous = true};
    }
  }
}

void MergeLinkedTracks(const VoteStrip& strip, VoteStrip& next) {
  for (LineTrack* track : strip.tracks) {
    if (track->right.track != nullptr) LineTrackMerge(*track, *track->right.track);
  }
  // ConfirmLinks leaves links that agree on both sides, so each track replaced here was merged
  // into its left one above.
  for (LineTrack*& track : next.tracks) {
    if (track->left.track == nullptr) continue;
    track->absorbed_into = track->left.track;
    track = track->absorbed_into;
  }
}

// The free rows of a strip that a track without a successor can run on in: more than half of its
// own rows must be free.
bool FindFreeRows(const VoteStrip& strip, RowRange rows, RowRange& free) {
  // Gaps don't overlap, so at most one can hold more than half of the rows, and the first that
  // does is the answer.
  const auto is_enough = [&] { return 2 * RangeOverlapLength(rows, free) > rows.Height(); };
  free.top = 0;
  auto next = strip.tracks.begin();
  while (next != strip.tracks.end() && LastRows(**next).bottom <= rows.top) {
    free.top = LastRows(**next++).bottom + 1;
  }
  if (next == strip.tracks.end() || LastRows(**next).top > rows.bottom) {
    free.bottom = next == strip.tracks.end() ? rows.bottom : LastRows(**next).top - 1;
    return is_enough();
  }
  for (; next != strip.tracks.end(); ++next) {
    free.bottom = LastRows(**next).top - 1;
    if (free.bottom > rows.bottom) return false;
    if (is_enough()) return true;
    free.top = LastRows(**next).bottom + 1;
  }
  return false;
}

void ExtendUnlinkedTracks(const VoteStrip& strip, VoteStrip& next) {
  for (LineTrack* track : strip.tracks) {
    if (track->right.Exists() || track->split_right) continue;
    const RowRange rows = LastRows(*track);
    RowRange free;
    if (!FindFreeRows(next, rows, free)) continue;
    // The gap may be larger than the track, which takes no more than its own rows.
    const RowRange taken = {std::max(rows.top, free.top), std::min(rows.bottom, free.bottom)};
    SetRows(*track, next, taken);
    InsertInStrip(next, *track, next.first_column, taken.top);
  }
}

}  // namespace

void VoteMakeTracks(OrientationVote& vote) {
  for (VoteStrip& strip : vote.strips) {
    for (const ProfileBand& band : strip.bands) {
      // The strips keep pointers to the tracks, so the container must not move its elements when
      // it grows.
      LineTrack& track = vote.tracks.emplace_back();
      track.peak_sum = band.peak;
      SetRows(track, strip, band.rows);
      strip.tracks.push_back(&track);
    }
    VectorFree(strip.bands);
  }
}

void VoteLinkStrips(OrientationVote& vote) {
  EngineVector<VoteStrip>& strips = vote.strips;
  for (size_t i = 0; i + 1 < strips.size(); ++i) {
    AbsorbThinTracks(vote, strips[i]);
    if (i > 0) ResampleStrip(strips[i], strips[i - 1].first_column);
    LinkToNext(strips[i], strips[i + 1]);
    ConfirmLinks(strips[i]);
    MergeLinkedTracks(strips[i], strips[i + 1]);
    ExtendUnlinkedTracks(strips[i], strips[i + 1]);
  }
  // The loop stops before the last strip, which has nothing to link to but may hold thin tracks.
  // There must be at least one strip.
  AbsorbThinTracks(vote, strips.back());
}

void VotePurgeTracks(OrientationVote& vote) {
  for (VoteStrip& strip : vote.strips) {
    // The strips come first: the test reads the tracks through these pointers, which would dangle
    // once the tracks were removed.
    std::erase_if(strip.tracks,
                  [](const LineTrack* track) { return track->absorbed_into != nullptr; });
  }
  vote.tracks.remove_if([](const LineTrack& track) { return track.absorbed_into != nullptr; });
}

size_t FirstStripOf(const OrientationVote& vote, const LineTrack& track) {
  return StripOf(vote, track.samples.empty() ? 0 : track.samples.begin()->first);
}

size_t LastStripOf(const OrientationVote& vote, const LineTrack& track) {
  return StripOf(vote, track.samples.empty() ? 0 : track.samples.rbegin()->first);
}

// Goes before the first track whose top is lower on the page, and after those with an equal top,
// which keeps the list in order.
void InsertInStrip(VoteStrip& strip, LineTrack& track, int32_t column, int32_t top) {
  const auto lower = std::ranges::find_if(
      strip.tracks, [&](const LineTrack* other) { return TrackRowsAt(*other, column).top > top; });
  strip.tracks.insert(lower, &track);
}

}  // namespace dorvane
