// How ink runs along the rows and the columns of a bitmap: histograms of run lengths, by which page
// preparation tells horizontal text from vertical, and the longest run of each line, by which it
// finds bars.
#ifndef DORVANE_ENGINE_BITMAP_RUN_PROFILE_H_
#define DORVANE_ENGINE_BITMAP_RUN_PROFILE_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/int_profile.h"

namespace dorvane {

// For each gap limit a histogram: [length] is the number of black runs of that length once gaps
// shorter than the limit are bridged. A blank line counts as one run of its full length. The
// columns that do not fill a byte at the image's right edge are left out.
using RunProfile = EngineVector<IntProfile>;
RunProfile RunProfileRows(const Bitmap& bitmap, std::span<const int> gap_limits);
RunProfile RunProfileColumns(const Bitmap& bitmap, std::span<const int> gap_limits);

// The sum of i * profile[i] from `first` to `last`, both included.
int64_t ProfileWeightedSum(std::span<const int32_t> profile, size_t first, size_t last);

struct LongestRun {
  int32_t length = 0;
  int32_t start = 0;  // counted from the box

  friend bool operator==(const LongestRun&, const LongestRun&) = default;
};
enum class RunColour { kWhite, kBlack };
enum class RunDirection { kColumns, kRows };

// The longest run of each row or column of a box, the first one among equals.
//
// Rows are searched in whole bytes. The run found there is cut in front of the box's last column,
// so that a full row has one pixel less than the box; nothing is left of a run behind that column.
EngineVector<LongestRun> LongestRunProfile(const Bitmap& bitmap, RunColour colour,
                                           RunDirection direction, const Rect& box);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RUN_PROFILE_H_
