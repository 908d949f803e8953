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

// The pixels of a row or column around a place between them, and what each gives to a pixel there.
struct Between {
  std::array<int32_t, 4> pixels, shares;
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
    places[i].shares = {before, kOne - before - second - after, second, after};
    for (int32_t j = 0; j < 4; ++j) {
      places[i].pixels[static_cast<size_t>(j)] = std::clamp(left - 1 + j, 0, original - 1);
    }
  }
  return places;
}

PixPointer Enlarged(Pix* grey, int32_t width, int32_t height) {
  const std::vector<Between> across = PlacesOf(width, pixGetWidth(grey));
  const std::vector<Between> down = PlacesOf(height, pixGetHeight(grey));
  PixPointer result = Checked(pixCreate(width, height, 8));
  std::vector<int32_t> row(static_cast<size_t>(pixGetWidth(grey)));
  for (int32_t y = 0; y < height; ++y) {
    const Between& place = down[static_cast<size_t>(y)];
    std::array<const l_uint32*, 4> from;
    for (size_t i = 0; i < from.size(); ++i) {
      from[i] = PixRow(grey, place.pixels[i]);
    }
    for (size_t x = 0; x < row.size(); ++x) {
      row[x] = 0;
      for (size_t i = 0; i < from.size(); ++i)
        row[x] += place.shares[i] * GET_DATA_BYTE(from[i], x);
    }
    l_uint32* to = PixRow(result.get(), y);
    for (size_t x = 0; x < across.size(); ++x) {
      const auto& [pixels, shares] = across[x];
      int32_t sum = 0;
      for (size_t i = 0; i < pixels.size(); ++i)
        sum += shares[i] * row[static_cast<size_t>(pixels[i])];
      SET_DATA_BYTE(to, x, std::clamp(sum / (kOne * kOne), 0, 255));
    }
  }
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
