/*
 * Moves fragments from vote.fragments into the line tracks, and merges tracks that hold too little
 * to be lines of their own. Fragments of text height go to the track that covers them best, small
 * ones to the nearest track, and those over several lines are cut or given to one of them. What a
 * step can't place stays in vote.fragments. A track without fragments counts as sparse, so the
 * first assignment has to come before the merge of sparse tracks. Merged tracks stay listed in the
 * strips, which is why fragments are handed over through LiveTrack.
 */
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/fragments/fragment_shape.h"
#include "engine/lines/fragment_split.h"
#include "engine/lines/vote_steps.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// The rows of all tracks of all strips, looked up once: thousands of fragments ask for them.
struct PlacedTrack {
  // As the strip lists it, so it may be an absorbed one; go through LiveTrack before touching its
  // fragments.
  LineTrack* track;
  RowRange rows;
};
using PlacedTracks = EngineVector<PlacedTrack>;

// Entry i of the result belongs to strip i and keeps the order of its list. BestTrackOf and
// NearTracksOf stop early, which is right only while that order runs from top to bottom.
template <typename RowsOf>
EngineVector<PlacedTracks> PlaceTracks(const OrientationVote& vote, RowsOf rows_of) {
  EngineVector<PlacedTracks> places(vote.strips.size());
  for (size_t i = 0; i < places.size(); ++i) {
    for (LineTrack* track : vote.strips[i].tracks) {
      places[i].push_back({track, rows_of(*track, vote.strips[i])});
    }
  }
  return places;
}

// Moves the fragments that `place` finds a track for; it answers null for others.
template <typename Place>
void MoveToTracks(FragmentList& fragments, Place place) {
  for (auto next = fragments.begin(); next != fragments.end();) {
    // The iterator steps on before the splice, which moves the node itself into the list of the
    // track; stepping afterwards would go on in that list.
    const auto fragment = next++;
    if (LineTrack* track = place(**fragment)) {
      FragmentList& taken = LiveTrack(*track).fragments.Change();
      taken.splice(taken.end(), fragments, fragment);
    }
  }
}

// The track of a strip that shares most rows with a fragment.
struct BestTrack {
  LineTrack* track = nullptr;
  RowRange rows = kNoRows;
  int32_t overlap = 0;
  int32_t overlap_sum = 0;  // with all tracks
};

// Only a larger overlap replaces the best one, so of equals the upper track stays. When no track
// shares a row, `track` stays null.
BestTrack BestTrackOf(const PlacedTracks& strip, RowRange rows) {
  BestTrack best;
  for (const PlacedTrack& place : strip) {
    if (place.rows.top > rows.bottom) break;
    const int32_t overlap = RangeOverlapLength(place.rows, rows);
    best.overlap_sum += overlap;
    if (overlap > best.overlap) {
      best.track = place.track;
      best.rows = place.rows;
      best.overlap = overlap;
    }
  }
  return best;
}

// A fragment over several strips goes where it has the most rows and columns in common. Where two
// tracks hold it well, the one whose own height is nearer wins.
LineTrack* FindTrack(const OrientationVote& vote, const EngineVector<PlacedTracks>& places,
                     const Fragment& fragment) {
  const RowRange rows = DeskewedRows(fragment);
  // With 20 rows, `need` is 15 and `half` is 10. An overlap of 16 is enough by itself; one of 12
  // passes only if no strip has more than 15 shared rows in all, since 4 * 12 must exceed 3 *
  // largest_sum.
  const int32_t need = std::max(3 * rows.Height() / 4, 1);
  const int32_t half = std::max((rows.Height() + 1) / 2, 1);
  const size_t first = StripOf(vote, fragment.box.left);
  const size_t last = StripOf(vote, fragment.box.right);
  BestTrack best;
  int32_t best_difference = 0;
  int64_t best_score = 0;
  int32_t largest_sum = 0;
  for (size_t i = first; i <= last; ++i) {
    const BestTrack found = BestTrackOf(places[i], rows);
    largest_sum = std::max(largest_sum, found.overlap_sum);
    const VoteStrip& strip = vote.strips[i];
    const int32_t columns = std::min(fragment.box.right, strip.last_column) -
                            std::max(fragment.box.left, strip.first_column) + 1;
    // Shared rows times shared columns, so a strip that the fragment merely touches counts little:
    // 18 rows over 5 columns make 90, 10 rows over 40 make 400.
    const int64_t score = int64_t{found.overlap} * std::max(columns, 0);
    const int32_t difference = std::abs(found.overlap - found.rows.Height());
    const bool are_both_good = best.track != nullptr && found.track != best.track &&
                               found.overlap > need && best.overlap > need;
    // A single strip has no rival. Between two tracks that both pass `need`, areas don't matter:
    // 18 shared rows of a track with 30 give 18 - 12 = 6, 17 of one with 20 give 17 - 3 = 14, so
    // the second wins.
    const bool is_better = first == last || (are_both_good ? found.overlap - difference >
                                                                 best.overlap - best_difference
                                                           : score > best_score);
    if (!is_better) continue;
    best = found;
    best_difference = difference;
    best_score = score;
  }
  const bool is_good = best.overlap > need || (best.overlap > half && 4 * int64_t{best.overlap} >
                                                                          3 * int64_t{largest_sum});
  return is_good ? best.track : nullptr;
}

// Few fragments, far apart: perhaps only dots or accents of another line.
bool IsSparse(LineTrack& track) {
  FragmentList& fragments = track.fragments.Change();
  // The gaps below are taken between successive fragments, so these must stand from left to right.
  // The track keeps the new order.
  FragmentListSortByLeft(fragments);
  const auto count = static_cast<int64_t>(fragments.size());
  if (count <= 1) return true;
  int64_t strokes = 0, widths = 0, gaps = 0;
  const Fragment* previous = nullptr;
  for (const SmartFragmentPointer& fragment : fragments) {
    const int32_t height = std::max(fragment->box.Height(), 1);
    // Runs per row, rounded: 34 runs on 10 rows give (5 + 34) / 10 = 3. From an average of 3 on,
    // the track isn't sparse, however wide its gaps are.
    strokes += (height / 2 + int64_t{fragment->run_count}) / height;
    widths += fragment->box.Width();
    if (previous != nullptr) gaps += std::max(fragment->box.left - previous->box.right, 0);
    previous = fragment.get();
  }
  if (strokes >= 3 * count) return false;
  const int64_t width = widths / count;
  // At least two fragments are left here, so the divisor isn't 0. With a mean width of 10, the
  // mean gap must exceed 20 for two fragments, 40 for three and 80 for more.
  const int64_t gap = gaps / (count - 1);
  if (gap > 8 * width) return true;
  return (count == 3 && gap > 4 * width) || (count == 2 && gap > 2 * width);
}

// The neighbour of a sparse track that it may belong to, and how far apart they lie; below 0 they
// overlap.
struct NearLine {
  LineTrack* track = nullptr;
  int32_t gap = 0;
};

// `least_ratio` says how much higher the neighbour must be.
NearLine TestNeighbour(LineTrack& neighbour, RowRange rows, RowRange sparse, int32_t median_height,
                       int32_t least_ratio) {
  const int32_t overlap = RangeOverlapLength(rows, sparse);
  const int32_t distance =
      rows.top <= sparse.top ? sparse.top - rows.bottom : rows.top - sparse.bottom;
  const int32_t gap = overlap > 0 ? -overlap : distance;
  // Rows that the two share are taken off before heights are compared. A sparse median height of 8
  // asks for a neighbour median above 24 when they lie apart, but only above 9 when they share 5
  // rows.
  const bool is_near = gap < rows.Height() / 3 &&
                       rows.Height() > least_ratio * (sparse.Down() - overlap) + least_ratio &&
                       neighbour.fragments.MedianHeight() > 3 * (median_height - overlap);
  return is_near ? NearLine{&neighbour, gap} : NearLine{};
}

// Tests the tracks listed next to this one in its middle strip; for strips 2 to 5 that is strip 3.
// The lower neighbour needs half the height ratio of the upper one. If both qualify, the smaller
// gap decides, and a tie goes to the upper.
LineTrack* FindOwnerOfSparse(const OrientationVote& vote, LineTrack& track) {
  const size_t first = FirstStripOf(vote, track);
  const size_t last = LastStripOf(vote, track);
  const EngineVector<LineTrack*>& tracks = vote.strips[(first + last) / 2].tracks;
  const auto place = std::ranges::find(tracks, &track);
  if (place == tracks.end()) return nullptr;
  const int32_t from = vote.strips[first > 0 ? first - 1 : 0].first_column;
  const int32_t to = vote.strips[std::min(last + 1, vote.strips.size() - 1)].first_column;
  const RowRange rows = TrackRowsOver(track, 0, kToTheEnd);
  const int32_t median_height = track.fragments.MedianHeight();

  const auto test = [&](LineTrack& neighbour, int32_t least_ratio) {
    LineTrack& live = LiveTrack(neighbour);
    // A neighbour that was merged into this track earlier leads back to the track itself, which
    // must not become its own owner.
    if (&live == &track) return NearLine{};
    return TestNeighbour(live, TrackRowsOver(live, from, to), rows, median_height, least_ratio);
  };
  const NearLine upper = place != tracks.begin() ? test(**(place - 1), 4) : NearLine{};
  const NearLine lower = place + 1 != tracks.end() ? test(**(place + 1), 2) : NearLine{};
  if (upper.track == nullptr) return lower.track;
  return lower.track != nullptr && lower.gap < upper.gap ? lower.track : upper.track;
}

// The tracks around a small fragment in one strip: the nearest one, and the two between which the
// fragment lies, as far as there are any.
struct NearTracks {
  const PlacedTrack* nearest = nullptr;
  const PlacedTrack* upper = nullptr;
  const PlacedTrack* lower = nullptr;
  int32_t distance = 0;  // to the nearest one
};

// Below 0 when they overlap.
int32_t DistanceOf(RowRange track, RowRange rows) {
  const int32_t overlap = RangeOverlapLength(track, rows);
  if (overlap > 0) return -overlap;
  return track.top > rows.bottom ? track.top - rows.bottom : rows.top - track.bottom;
}

// `limit` shrinks to the best distance so far and drops below 0 once a track overlaps, so a later
// track must be strictly nearer. The result points into `strip`, which has to outlive it.
NearTracks NearTracksOf(const PlacedTracks& strip, RowRange rows, int32_t limit) {
  NearTracks near;
  for (const PlacedTrack& place : strip) {
    if (place.rows.bottom + limit < rows.top) continue;
    if (place.rows.top > rows.bottom + limit) break;
    const int32_t distance = DistanceOf(place.rows, rows);
    if (distance >= limit) continue;
    near.nearest = &place;
    near.distance = limit = distance;
  }
  if (near.nearest == nullptr) return near;
  const PlacedTrack* before = near.nearest != &strip.front() ? near.nearest - 1 : nullptr;
  const PlacedTrack* after = near.nearest != &strip.back() ? near.nearest + 1 : nullptr;
  // The nearest track is paired with the nearer of its two neighbours in the list, and is the
  // upper of the pair when that is the one after it. A lone track leaves `upper` null.
  const bool is_upper =
      after != nullptr &&
      (before == nullptr || DistanceOf(after->rows, rows) <= DistanceOf(before->rows, rows));
  near.upper = is_upper ? near.nearest : before;
  near.lower = is_upper ? after : near.nearest;
  return near;
}

// How far the fragment is from the nearest one of the track; rows count more than columns. -1 when
// the track has none.
int64_t DistanceToFragments(const LineTrack& track, const Fragment& fragment) {
  const RowRange rows = DeskewedRows(fragment);
  int64_t least = -1;
  int64_t distance = -1;
  for (const SmartFragmentPointer& other : track.fragments.Fragments()) {
    const RowRange other_rows = DeskewedRows(*other);
    const int64_t x =
        std::max({other->box.left - fragment.box.right, fragment.box.left - other->box.right, 0});
    const int64_t y = std::max({other_rows.top - rows.bottom, rows.top - other_rows.bottom, 0});
    // The nearest fragment is chosen by plain distance; the weights only apply to the answer. One
    // at x = 4, y = 3 has 25 and answers 27 + 32 = 59. One at x = 5, y = 1 has 26 and doesn't
    // replace it, though its weighted sum would be 53.
    if (least >= 0 && x * x + y * y >= least) continue;
    least = x * x + y * y;
    distance = 3 * y * y + 2 * x * x;
  }
  return distance;
}

LineTrack* FindTrackOfSmall(const OrientationVote& vote, const EngineVector<PlacedTracks>& places,
                            const Fragment& fragment) {
  const RowRange rows = DeskewedRows(fragment);
  int32_t limit = vote.params.y_resolution;
  NearTracks near;
  const size_t last = StripOf(vote, fragment.box.right);
  for (size_t strip = StripOf(vote, fragment.box.left); strip <= last; ++strip) {
    const NearTracks found = NearTracksOf(places[strip], rows, limit);
    if (found.nearest == nullptr) continue;
    near = found;
    // The best distance becomes the limit for the next strip, so a later strip wins only if it is
    // strictly nearer.
    limit = found.distance;
  }
  if (near.nearest == nullptr || near.distance >= near.nearest->rows.Height() / 3) return nullptr;
  if (near.upper == nullptr || near.lower == nullptr) return near.nearest->track;

  // Between two lines that are about as near, the letters decide.
  const int32_t slack = std::max(near.upper->rows.Height(), near.lower->rows.Height()) / 5;
  // Heights of 40 and 30 give a slack of 8. With the upper line nearest at 3, the letters decide
  // if the lower is at 10 (3 >= 2), but not if it is at 12 (3 < 4).
  const bool is_between = (near.nearest == near.upper || DistanceOf(near.upper->rows, rows) < 0) &&
                          near.distance >= DistanceOf(near.lower->rows, rows) - slack;
  if (!is_between) return near.nearest->track;
  const int64_t to_upper = DistanceToFragments(LiveTrack(*near.upper->track), fragment);
  const int64_t to_lower = DistanceToFragments(LiveTrack(*near.lower->track), fragment);
  if (to_upper < 0 && to_lower < 0) return near.nearest->track;
  // A line without fragments loses to one that has some, and equal distances go to the lower line.
  const bool is_upper = to_upper >= 0 && (to_lower < 0 || to_upper < to_lower);
  return is_upper ? near.upper->track : near.lower->track;
}

// The middle one of the mean run lengths of the fragments that reach into the columns.
float MedianRunLength(const FragmentList& fragments, int32_t first, int32_t last) {
  EngineVector<float> lengths;
  for (const SmartFragmentPointer& fragment : fragments) {
    if (fragment->box.left >= last || fragment->box.right <= first) continue;
    lengths.push_back(static_cast<float>(fragment->pixel_count) /
                      static_cast<float>(std::max(fragment->run_count, 1u)));
  }
  // IsSolidBlob takes 0 to mean that there is no text to compare with, and then refuses the blob.
  if (lengths.empty()) return 0;
  return Median(lengths);
}

// A line, and the rows that it has where a fragment spans several lines.
struct SpannedLine {
  LineTrack* track;
  RowRange rows;
};

// Large figures reach below the small print and the raised pence beside them. What they have there
// is no line: but for their points, nothing else stands in it.
bool IsFootOfFigures(LineTrack& track, RowRange rows, const Fragment& figure,
                     const SpannedLine& upper) {
  // For a figure 100 high below an upper line of 30 rows, the median height must be under 25 and
  // the rows fewer than 20.
  return 4 * track.fragments.MedianHeight() < figure.box.Height() &&
         3 * rows.Height() < 2 * upper.rows.Height();
}

// An initial that is as high as two lines, thick, and has text on its right. `least_ink` is that of
// the emptiest row between the lines.
bool IsSolidBlob(const OrientationVote& vote, const Fragment& fragment, const SpannedLine& upper,
                 const SpannedLine& lower, int32_t least_ink) {
  const int64_t x_resolution = vote.params.x_resolution;
  const int64_t y_resolution = vote.params.y_resolution;
  const RowRange rows = DeskewedRows(fragment);
  const int64_t height = fragment.box.Height();
  const int64_t width = fragment.box.Width();
  const int64_t runs = fragment.run_count;
  const int32_t both_lines =
      upper.rows.Height() + lower.rows.Height() - RangeOverlapLength(upper.rows, lower.rows);
  // Each side is multiplied by the resolution of the other axis, so the proportions hold even
  // where the two resolutions differ: the height must be at least two thirds of the width.
  if (vote.box.right - fragment.box.right < x_resolution || 8 * height < y_resolution ||
      3 * RangeOverlapLength(rows, upper.rows) < 2 * RangeOverlapLength(rows, lower.rows) ||
      3 * x_resolution * height < 2 * y_resolution * width || 5 * height < 4 * both_lines ||
      runs > 5 * height) {
    return false;
  }
  const float stroke = MedianRunLength(upper.track->fragments.Fragments(), fragment.box.right,
                                       fragment.box.right + vote.params.x_resolution);
  if (stroke == 0 || stroke > static_cast<float>(least_ink)) return false;
  const double pixels = fragment.pixel_count;
  // A mean run of more than twice the stroke of the text settles it: above 8 pixels for a stroke
  // of 4.
  if (pixels > 2.0 * stroke * static_cast<double>(runs)) return true;
  if (runs > 4 * height) return false;
  double tallness = static_cast<double>(x_resolution * height);
  double wideness = static_cast<double>(y_resolution * width);
  // A tall shape gets no bonus, while a wide one has to be thicker. If it is as tall as wide, with
  // a stroke of 4 and 2 runs per row, the mean run must exceed 0.75 * 4 * 2 = 6 pixels.
  if (tallness > wideness) tallness = wideness = 1;
  return 4 * tallness * pixels * static_cast<double>(height) >
         static_cast<double>(static_cast<int64_t>(3.0 * static_cast<double>(runs) * stroke)) *
             wideness * static_cast<double>(runs);
}

// Hands a fragment that reaches over several lines to one of them, or cuts it between two. Pieces
// below a cut may reach over the next lines and are looked at in their turn.
class SpanningSplit {
 public:
  // There must be at least one line, because FindLine falls back on the last.
  SpanningSplit(const OrientationVote& vote, EngineVector<SpannedLine> lines)
      : vote_(vote), lines_(std::move(lines)) {}

  void Divide(SmartFragmentPointer fragment) {
    pieces_.AppendFragment(std::move(fragment));
    while (!pieces_.Fragments().empty()) {
      // This copy of the pointer keeps the fragment alive past pop_front. The piece stays in the
      // list while FindLine works, since the row profile is taken over all of pieces_.
      SmartFragmentPointer piece = pieces_.Fragments().front();
      LineTrack& track = FindLine(*piece);
      pieces_.Change().pop_front();
      if (!piece_was_cut_) track.fragments.AppendFragment(std::move(piece));
    }
  }

 private:
  // The line that takes the whole piece; or the one above the cut.
  LineTrack& FindLine(Fragment& piece) {
    piece_was_cut_ = false;
    IntProfile profile;
    int32_t first_row = 0;
    int32_t median = 0;
    const RowRange rows = DeskewedRows(piece);
    for (size_t i = 0; i + 1 < lines_.size(); ++i) {
      const SpannedLine& upper = lines_[i];
      const SpannedLine& lower = lines_[i + 1];
      const int32_t overlap = RangeOverlapLength(rows, upper.rows);
      const int32_t reach = std::max(rows.bottom - lower.rows.top, 0);
      // If the lower line has 30 rows and the piece enters it by 9, the upper line takes it whole
      // (27 < 30), provided the piece shares more rows than that with the upper. From 10 on, a cut
      // is looked for.
      if (reach < overlap && (3 * reach < lower.rows.Height() || lower.rows.top < upper.rows.top)) {
        return *upper.track;
      }
      if (upper.rows.Height() > 3 * overlap || upper.rows.top > lower.rows.top) continue;

      // Built once for a piece, and only when the first pair needs a cut; the remaining pairs use
      // it again.
      if (profile.empty()) {
        const FragmentBox& box = pieces_.DeskewedBox();
        profile = FragmentRowProfile(pieces_.Fragments(), box);
        first_row = box.top;
        median = ProfileMedian(profile);
      }
      ProfileRow cut;
      if (!FindCutRow(profile, first_row, upper.rows, lower.rows, cut)) continue;
      // With a median of 12, a cut row with an ink of 4 isn't clear, one with 3 is. An unclear cut
      // is still made, unless the piece is a blob or fills less than half of the line that it
      // shares fewer rows with.
      if (median <= 3 * cut.ink) {  // no clear gap
        if (IsSolidBlob(vote_, piece, upper, lower, cut.ink)) {
          piece.type = FragmentType::kBeforeText;
          return *upper.track;
        }
        if (reach < overlap && 2 * (rows.bottom - cut.row) < lower.rows.Height()) {
          return *upper.track;
        }
        if (overlap < reach && 2 * (cut.row - rows.top + 1) < upper.rows.Height()) continue;
      }
      // The piece begins below this cut, so the next pair of lines has to deal with it.
      if (cut.row < rows.top) continue;
      if (cut.row >= rows.bottom || FragmentGetShape(piece).IsEmpty()) return *upper.track;
      FragmentSplitRows(piece, upper.track->fragments.Change(), pieces_.Change(),
                        cut.row - piece.row_offset);
      piece_was_cut_ = true;
      return *upper.track;
    }
    return *lines_.back().track;
  }

  const OrientationVote& vote_;
  const EngineVector<SpannedLine> lines_;  // top to bottom
  FragmentListWithStats pieces_;           // to be placed; the first one is being looked at
  bool piece_was_cut_ = false;
};

}  // namespace

// Each track counts with the union of its rows at both ends of a strip, so one that climbs or
// falls there is covered. Fragments outside the height limits are left in the list.
void VoteAssignFragments(OrientationVote& vote) {
  const EngineVector<PlacedTracks> places =
      PlaceTracks(vote, [](const LineTrack& track, const VoteStrip& strip) {
        return RangeUnion(TrackRowsAt(track, strip.first_column),
                          TrackRowsAt(track, strip.last_column));
      });
  MoveToTracks(vote.fragments, [&](const Fragment& fragment) -> LineTrack* {
    const int32_t height = fragment.box.Height();
    if (height < vote.min_height || height > vote.params.max_text_height) return nullptr;
    return FindTrack(vote, places, fragment);
  });
}

void VoteMergeSparseTracks(OrientationVote& vote) {
  for (LineTrack& track : vote.tracks) {
    if (track.absorbed_into != nullptr || !IsSparse(track)) continue;
    if (LineTrack* owner = FindOwnerOfSparse(vote, track)) {
      // The strips go on listing the merged track. Later rounds of this loop therefore resolve
      // neighbours with LiveTrack before they test them.
      LineTrackAbsorb(*owner, track);
      track.absorbed_into = owner;
    }
  }
}

// Should run when the larger fragments have their tracks, as FindTrackOfSmall measures the
// distance to them where two lines are about as near.
void VoteAssignSmallFragments(OrientationVote& vote) {
  const EngineVector<PlacedTracks> places =
      PlaceTracks(vote, [](const LineTrack& track, const VoteStrip& strip) {
        return TrackRowsAt(track, strip.first_column);
      });
  MoveToTracks(vote.fragments, [&](const Fragment& fragment) -> LineTrack* {
    if (fragment.box.Height() >= vote.min_height) return nullptr;
    return FindTrackOfSmall(vote, places, fragment);
  });
}

// Only tracks in the strip under the middle column of a fragment are candidates; a fragment that
// meets none of them there stays in the list.
void VoteSplitSpanningFragments(OrientationVote& vote) {
  FragmentList& fragments = vote.fragments;
  for (auto next = fragments.begin(); next != fragments.end();) {
    const auto place = next++;
    const Fragment& fragment = **place;
    const int32_t height = fragment.box.Height();
    if (height < vote.min_height || height > vote.params.max_text_height) continue;
    const RowRange rows = DeskewedRows(fragment);
    const int32_t centre = fragment.box.MiddleX();
    EngineVector<SpannedLine> lines;
    for (LineTrack* track : vote.strips[StripOf(vote, centre)].tracks) {
      if (RangeOverlapLength(TrackRowsAt(*track, centre), rows) == 0) continue;
      LineTrack& live = LiveTrack(*track);
      // After a merge, two entries of the strip can lead to the same live track, which must count
      // as one line.
      if (!lines.empty() && lines.back().track == &live) continue;
      const RowRange line_rows = TrackRowsOver(live, fragment.box.left, fragment.box.right);
      if (!lines.empty() && IsFootOfFigures(live, line_rows, fragment, lines.back())) {
        LineTrackAbsorb(*lines.back().track, live);
        live.absorbed_into = lines.back().track;
        // The upper line grows by these rows, so the next track is compared with the larger line.
        lines.back().rows.bottom = line_rows.bottom;
      } else {
        lines.push_back({&live, line_rows});
      }
    }
    if (lines.empty()) continue;
    SpanningSplit(vote, std::move(lines)).Divide(*place);
    fragments.erase(place);
  }
}

}  // namespace dorvane
