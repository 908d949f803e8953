// A page of blobs with the size, spacing and strokes of printed letters at 300 dots per inch, for
// tests and benchmarks that need the look of text but nothing to read.
#ifndef DORVANE_TESTKIT_TEXT_LIKE_PAGE_H_
#define DORVANE_TESTKIT_TEXT_LIKE_PAGE_H_

#include <cmath>
#include <cstdint>
#include <numbers>

#include "testkit/packed_image.h"

namespace dorvane::testkit {

// Whether the text has ink at a place of its own, level coordinates.
inline bool TextLikeInk(int x, int y) {
  constexpr int kLinePitch = 50, kLetterPitch = 20;
  const auto cell = [](int value, int pitch) {
    return value >= 0 ? value / pitch : (value + 1) / pitch - 1;
  };
  const int line = cell(y, kLinePitch), letter = cell(x, kLetterPitch);
  x -= letter * kLetterPitch;
  y -= line * kLinePitch;
  const uint32_t shape =
      (static_cast<uint32_t>(letter) * 2654435761u ^ static_cast<uint32_t>(line) * 40503u) *
          2246822519u >>
      16;
  if (shape % 6 == 0) return false;  // between words
  const int top = shape & 8 ? 4 : 14, bottom = 36;
  if (x >= 16 || y < top || y >= bottom) return false;
  const bool left_stem = x < 4, right_stem = x >= 12 && y >= 14 && (shape & 16);
  const bool lower_bar = y >= 32, upper_bar = y >= 14 && y < 18 && (shape & 32);
  return left_stem || right_stem || lower_bar || upper_bar;
}

// The lines fall to the right by `degrees`. `pixel_height` is the height of a pixel whose width
// is 1.
inline PackedImage TextLikePage(int width, int height, double degrees = 0, int margin = 0,
                                double pixel_height = 1) {
  PackedImage page(width, height, margin);
  const double angle = degrees * std::numbers::pi / 180;
  for (int y = 0; y < height; ++y) {
    const double down = (y - height / 2.0) * pixel_height;
    for (int x = 0; x < width; ++x) {
      const double right = x - width / 2.0;
      const double along = right * std::cos(angle) + down * std::sin(angle);
      const double across = down * std::cos(angle) - right * std::sin(angle);
      if (TextLikeInk(static_cast<int>(std::floor(along)), static_cast<int>(std::floor(across)))) {
        page.Set(x, y, 1);
      }
    }
  }
  return page;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_TEXT_LIKE_PAGE_H_
