// A picture in grey, or one of its colours, at places that are no whole pixels, some in a row at a
// time: for pictures that are seen from another side, or flattened.
#ifndef DORVANE_PAGESCAN_GREY_BETWEEN_PIXELS_H_
#define DORVANE_PAGESCAN_GREY_BETWEEN_PIXELS_H_

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

#include "pictures/picture_map.h"
#include "pictures/pix_parts.h"

namespace dorvane {

class GreyBetweenPixels {
 public:
  static constexpr int32_t kAtOnce = 16;
  using Greys = std::array<uint8_t, kAtOnce>;

  // The picture has 8 bits a pixel, or 32, and then `colour` tells which: 0 is red, 1 green, 2
  // blue.
  explicit GreyBetweenPixels(Pix* picture, int32_t colour = 0)
      : rows_(picture),
        last_x_(pixGetWidth(picture) - 1),
        last_y_(pixGetHeight(picture) - 1),
        bytes_(pixGetDepth(picture) / 8),
        colour_(colour) {}

  // They stand evenly from the first place on.
  Greys From(PicturePoint first, PicturePoint step) const {
    const Between across = Places(first.x, step.x, last_x_),
                  down = Places(first.y, step.y, last_y_);
    const int32_t right = std::min(last_x_, 1), below = std::min(last_y_, 1);
    std::array<int32_t, kAtOnce> left_bytes, right_bytes;
    for (size_t i = 0; i < kAtOnce; ++i) {
      left_bytes[i] = ByteOf(across.before[i]);
      right_bytes[i] = ByteOf(across.before[i] + right);
    }
    std::array<std::array<int16_t, kAtOnce>, 4> around;
    for (size_t i = 0; i < kAtOnce; ++i) {
      const uint8_t* const upper = rows_.Plain(down.before[i]);
      const uint8_t* const lower = rows_.Plain(down.before[i] + below);
      around[0][i] = upper[left_bytes[i]];
      around[1][i] = upper[right_bytes[i]];
      around[2][i] = lower[left_bytes[i]];
      around[3][i] = lower[right_bytes[i]];
    }
    Greys greys;
    for (size_t i = 0; i < kAtOnce; ++i) {
      const int32_t aside = across.behind[i], under = down.behind[i];
      const int32_t upper = (kOne - aside) * around[0][i] + aside * around[1][i];
      const int32_t lower = (kOne - aside) * around[2][i] + aside * around[3][i];
      greys[i] = static_cast<uint8_t>(((kOne - under) * upper + under * lower) / (kOne * kOne));
    }
    return greys;
  }

 private:
  static constexpr int32_t kOne = 64;  // places between two pixels are counted in these parts

  // The pixels before places in one direction, and how far behind them these are.
  struct Between {
    std::array<int32_t, kAtOnce> before, behind;
  };
  static Between Places(double first, double step, int32_t last) {
    const int32_t last_before = std::max(last - 1, 0);
    Between places;
    for (int32_t i = 0; i < kAtOnce; ++i) {
      const auto place = static_cast<int32_t>((first + i * step) * kOne);
      const int32_t before = std::min(std::max(place, 0) / kOne, last_before);
      const auto at = static_cast<size_t>(i);
      places.before[at] = before;
      places.behind[at] = std::min(std::max(place - before * kOne, 0), kOne);
    }
    return places;
  }

  // Of a row. The first byte of a word is its last in memory.
  int32_t ByteOf(int32_t x) const { return (x * bytes_ + colour_) ^ 3; }

  PixRows rows_;
  int32_t last_x_, last_y_;
  int32_t bytes_, colour_;
};

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_GREY_BETWEEN_PIXELS_H_
