#include "engine/bitmap/int_profile.h"

#include <algorithm>
#include <cassert>

namespace dorvane {

size_t IntProfileFindPeak(std::span<const int32_t> profile, size_t first, size_t last,
                          PeakKind kind) {
  if (first > last) return first;
  assert(last < profile.size());
  const auto range = profile.subspan(first, last - first + 1);
  const auto peak = kind == PeakKind::kGreatest ? std::max_element(range.begin(), range.end())
                                                : std::min_element(range.begin(), range.end());
  return first + static_cast<size_t>(peak - range.begin());
}

// What can be reached from a value on one side is what its neighbour there reaches, and the
// neighbour itself. So one pass in each direction does.
IntProfile ProfileValleyDepths(std::span<const int32_t> profile) {
  const size_t count = profile.size();
  IntProfile lowest(profile.begin(), profile.end());
  const auto can_step = [profile](size_t from, size_t to) {
    return int64_t{profile[to]} * 8 <= int64_t{profile[from]} * 10;
  };
  for (size_t i = 1; i < count; ++i) {
    if (can_step(i, i - 1)) lowest[i] = std::min(lowest[i], lowest[i - 1]);
  }
  IntProfile depths(count);
  int32_t right = 0;  // the lowest value from i on to the right
  for (size_t i = count; i-- > 0;) {
    right = i + 1 < count && can_step(i, i + 1) ? std::min(right, profile[i]) : profile[i];
    depths[i] = profile[i] - std::min(lowest[i], right);
  }
  return depths;
}

}  // namespace dorvane
