// A LineTrack is the orientation vote's picture of one line of text: which rows it takes at which
// columns, and which fragments belong to it. Tracks begin as one band of one strip of the zone and
// are joined from strip to strip, so a line may bend, or step up and down.
#ifndef DORVANE_ENGINE_LINES_LINE_TRACK_H_
#define DORVANE_ENGINE_LINES_LINE_TRACK_H_

#include <cstdint>
#include <map>

#include "engine/lines/fragment_list_with_stats.h"
#include "engine/lines/row_range.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct LineTrack {
  // The deskewed rows from a column on.
  using Samples = std::map<int32_t, RowRange, std::less<int32_t>,
                           PartitionAllocator<std::pair<const int32_t, RowRange>>>;

  int32_t peak_sum = 0;  // of the bands that it was made from
  Samples samples;
  FragmentListWithStats fragments;

  // The tracks that go on with this one in the neighbouring strips. Several may compete: then the
  // link is ambiguous, and a split is marked.
  enum class Link : uint8_t { kNone, kTrack, kAmbiguous };
  Link right_link = Link::kNone;
  Link left_link = Link::kNone;
  LineTrack* right = nullptr;
  LineTrack* left = nullptr;
  bool split_left = false;
  bool split_right = false;

  LineTrack* absorbed_into =
      nullptr;  // dead from then on, but alive in memory until the next purge
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_TRACK_H_
