/*
 * Mends tracks whose links were ambiguous at an end, as split_left and split_right mark them.
 * Fragments at a marked end first go over to neighbours that fit them better; a track that is
 * still too high for one line is then cut at the rows between its neighbours, or handed whole to a
 * track on its right. Tracks live in a std::list, so the raw pointers in the strips outlast
 * changes to other tracks. A track must be out of all strips before it is erased.
 */
#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "engine/fragments/fragment_shape.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/vote_steps.h"

namespace dorvane {
namespace {

// The track needs its samples first, since its ends and rows come from them. Its top at the middle
// of each strip decides its place there, which keeps the strip's list in order from top to bottom.
void RegisterTrack(OrientationVote& vote, LineTrack& track) {
  const size_t last = LastStripOf(vote, track);
  for (size_t i = FirstStripOf(vote, track); i <= last; ++i) {
    VoteStrip& strip = vote.strips[i];
    const int32_t centre = (strip.first_column + strip.last_column) / 2;
    InsertInStrip(strip, track, centre, TrackRowsAt(track, centre).top);
  }
}

// From strip `first` up to, without, strip `end`.
void LeaveStrips(OrientationVote& vote, const LineTrack& track, size_t first, size_t end) {
  for (size_t i = first; i < end; ++i) std::erase(vote.strips[i].tracks, &track);
}

// Goes through all strips, not just those between the track's ends, so that no pointer to the
// track is left when VoteRepairTracks erases it.
void UnregisterTrack(OrientationVote& vote, const LineTrack& track) {
  LeaveStrips(vote, track, 0, vote.strips.size());
}

// Take the track out of everything left or right of the column.
void TrimLeft(OrientationVote& vote, LineTrack& track, int32_t column) {
  // The strips come first, while the samples still show the old left end. The strip that holds the
  // column keeps the track.
  LeaveStrips(vote, track, FirstStripOf(vote, track), StripOf(vote, column));
  const auto kept = track.samples.lower_bound(column);
  if (kept == track.samples.begin()) return;
  // The nearest sample on the left gives the new end its rows. With samples at 10, 50 and 90 and a
  // cut at 60, those at 10 and 50 go, and 60 gets the rows of 50. A sample at the column itself
  // stays, as try_emplace doesn't overwrite.
  const RowRange rows = std::prev(kept)->second;
  track.samples.erase(track.samples.begin(), kept);
  track.samples.try_emplace(column, rows);
}
void TrimRight(OrientationVote& vote, LineTrack& track, int32_t column) {
  LeaveStrips(vote, track, StripOf(vote, column) + 1, LastStripOf(vote, track) + 1);
  // With upper_bound, where TrimLeft has lower_bound, a sample at the column itself is kept on
  // this side too. The new end gets the rows of the nearest sample that is dropped.
  const auto dropped = track.samples.upper_bound(column);
  if (dropped == track.samples.end()) return;
  const RowRange rows = dropped->second;
  track.samples.erase(dropped, track.samples.end());
  track.samples.try_emplace(column, rows);
}

// The neighbour whose rows fit a fragment clearly better than those of its own track do.
LineTrack* FindBetterTrack(const Fragment& fragment, RowRange own, const TrackNeighbours& others,
                           TrackEnd end) {
  const RowRange rows = DeskewedRows(fragment);
  const int32_t overlap = RangeOverlapLength(rows, own);
  // The cost counts rows that are not shared. A fragment of 20 rows that shares 10 with a track of
  // 40 costs 10 + 30 = 40; a neighbour of 22 rows that covers it costs 0 + 2 = 2.
  const int32_t own_cost = std::abs(overlap - rows.Height()) + std::abs(overlap - own.Height());
  int32_t least_cost = own_cost;
  LineTrack* better = nullptr;
  for (LineTrack* other : others.tracks) {
    const RowRange other_rows = end == TrackEnd::kLeft ? LastRows(*other) : FirstRows(*other);
    const int32_t shared = RangeOverlapLength(rows, other_rows);
    // A neighbour has to share at least three quarters of the rows that the fragment shares with
    // its own track.
    if (4 * shared < 3 * overlap) continue;
    const int32_t cost = std::abs(shared - rows.Height()) + std::abs(other_rows.Height() - shared);
    // It must also cost less than two thirds of what the own track does. On a tie the upper
    // neighbour stays, and with an own cost of 0 none is better.
    if (cost >= least_cost || 3 * cost >= 2 * own_cost) continue;
    least_cost = cost;
    better = other;
  }
  return better;
}

// Fragments at an end of the track go over to its neighbours there, one by one, until one fits.
// Behind the last of them the strips are cut, and the track ends.
void WalkEnd(OrientationVote& vote, LineTrack& track, TrackEnd end) {
  const bool is_left = end == TrackEnd::kLeft;
  const TrackNeighbours neighbours = NeighboursOf(vote, track, end, true);
  // Read once, before anything moves, so that each fragment is measured against the same rows.
  const RowRange own = is_left ? FirstRows(track) : LastRows(track);
  FragmentList& fragments = track.fragments.Change();
  bool has_moved = false;
  int32_t column = 0;
  while (!fragments.empty()) {
    // Relies on the order that VoteRepairTracks has just set up: by left edge for the left end, by
    // right edge for the right one.
    const auto next = is_left ? fragments.begin() : std::prev(fragments.end());
    const Fragment& fragment = **next;
    LineTrack* better = FindBetterTrack(fragment, own, neighbours, end);
    if (better == nullptr) break;
    column = is_left ? fragment.box.right : fragment.box.left;
    has_moved = true;
    FragmentList& taken = better->fragments.Change();
    taken.splice(taken.end(), fragments, next);
  }
  if (!has_moved) return;
  // The strip is parted before the trims because these keep or leave whole strips. Both halves
  // list the same tracks until then.
  const int32_t cut = SplitStrip(vote, column);
  if (is_left) {
    TrimLeft(vote, track, cut);
    for (LineTrack* other : neighbours.tracks) TrimRight(vote, *other, cut - 1);
  } else {
    TrimRight(vote, track, cut - 1);
    for (LineTrack* other : neighbours.tracks) TrimLeft(vote, *other, cut);
  }
}

void SortByRight(FragmentList& fragments) {
  fragments.sort([](const SmartFragmentPointer& a, const SmartFragmentPointer& b) {
    return a->box.right < b->box.right;
  });
}

// Wide enough for a single line. A track without fragments is, too.
bool IsLineShaped(const OrientationVote& vote, LineTrack& track) {
  // Each side is multiplied by the resolution of the other direction, so that shapes compare in
  // inches. Below an inch a track must be four times as wide as high, otherwise one and a half
  // times: at 300 by 300, 200 columns by 60 rows fail, as 200 < 240, while 600 by 300 pass.
  const FragmentBox& box = track.fragments.Box();
  const int64_t width = int64_t{box.Width()} * vote.params.y_resolution;
  const int64_t height = int64_t{box.Height()} * vote.params.x_resolution;
  if (box.Width() < vote.params.x_resolution && width < 4 * height) return false;
  return 2 * width >= 3 * height;
}

// Where the neighbours on one side say that the track falls into several lines.
struct CutRows {
  EngineVector<int32_t> rows;
  int64_t ink = 0;

  // The mean ink of a cut row. SplitByNeighbours makes sure that there is a row before it asks, as
  // none would mean a division by zero.
  int64_t Depth() const { return ink / static_cast<int64_t>(rows.size()); }
};

// Two successive neighbours within the track's rows stand for two lines, and the cut is looked for
// between them. Fewer than two give no cuts.
CutRows FindCuts(const OrientationVote& vote, const LineTrack& track, TrackEnd end,
                 const FragmentBox& box, const IntProfile& profile) {
  const RowRange all = {box.top, box.bottom};
  CutRows cuts;
  RowRange previous = kNoRows;
  for (LineTrack* other : NeighboursOf(vote, track, end, true).tracks) {
    const RowRange rows = end == TrackEnd::kLeft ? LastRows(*other) : FirstRows(*other);
    const int32_t inside = 2 * RangeOverlapLength(rows, all);
    if (previous == kNoRows) {
      // Neighbours are skipped until one has more than half of its rows inside; after that, the
      // first with less than half inside ends the search.
      if (inside > rows.Height()) previous = rows;
      continue;
    }
    if (inside < rows.Height()) break;
    ProfileRow cut;
    if (FindCutRow(profile, box.top, previous, rows, cut)) {
      cuts.rows.push_back(cut.row);
      cuts.ink += cut.ink;
    }
    previous = rows;
  }
  // SplitAtRows works downwards and needs the cuts in ascending order.
  std::ranges::sort(cuts.rows);
  return cuts;
}

// The new track spans the same columns with level rows. It goes to the end of the list, which
// leaves references to the other tracks valid.
LineTrack& AddTrackLike(OrientationVote& vote, const LineTrack& track, RowRange rows) {
  LineTrack& added = vote.tracks.emplace_back();
  added.samples = {{track.samples.begin()->first, rows}, {track.samples.rbegin()->first, rows}};
  RegisterTrack(vote, added);
  return added;
}

// Moves everything down to the row, cutting fragments that cross it.
void TakeRowsAbove(FragmentList& source, int32_t row, FragmentList& target) {
  FragmentList below;
  while (!source.empty()) {
    // A copy of the pointer, not a reference, since pop_front destroys the list's own before the
    // fragment is read again.
    const SmartFragmentPointer fragment = source.front();
    const RowRange rows = DeskewedRows(*fragment);
    // A fragment with an empty shape isn't cut, but goes whole to the side where its top lies.
    const bool is_crossed =
        rows.top <= row && rows.bottom > row && !FragmentGetShape(*fragment).IsEmpty();
    if (is_crossed) {
      source.pop_front();
      // The cut is a deskewed row, the fragment's box is not: for row 120 and an offset of -5 it
      // is cut at 125.
      FragmentSplitRows(*fragment, target, below, row - fragment->row_offset);
    } else {
      FragmentList& part = rows.top <= row ? target : below;
      part.splice(part.end(), source, source.begin());
    }
  }
  // What lies below goes back to the source, where the next cut of SplitAtRows finds it.
  source.swap(below);
}

// Replaces a track by one for each of the lines that it holds. The track itself is left without
// fragments and out of all strips.
void SplitAtRows(OrientationVote& vote, LineTrack& track, const EngineVector<int32_t>& cuts) {
  const FragmentBox box = track.fragments.DeskewedBox();
  UnregisterTrack(vote, track);
  FragmentList& fragments = track.fragments.Change();
  int32_t top = box.top;
  // Rows 100 to 160 with cuts at 120 and 140 become tracks for 100 to 120, 121 to 140 and 141 to
  // 160.
  for (const int32_t cut : cuts) {
    LineTrack& line = AddTrackLike(vote, track, {top, cut});
    TakeRowsAbove(fragments, cut, line.fragments.Change());
    top = cut + 1;
  }
  LineTrack& last = AddTrackLike(vote, track, {top, box.bottom});
  last.fragments.Change().swap(fragments);
}

// The rows between the lines must be much emptier than the others.
bool SplitByNeighbours(OrientationVote& vote, LineTrack& track) {
  const FragmentBox box = track.fragments.DeskewedBox();
  const IntProfile profile = FragmentRowProfile(track.fragments.Fragments(), box);
  const int32_t median = ProfileMedian(profile);
  const CutRows left = FindCuts(vote, track, TrackEnd::kLeft, box, profile);
  const CutRows right = FindCuts(vote, track, TrackEnd::kRight, box, profile);
  const auto is_deep = [median](const CutRows& cuts) {
    // With a median of 90, cut rows with a mean ink of 29 are deep enough and those with 30 are
    // not.
    return !cuts.rows.empty() && 3 * cuts.Depth() < median;
  };
  // Where both sides offer cuts, the emptier rows win. If a deep left side loses, the right one is
  // at least as empty and so deep, too.
  if (is_deep(left) && (right.rows.empty() || left.Depth() < right.Depth())) {
    SplitAtRows(vote, track, left.rows);
  } else if (is_deep(right)) {
    SplitAtRows(vote, track, right.rows);
  } else {
    return false;
  }
  return true;
}

// Gives the fragments to the track on the right that goes on with most of its rows. False when
// there is none.
bool DissolveIntoRight(OrientationVote& vote, LineTrack& track) {
  const RowRange rows = LastRows(track);
  LineTrack* target = nullptr;
  RowRange last = kNoRows;
  int32_t most = 0;
  for (LineTrack* other : NeighboursOf(vote, track, TrackEnd::kRight, true).tracks) {
    last = FirstRows(*other);
    const int32_t overlap = RangeOverlapLength(rows, last);
    if (overlap > most) {
      most = overlap;
      target = other;
    }
    // The search ends at the first neighbour that shares more than half of its own rows.
    if (2 * overlap > last.Height()) break;
  }
  // Nothing has been changed yet, so the track stays whole if no neighbour shares a row with it.
  if (target == nullptr) return false;

  FragmentList& fragments = track.fragments.Change();
  for (SmartFragmentPointer& fragment : fragments) {
    const int64_t height = fragment->box.Height();
    const int64_t width = fragment->box.Width();
    if (3 * height * vote.params.x_resolution > 2 * width * vote.params.y_resolution &&
        height > 2 * last.Height()) {
      fragment->type = FragmentType::kBeforeText;
    }
  }
  FragmentList& taken = target->fragments.Change();
  taken.splice(taken.end(), fragments);
  UnregisterTrack(vote, track);
  return true;
}

}  // namespace

// Rows are compared at the edge where the next strip meets the track's own. A track that ends in
// the outermost strip has no neighbours there.
TrackNeighbours NeighboursOf(const OrientationVote& vote, const LineTrack& track, TrackEnd end,
                             bool facing) {
  TrackNeighbours neighbours;
  const bool is_left = end == TrackEnd::kLeft;
  const size_t own = is_left ? FirstStripOf(vote, track) : LastStripOf(vote, track);
  if (is_left ? own == 0 : own + 1 == vote.strips.size()) return neighbours;
  const size_t beside = is_left ? own - 1 : own + 1;
  const VoteStrip& strip = vote.strips[beside];
  const int32_t column = is_left ? strip.last_column : strip.first_column;
  const RowRange rows = is_left ? track.samples.begin()->second : track.samples.rbegin()->second;
  int32_t most = 0;
  for (LineTrack* other : strip.tracks) {
    const RowRange other_rows = TrackRowsAt(*other, column);
    // The strip's tracks are in order from top to bottom, so the rest lie lower still.
    if (other_rows.top > rows.bottom) break;
    if (facing) {
      const size_t facing_strip = is_left ? LastStripOf(vote, *other) : FirstStripOf(vote, *other);
      if (facing_strip != beside) continue;
    }
    if (other_rows.bottom < rows.top) continue;
    neighbours.tracks.push_back(other);
    // Added before this neighbour can raise the maximum, so overlaps of 5, 12 and 3 give 0 + 5 +
    // 12 = 17.
    neighbours.overlap_sum += most;
    const int32_t overlap = RangeOverlapLength(other_rows, rows);
    // The best one stays null unless a neighbour shares at least a row, even if the list has
    // entries.
    if (overlap > most) {
      most = overlap;
      neighbours.best = other;
    }
  }
  return neighbours;
}

void VoteRepairTracks(OrientationVote& vote) {
  // Splitting adds tracks at the end of the list; nothing is to be repaired on them.
  for (auto next = vote.tracks.begin(); next != vote.tracks.end();) {
    // The iterator moves on first, because erasing the track would leave it dangling.
    const auto place = next++;
    LineTrack& track = *place;
    if (!track.split_left && !track.split_right) continue;
    if (track.split_left) {
      FragmentListSortByLeft(track.fragments.Change());
      WalkEnd(vote, track, TrackEnd::kLeft);
    }
    if (track.split_right) {
      SortByRight(track.fragments.Change());
      WalkEnd(vote, track, TrackEnd::kRight);
    }
    // Asked after the walks, as these may have taken away what made the track too high.
    if (IsLineShaped(vote, track)) continue;
    // Whichever returns true has left the track without fragments and out of all strips, which the
    // erase relies on. If neither does, the track stays as it is.
    if (SplitByNeighbours(vote, track) || (track.split_right && DissolveIntoRight(vote, track))) {
      vote.tracks.erase(place);
    }
  }
}

}  // namespace dorvane
