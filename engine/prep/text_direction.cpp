#include "engine/prep/text_direction.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/run_profile.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr std::array kGapLimits = {1, 2, 3, 4, 5, 6};
constexpr size_t kSteps = kGapLimits.size() - 1;
using Growth = std::array<int64_t, kSteps>;

// By how much the ink in long runs grows from one gap limit to the next: letters of one line join
// along the line long before lines join with each other.
Growth GrowthOf(const RunProfile& profile) {
  constexpr size_t kLongRun = 20;
  std::array<int64_t, kGapLimits.size()> ink;
  for (size_t i = 0; i < ink.size(); ++i) {
    ink[i] = ProfileWeightedSum(profile[i], kLongRun, profile[i].size() - 1);
  }
  Growth growth;
  for (size_t i = 0; i < kSteps; ++i) growth[i] = ink[i + 1] - ink[i];
  return growth;
}

// A few letters that touch the next line tell nothing: the first step counts in which a fair share
// of the ink has joined.
TextDirection DirectionOf(const Growth& rows, const Growth& columns) {
  constexpr int64_t kFairShare = 10;  // one part in so many
  const int64_t all =
      std::reduce(rows.begin(), rows.end()) + std::reduce(columns.begin(), columns.end());
  for (size_t i = 0; i < kSteps; ++i) {
    if (kFairShare * std::max(rows[i], columns[i]) < all) continue;
    if (rows[i] > 2 * columns[i]) return TextDirection::kHorizontal;
    if (columns[i] > 2 * rows[i]) return TextDirection::kVertical;
  }
  return TextDirection::kHorizontal;
}

}  // namespace

TextDirection TextDirectionTest(const Bitmap& page_level1) {
  if (BitmapFirstInkRow(page_level1) < 0) return TextDirection::kHorizontal;
  const TextDirection direction = DirectionOf(GrowthOf(RunProfileRows(page_level1, kGapLimits)),
                                              GrowthOf(RunProfileColumns(page_level1, kGapLimits)));
  StatusSet(StatusWord::kTextDirection, direction == TextDirection::kHorizontal ? 1 : -1);
  return direction;
}

}  // namespace dorvane
