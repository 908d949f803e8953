// A LineTrack is the orientation vote's picture of one line of text: which rows it takes at which
// columns, and which fragments belong to it. Tracks begin as one band of one strip of the zone and
// are joined from strip to strip, so a line may bend, or step up and down.
//
// A track that has been absorbed into another one is dead, but stays in memory until the vote
// purges its tracks: strips may still list it. Whoever gives something to a track asks LiveTrack.
#ifndef DORVANE_ENGINE_LINES_LINE_TRACK_H_
#define DORVANE_ENGINE_LINES_LINE_TRACK_H_

#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <utility>

#include "engine/bitmap/int_profile.h"
#include "engine/lines/fragment_list_with_stats.h"
#include "engine/lines/row_range.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct LineTrack {
  // The deskewed rows at some columns.
  using Samples = std::map<int32_t, RowRange, std::less<int32_t>,
                           PartitionAllocator<std::pair<const int32_t, RowRange>>>;

  // The track that goes on with this one in a neighbouring strip. When several compete for that,
  // none does, and the link is ambiguous.
  struct Link {
    LineTrack* track = nullptr;
    bool is_ambiguous = false;

    bool Exists() const { return track != nullptr || is_ambiguous; }
  };

  int32_t peak_sum = 0;  // of the bands that it was made from
  Samples samples;
  FragmentListWithStats fragments;

  // While strips are being linked.
  Link left, right;

  // Several tracks meet this one here: what stands at this end may belong to them.
  bool split_left = false;
  bool split_right = false;

  LineTrack* absorbed_into = nullptr;
};

// No rows at all.
inline constexpr RowRange kNoRows = {0, -1};

// Over several columns: from the smallest top to the largest bottom.
constexpr RowRange RangeUnion(RowRange a, RowRange b) {
  return {std::min(a.top, b.top), std::max(a.bottom, b.bottom)};
}

// The first and the last rows of the track. It must have samples.
inline RowRange& FirstRows(LineTrack& track) {
  return track.samples.begin()->second;
}
inline RowRange& LastRows(LineTrack& track) {
  return track.samples.rbegin()->second;
}

// Those of the nearest sample; halfway between two, of the right one.
RowRange TrackRowsAt(const LineTrack& track, int32_t column);

// All rows from one column up to another, whose sample still counts.
inline constexpr int32_t kToTheEnd = std::numeric_limits<int32_t>::max();
RowRange TrackRowsOver(const LineTrack& track, int32_t first, int32_t end);

// The track itself, or the one that it went into in the end.
LineTrack& LiveTrack(LineTrack& track);

// `track` goes on with what the other one holds; where both have rows, LineTrackMerge keeps its
// own, and LineTrackAbsorb takes those of both. The other one keeps its samples.
void LineTrackMerge(LineTrack& track, LineTrack& other);
void LineTrackAbsorb(LineTrack& track, LineTrack& other);

// Ink in each deskewed row of the box.
IntProfile FragmentRowProfile(const FragmentList& fragments, const FragmentBox& box);

// The middle value of a profile.
int32_t ProfileMedian(const IntProfile& profile);

// The emptiest row between a line and the one below it: from the last quarter of the upper one to
// the first quarter of the lower one, as far as the profile reaches. False when it doesn't.
struct ProfileRow {
  int32_t row = 0;
  int32_t ink = 0;
};
bool FindCutRow(const IntProfile& profile, int32_t first_row, RowRange upper, RowRange lower,
                ProfileRow& cut);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_TRACK_H_
