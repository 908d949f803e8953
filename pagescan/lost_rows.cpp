#include "pagescan/lost_rows.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <bit>
#include <cstdint>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Those that cover two rows on both sides of this one: the dots of a screen and thin rules don't.
int32_t StrokesAcross(const PixRows& rows, int32_t y, int32_t words) {
  int32_t strokes = 0;
  uint32_t before = 0;
  for (int32_t i = 0; i < words; ++i) {
    const uint32_t ink = rows[y - 2][i] & rows[y - 1][i] & rows[y + 1][i] & rows[y + 2][i];
    strokes += std::popcount(ink & ~(ink >> 1 | before << 31));  // where they begin
    before = ink;
  }
  return strokes;
}

}  // namespace

void FillLostRows(Pix* ink) {
  constexpr int32_t kFewest = 4;  // sound pages have one, where a rule is double
  pixSetPadBits(ink, 0);
  const PixRows rows(ink);
  const int32_t words = pixGetWpl(ink);
  for (int32_t y = 2; y < pixGetHeight(ink) - 2; ++y) {
    const bool is_white = std::all_of(rows[y], rows[y] + words, [](uint32_t i) { return i == 0; });
    if (is_white && StrokesAcross(rows, y, words) >= kFewest) {
      std::copy_n(rows[y - 1], words, rows[y]);
    }
  }
}

}  // namespace dorvane
