#include "hostkit/scaling.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "hostkit/even_light.h"

namespace dorvane {
namespace {

// Where a pixel of an enlarged row or column lies between two of the original.
struct Between {
  int32_t first, second;
  int32_t share;  // of the second, in 256ths
};

std::vector<Between> PlacesOf(int32_t enlarged, int32_t original) {
  std::vector<Between> places(static_cast<size_t>(enlarged));
  for (size_t i = 0; i < places.size(); ++i) {
    const double at = static_cast<double>(i) * original / enlarged;
    const auto first = static_cast<int32_t>(std::floor(at));
    places[i] = {first, std::min(first + 1, original - 1),
                 static_cast<int32_t>(256 * (at - first))};
  }
  return places;
}

// At whole factors every pixel of the original stays as dark as it was, and with it thin strokes.
PixPointer Enlarged(Pix* grey, int32_t width, int32_t height) {
  const std::vector<Between> across = PlacesOf(width, pixGetWidth(grey));
  const std::vector<Between> down = PlacesOf(height, pixGetHeight(grey));
  PixPointer result = Checked(pixCreate(width, height, 8));
  const auto words = static_cast<size_t>(pixGetWpl(grey));
  std::vector<uint16_t> row(4 * words);  // between two rows, in 256ths of a grey
  for (int32_t y = 0; y < height; ++y) {
    const Between& place = down[static_cast<size_t>(y)];
    const l_uint32* first = pixGetData(grey) + static_cast<size_t>(place.first) * words;
    const l_uint32* second = pixGetData(grey) + static_cast<size_t>(place.second) * words;
    for (size_t i = 0; i < words; ++i) {
      for (size_t byte = 0; byte < 4; ++byte) {
        const size_t shift = 24 - 8 * byte;
        row[4 * i + byte] = static_cast<uint16_t>((first[i] >> shift & 255) * (256 - place.share) +
                                                  (second[i] >> shift & 255) * place.share);
      }
    }
    l_uint32* to = pixGetData(result.get()) + ptrdiff_t{y} * pixGetWpl(result.get());
    for (size_t x = 0; x < across.size(); ++x) {
      const auto& [left, right, share] = across[x];
      SET_DATA_BYTE(to, x, (row[left] * (256 - share) + row[right] * share) >> 16);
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
