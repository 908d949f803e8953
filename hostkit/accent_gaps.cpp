/*
 * Finds pixels that are darker than what lies at their sides but paler than the pixels above and
 * below, and raises them further. A window of three copied rows moves down the picture while the
 * results go straight into it, so a raised pixel never counts as the neighbour of a later one.
 */
#include "hostkit/accent_gaps.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "hostkit/pix_parts.h"

namespace dorvane {

void OpenAccentGaps(Pix* grey) {
  static const int kLeast = getenv("GAP") ? atoi(getenv("GAP")) : 40;
  static const int kSide = getenv("SIDE") ? atoi(getenv("SIDE")) : 20;
  static const size_t kR = getenv("REACH") ? atoi(getenv("REACH")) : 1;
  static const int kMul = getenv("MUL") ? atoi(getenv("MUL")) : 100;
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const PixRows rows(grey);
  std::vector<int32_t> above(static_cast<size_t>(width)), here(above), below(above);
  const auto take = [&](int32_t y, std::vector<int32_t>& row) {
    for (int32_t x = 0; x < width; ++x) row[static_cast<size_t>(x)] = GET_DATA_BYTE(rows[y], x);
  };
  if (height < 3) return;
  take(0, above);
  take(1, here);
  for (int32_t y = 1; y + 1 < height; ++y) {
    take(y + 1, below);
    for (int32_t x = 3; x + 3 < width; ++x) {
      const auto i = static_cast<size_t>(x);
      // With 120 here, 60 above and 70 below, the depth is 50, and the default kMul of 100 makes
      // the pixel 170.
      const int32_t depth = here[i] - std::max(above[i], below[i]);
      if (depth < kLeast || std::min(std::max(here[i - 1],here[i-kR]), std::max(here[i + 1],here[i+kR])) < here[i] + kSide) continue;
      SET_DATA_BYTE(rows[y], x, std::min(here[i] + depth * kMul / 100, 255));
    }
    std::swap(above, here);
    std::swap(here, below);
  }
}

}  // namespace dorvane
