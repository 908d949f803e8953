// A picture at places that are no whole pixels, some in a row at a time: for pictures that are seen
// from another side, or flattened.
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

  explicit GreyBetweenPixels(Pix* picture)
      : rows_(picture), last_x_(pixGetWidth(picture) - 1), last_y_(pixGetHeight(picture) - 1) {}

  // They stand evenly from the first place on. The picture has 8 bits a pixel.
  Greys From(PicturePoint first, PicturePoint step) const {
    const Between across = Places(first.x, step.x, last_x_),
                  down = Places(first.y, step.y, last_y_);
    return Mixed(Around<uint8_t, int16_t>(across, down), across, down);
  }

  // The same for the red, green and blue of one with 32.
  std::array<Greys, 3> ColoursFrom(PicturePoint first, PicturePoint step) const {
    const Between across = Places(first.x, step.x, last_x_),
                  down = Places(first.y, step.y, last_y_);
    const auto pixels = Around<uint32_t, uint32_t>(across, down);
    const auto colour = [&](int32_t shift) {
      Four<int16_t> around;
      for (size_t k = 0; k < around.size(); ++k) {
        for (size_t i = 0; i < kAtOnce; ++i) {
          around[k][i] = static_cast<int16_t>(pixels[k][i] >> shift & UINT8_MAX);
        }
      }
      return Mixed(around, across, down);
    };
    return {colour(24), colour(16), colour(8)};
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

  // The pixels around each place: the upper left and right one, and those below.
  template <class Value>
  using Four = std::array<std::array<Value, kAtOnce>, 4>;
  template <class Pixel, class Value>
  Four<Value> Around(const Between& across, const Between& down) const {
    constexpr int32_t kTurned = sizeof(Pixel) == 1 ? 3 : 0;  // a word's first byte is its last
    const int32_t right = std::min(last_x_, 1), below = std::min(last_y_, 1);
    std::array<int32_t, kAtOnce> before, behind;
    for (size_t i = 0; i < kAtOnce; ++i) {
      before[i] = across.before[i] ^ kTurned;
      behind[i] = (across.before[i] + right) ^ kTurned;
    }
    Four<Value> around;
    for (size_t i = 0; i < kAtOnce; ++i) {
      const auto* const upper = reinterpret_cast<const Pixel*>(rows_[down.before[i]]);
      const auto* const lower = reinterpret_cast<const Pixel*>(rows_[down.before[i] + below]);
      around[0][i] = upper[before[i]];
      around[1][i] = upper[behind[i]];
      around[2][i] = lower[before[i]];
      around[3][i] = lower[behind[i]];
    }
    return around;
  }

  static Greys Mixed(const Four<int16_t>& around, const Between& across, const Between& down) {
    Greys greys;
    for (size_t i = 0; i < kAtOnce; ++i) {
      const int32_t aside = across.behind[i], under = down.behind[i];
      const int32_t upper = (kOne - aside) * around[0][i] + aside * around[1][i];
      const int32_t lower = (kOne - aside) * around[2][i] + aside * around[3][i];
      greys[i] = static_cast<uint8_t>(((kOne - under) * upper + under * lower) / (kOne * kOne));
    }
    return greys;
  }

  PixRows rows_;
  int32_t last_x_, last_y_;
};

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_GREY_BETWEEN_PIXELS_H_
