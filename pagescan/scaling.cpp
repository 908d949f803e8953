#include "pagescan/scaling.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

#ifdef __SSSE3__
#include <immintrin.h>
#endif

#include "ipcore/ip_wide_loops.h"
#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kBits = 8, kOne = 1 << kBits;  // shares are counted in parts of one

// Four pixels of a row or column around a place between them, and what each gives to a pixel there.
struct Between {
  int32_t first;  // -1 where the place is within the first pixel
  std::array<int16_t, 4> shares;
};

// A cubic curve runs through the pixels. It keeps thin strokes dark, and gaps between letters open
// that straight lines would close.
std::vector<Between> PlacesOf(int32_t enlarged, int32_t original) {
  std::vector<Between> places(static_cast<size_t>(enlarged));
  for (size_t i = 0; i < places.size(); ++i) {
    const double at = static_cast<double>(i) * original / enlarged;
    const auto left = static_cast<int32_t>(at);
    const double t = at - left;
    const auto part = [](double share) { return static_cast<int16_t>(std::lround(kOne * share)); };
    const int16_t before = part(-0.5 * t * (1 - t) * (1 - t));
    const int16_t second = part(0.5 * t * (1 + t * (4 - 3 * t)));
    const int16_t after = part(-0.5 * t * t * (1 - t));
    const auto first = static_cast<int16_t>(kOne - before - second - after);
    places[i] = {left - 1, {before, first, second, after}};
  }
  return places;
}

constexpr size_t kAtOnce = 4;

// What so many places in a row get from the pixels around them. One by one, this takes more time
// than all else that is done to enlarge a picture.
void AddUp(const int16_t* pixels, const Between* places, int32_t* sums) {
#ifdef __SSSE3__
  const auto both = [](const int16_t* a, const int16_t* b) {
    return _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(a)),
                              _mm_loadl_epi64(reinterpret_cast<const __m128i*>(b)));
  };
  const auto two_sums = [=](const Between& a, const Between& b) {
    return _mm_madd_epi16(both(pixels + a.first, pixels + b.first),
                          both(a.shares.data(), b.shares.data()));
  };
  _mm_storeu_si128(reinterpret_cast<__m128i*>(sums),
                   _mm_hadd_epi32(two_sums(places[0], places[1]), two_sums(places[2], places[3])));
#else
  for (size_t i = 0; i < kAtOnce; ++i) {
    const int16_t* const around = pixels + places[i].first;
    sums[i] = std::inner_product(around, around + 4, places[i].shares.begin(), 0);
  }
#endif
}

// A row of the original, as wide as the enlarged picture.
IP_WIDE_LOOPS
void Stretch(const uint8_t* row, const std::vector<Between>& across, std::vector<int16_t>& original,
             std::vector<int32_t>& stretched) {
  int16_t* const pixels = &original[1];  // one pixel before, two behind
  std::copy(row, row + original.size() - 3, pixels);
  original.front() = pixels[0];
  std::fill_n(original.end() - 2, 2, *(original.end() - 3));
  for (size_t x = 0; x < across.size(); x += kAtOnce) AddUp(pixels, &across[x], &stretched[x]);
}

// By how much each pixel of a row is paler than those above and below it.
IP_WIDE_LOOPS
void ComparePixels(const uint8_t* greys, const uint8_t* above, const uint8_t* below, size_t width,
                   int16_t* paler) {
  for (size_t x = 0; x < width; ++x) {
    paler[x] = static_cast<int16_t>(greys[x] - std::max(above[x], below[x]));
  }
}

IP_WIDE_LOOPS
void OpenNecksOfRow(const uint8_t* greys, const int16_t* paler, size_t width, uint8_t* to) {
  constexpr int16_t kPaler = 40, kDarker = 20;  // than those above and below, and on both sides
  for (size_t x = 2; x + 2 < width; ++x) {
    const int16_t grey = greys[x], is_by = paler[x];
    const int16_t left = greys[x - 1], far_left = greys[x - 2];
    const int16_t right = greys[x + 1], far_right = greys[x + 2];
    const int16_t beside = std::min(paler[x - 1] >= kPaler ? far_left : left,
                                    paler[x + 1] >= kPaler ? far_right : right);
    const auto darker = static_cast<int16_t>(beside - grey);
    const auto open = static_cast<int16_t>(std::min(grey + is_by, 255));
    const bool is_neck = (is_by >= kPaler) & (darker >= kDarker);
    to[x] = static_cast<uint8_t>(is_neck ? open : grey);
  }
}

// On a screen, nothing but a paler pixel, or two side by side, stand between the stem and the dot
// of a small i. They would join them.
void OpenNecks(Pix* plain) {
  const auto width = static_cast<size_t>(pixGetWidth(plain));
  std::vector<uint8_t> greys(width);
  std::vector<int16_t> paler(width);
  for (int32_t y = 1; y + 1 < pixGetHeight(plain); ++y) {
    uint8_t* const row = PlainRow(plain, y);
    std::copy_n(row, width, greys.begin());
    ComparePixels(row, PlainRow(plain, y - 1), PlainRow(plain, y + 1), width, paler.data());
    OpenNecksOfRow(greys.data(), paler.data(), width, row);
  }
}

// The shares of four rows in one between them.
IP_WIDE_LOOPS
void JoinRows(const std::array<const int32_t*, 4>& rows, const std::array<int16_t, 4>& shares,
              int32_t width, uint8_t* to) {
  const auto [a, b, c, d] = rows;
  for (int32_t x = 0; x < width; ++x) {
    const int32_t sum = shares[0] * a[x] + shares[1] * b[x] + shares[2] * c[x] + shares[3] * d[x];
    const auto whole = static_cast<int16_t>(sum >> 2 * kBits);
    to[x] = static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(whole, 0), 255));
  }
}

PixPointer Enlarged(Pix* grey, int32_t width, int32_t height) {
  const int32_t original_width = pixGetWidth(grey), last_row = pixGetHeight(grey) - 1;
  std::vector<Between> across = PlacesOf(width, original_width);
  while (across.size() % kAtOnce != 0) across.push_back(across.back());
  const std::vector<Between> down = PlacesOf(height, last_row + 1);
  const PixPointer source = PlainGrey(grey);
  OpenNecks(source.get());
  PixPointer result = Checked(pixCreateNoInit(width, height, 8));
  std::vector<int16_t> original(static_cast<size_t>(original_width) + 3);
  std::array<std::vector<int32_t>, 4> stretched;  // the last rows that were needed
  for (std::vector<int32_t>& row : stretched) row.resize(across.size());
  int32_t next = -1;  // row of the original
  for (int32_t y = 0; y < height; ++y) {
    const auto [first, shares] = down[static_cast<size_t>(y)];
    for (; next < first + 4; ++next) {
      Stretch(PlainRow(source.get(), std::clamp(next, 0, last_row)), across, original,
              stretched[static_cast<size_t>(next & 3)]);
    }
    const auto row = [&, top = first](int32_t i) {
      return stretched[static_cast<size_t>((top + i) & 3)].data();
    };
    JoinRows({row(0), row(1), row(2), row(3)}, shares, width, PlainRow(result.get(), y));
  }
  TurnFromPlain(result.get());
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
