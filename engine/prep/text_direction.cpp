#include "engine/prep/text_direction.h"

#include <algorithm>
#include <array>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/run_profile.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr std::array kGapLimits = {1, 2, 3, 4, 5, 6};
constexpr size_t kSteps = kGapLimits.size() - 1;
using Joined = std::array<int64_t, kSteps>;

// By how much the ink in long runs has grown at each gap limit after the first: letters of one line
// join along the line long before lines join with each other.
Joined JoinedIn(const RunProfile& profile) {
  constexpr size_t kLongRun = 20;
  const auto ink = [&profile](size_t limit) {
    return ProfileWeightedSum(profile[limit], kLongRun, profile[limit].size() - 1);
  };
  Joined joined;
  for (size_t i = 0; i < kSteps; ++i) joined[i] = ink(i + 1) - ink(0);
  return joined;
}

// A few letters that touch the next line tell nothing: the limits count at which a fair share of
// all that ever joins has done so.
TextDirection DirectionOf(const Joined& rows, const Joined& columns) {
  constexpr int64_t kFairShare = 5;  // one part in so many
  const int64_t all = rows.back() + columns.back();
  for (size_t i = 0; i < kSteps; ++i) {
    if (kFairShare * std::max(rows[i], columns[i]) < all) continue;
    if (rows[i] > 2 * columns[i]) return TextDirection::kHorizontal;
    if (columns[i] > 2 * rows[i]) return TextDirection::kVertical;
  }
  return columns.back() > rows.back() ? TextDirection::kVertical : TextDirection::kHorizontal;
}

// In a number cut out of a page, the strokes of an 8 join before any two of its figures do.
bool IsShortLine(const Joined& rows, const Joined& columns, const Bitmap& page_level1) {
  const Rect text = BitmapInkBounds(page_level1);
  return text.Width() > text.Height() &&
         2 * (rows.back() + columns.back()) < BitmapCountPixels(page_level1);
}

}  // namespace

TextDirection TextDirectionTest(const Bitmap& page_level1) {
  if (BitmapFirstInkRow(page_level1) < 0) return TextDirection::kHorizontal;
  const Joined rows = JoinedIn(RunProfileRows(page_level1, kGapLimits));
  const Joined columns = JoinedIn(RunProfileColumns(page_level1, kGapLimits));
  const TextDirection direction = IsShortLine(rows, columns, page_level1)
                                      ? TextDirection::kHorizontal
                                      : DirectionOf(rows, columns);
  StatusSet(StatusWord::kTextDirection, direction == TextDirection::kHorizontal ? 1 : -1);
  return direction;
}

}  // namespace dorvane
