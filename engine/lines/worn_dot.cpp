#include "engine/lines/worn_dot.h"

#include <cstdlib>

namespace dorvane {
namespace {

bool IsStem(const LetterInk& letter, int32_t x_height) {
  if (2 * letter.box.Width() <= x_height) return true;
  const bool has_one_stroke = 4 * letter.runs <= 5 * int64_t{letter.box.Height()};
  return has_one_stroke && 5 * letter.pixels <= 3 * letter.runs * x_height;
}

}  // namespace

bool IsDotOfStem(const Rect& speck, const LetterInk& letter, int32_t x_height) {
  const Rect& stem = letter.box;
  const int32_t gap = stem.top - speck.bottom;
  return speck.left >= stem.left && speck.right <= stem.right &&
         std::abs(stem.Height() - x_height) <= x_height / 4 && 8 * gap >= x_height &&
         2 * gap <= x_height && IsStem(letter, x_height);
}

}  // namespace dorvane
