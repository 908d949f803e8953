#include "hostkit/scaling.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "hostkit/even_light.h"
#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kOne = 256;  // shares and greys between two are counted in these parts

// Four pixels of a row or column around a place between them, and what each gives to a pixel there.
struct Between {
  int32_t first;  // -1 where the place is within the first pixel
  std::array<int32_t, 4> shares;
};

// A cubic curve runs through the pixels. It keeps thin strokes dark, and gaps between letters open
// that straight lines would close.
std::vector<Between> PlacesOf(int32_t enlarged, int32_t original) {
  std::vector<Between> places(static_cast<size_t>(enlarged));
  for (size_t i = 0; i < places.size(); ++i) {
    const double at = static_cast<double>(i) * original / enlarged;
    const auto left = static_cast<int32_t>(at);
    const double t = at - left;
    const auto part = [](double share) { return static_cast<int32_t>(std::lround(kOne * share)); };
    const int32_t before = part(-0.5 * t * (1 - t) * (1 - t));
    const int32_t second = part(0.5 * t * (1 + t * (4 - 3 * t)));
    const int32_t after = part(-0.5 * t * t * (1 - t));
    places[i] = {left - 1, {before, kOne - before - second - after, second, after}};
  }
  return places;
}

PixPointer Enlarged(Pix* grey, int32_t width, int32_t height) {
  const int32_t original_width = pixGetWidth(grey), last_row = pixGetHeight(grey) - 1;
  const std::vector<Between> across = PlacesOf(width, original_width);
  const std::vector<Between> down = PlacesOf(height, last_row + 1);
  const PixPointer source = PlainGrey(grey);
  PixPointer result = Checked(pixCreate(width, height, 8));
  std::vector<int32_t> row(static_cast<size_t>(original_width) +
                           3);  // one pixel before, two behind
  for (int32_t y = 0; y < height; ++y) {
    const auto& [first, shares] = down[static_cast<size_t>(y)];
    const auto from = [&, top = first](int32_t i) {
      return PlainRow(source.get(), std::clamp(top + i, 0, last_row));
    };
    const uint8_t *a = from(0), *b = from(1), *c = from(2), *d = from(3);
    int32_t* const pixels = &row[1];
    for (int32_t x = 0; x < original_width; ++x) {
      pixels[x] = shares[0] * a[x] + shares[1] * b[x] + shares[2] * c[x] + shares[3] * d[x];
    }
    row.front() = pixels[0];
    std::fill_n(row.end() - 2, 2, pixels[original_width - 1]);
    uint8_t* to = PlainRow(result.get(), y);
    for (const Between& place : across) {
      const int32_t* around = pixels + place.first;
      int32_t sum = 0;
      for (size_t i = 0; i < place.shares.size(); ++i) sum += place.shares[i] * around[i];
      *to++ = static_cast<uint8_t>(std::clamp(sum / (kOne * kOne), 0, 255));
    }
  }
  pixEndianByteSwap(result.get());
  return result;
}

}  // namespace

PixPointer Scaled(PixPointer picture, double x_scale, double y_scale) {
  const auto x = static_cast<float>(x_scale), y = static_cast<float>(y_scale);
  if (pixGetDepth(picture.get()) == 1) {
    if (x >= 1 && y >= 1) return Checked(pixScaleBySampling(picture.get(), x, y));
    picture = Checked(pixConvert1To8(nullptr, picture.get(), kPaper, 0));
  }
  if (x < 1 || y < 1) return Checked(pixScaleGeneral(picture.get(), x, y, 0.0f, 0));
  return Enlarged(picture.get(), static_cast<int32_t>(pixGetWidth(picture.get()) * x_scale),
                  static_cast<int32_t>(pixGetHeight(picture.get()) * y_scale));
}

}  // namespace dorvane
