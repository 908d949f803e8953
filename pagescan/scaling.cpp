#include "pagescan/scaling.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <utility>
#include <vector>

#ifdef __SSSE3__
#include <immintrin.h>
#endif

#include "ipcore/ip_wide_loops.h"
#include "pagescan/even_light.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

size_t Size(int32_t pixels) {
  return static_cast<size_t>(pixels);
}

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

// What so many places, or a few more, get from a row.
IP_WIDE_LOOPS
void Stretch(const int16_t* pixels, const Between* places, size_t count, int32_t* stretched) {
  for (size_t i = 0; i < count; i += kAtOnce) AddUp(pixels, places + i, stretched + i);
}

constexpr uint8_t kPaler = 40, kDarker = 20;  // than those above and below, and on both sides

// By how much each pixel of a row is paler than those above and below it. Answers the most.
IP_WIDE_LOOPS
uint8_t ComparePixels(const uint8_t* greys, const uint8_t* above, const uint8_t* below,
                      size_t width, uint8_t* paler) {
  uint8_t most = 0;
  for (size_t x = 0; x < width; ++x) {
    const uint8_t around = std::max(above[x], below[x]);
    paler[x] = static_cast<uint8_t>(std::max(greys[x], around) - around);
    most = std::max(most, paler[x]);
  }
  return most;
}

IP_WIDE_LOOPS
void OpenNecksOfRow(const uint8_t* greys, const uint8_t* paler, size_t width, uint8_t* to) {
  for (size_t x = 2; x + 2 < width; ++x) {
    const uint8_t grey = greys[x], is_by = paler[x];
    const uint8_t beside = std::min(paler[x - 1] >= kPaler ? greys[x - 2] : greys[x - 1],
                                    paler[x + 1] >= kPaler ? greys[x + 2] : greys[x + 1]);
    const auto darker = static_cast<uint8_t>(std::max(beside, grey) - grey);
    const auto left = static_cast<uint8_t>(UINT8_MAX - grey);
    const bool is_neck = (is_by >= kPaler) & (darker >= kDarker);
    to[x] = static_cast<uint8_t>(grey + (is_neck ? std::min(is_by, left) : 0));
  }
}

// On a screen, nothing but a paler pixel, or two side by side, stand between the stem and the dot
// of a small i. They would join them.
void OpenNecks(Pix* plain) {
  const auto width = static_cast<size_t>(pixGetWidth(plain));
  std::vector<uint8_t> greys(width), paler(width);
  for (int32_t y = 1; y + 1 < pixGetHeight(plain); ++y) {
    uint8_t* const row = PlainRow(plain, y);
    const uint8_t *const above = PlainRow(plain, y - 1), *const below = PlainRow(plain, y + 1);
    if (ComparePixels(row, above, below, width, paler.data()) < kPaler) continue;
    std::copy_n(row, width, greys.begin());
    OpenNecksOfRow(greys.data(), paler.data(), width, row);
  }
}

// The shares of four rows in one between them.
IP_WIDE_LOOPS
void JoinRows(const std::array<const int32_t*, 4>& rows, std::array<int16_t, 4> shares,
              int32_t width, uint8_t* to) {
  const auto [a, b, c, d] = rows;
  for (int32_t x = 0; x < width; ++x) {
    const int32_t sum = shares[0] * a[x] + shares[1] * b[x] + shares[2] * c[x] + shares[3] * d[x];
    const auto whole = static_cast<int16_t>(sum >> 2 * kBits);
    to[x] = static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(whole, 0), 255));
  }
}

// Some columns of the enlarged picture, and the pixels of the original that they are made of. Most
// of a page is even paper, which stays as it is.
struct Strip {
  int32_t left, width;
  int32_t first, last;  // in the original

  uint8_t grey = 0;       // of the first pixel in the row that was looked at last
  int32_t even_rows = 0;  // so many up to there have no other grey
  int32_t next = -1;      // row of the original that isn't stretched yet

  void LookAt(const uint8_t* row) {
    const bool is_even = std::memcmp(row + first, row + first + 1, Size(last - first)) == 0;
    even_rows = !is_even ? 0 : row[first] == grey ? even_rows + 1 : 1;
    grey = row[first];
  }
};

std::vector<Strip> StripsOf(const std::vector<Between>& across, int32_t width, int32_t original) {
  constexpr int32_t kWidth = 128;
  static_assert(kWidth % kAtOnce == 0);
  std::vector<Strip> strips;
  for (int32_t left = 0; left < width; left += kWidth) {
    const int32_t end = std::min(left + kWidth, width);
    strips.push_back({.left = left,
                      .width = end - left,
                      .first = std::max(across[Size(left)].first, 0),
                      .last = std::min(across[Size(end - 1)].first + 3, original - 1)});
  }
  return strips;
}

PixPointer Enlarged(PixPointer grey, int32_t width, int32_t height) {
  constexpr int32_t kAround = 4;  // rows that one between them is made of
  const int32_t original_width = pixGetWidth(grey.get());
  const int32_t last_row = pixGetHeight(grey.get()) - 1;
  std::vector<Between> across = PlacesOf(width, original_width);
  while (across.size() % kAtOnce != 0) across.push_back(across.back());
  const std::vector<Between> down = PlacesOf(height, last_row + 1);
  std::vector<Strip> strips = StripsOf(across, width, original_width);
  const PixPointer source = PlainOfLast(std::move(grey));
  OpenNecks(source.get());
  PixPointer result = Checked(pixCreateNoInit(width, height, 8));
  // The last rows that were needed; the originals with one pixel before and two behind.
  std::array<std::vector<int16_t>, kAround> originals;
  std::array<std::vector<int32_t>, kAround> stretched;
  for (std::vector<int16_t>& row : originals) row.resize(Size(original_width) + 3);
  for (std::vector<int32_t>& row : stretched) row.resize(across.size());
  int32_t next = -1;  // row of the original
  for (int32_t y = 0; y < height; ++y) {
    const auto [first, shares] = down[Size(y)];
    for (; next < first + kAround; ++next) {
      const uint8_t* const row = PlainRow(source.get(), std::clamp(next, 0, last_row));
      std::vector<int16_t>& original = originals[Size(next & 3)];
      std::copy_n(row, original_width, original.begin() + 1);
      original.front() = row[0];
      std::fill_n(original.end() - 2, 2, row[original_width - 1]);
      for (Strip& strip : strips) strip.LookAt(row);
    }
    uint8_t* const to = PlainRow(result.get(), y);
    int32_t joined = 0;  // so many columns are done
    const auto join_up_to = [&, top = first](int32_t end) {
      const auto row = [&](int32_t i) { return &stretched[Size((top + i) & 3)][Size(joined)]; };
      if (joined < end) {
        JoinRows({row(0), row(1), row(2), row(3)}, shares, end - joined, to + joined);
      }
    };
    for (Strip& strip : strips) {
      const size_t left = Size(strip.left);
      if (strip.even_rows >= kAround) {
        join_up_to(strip.left);
        std::fill_n(to + left, strip.width, strip.grey);
        joined = strip.left + strip.width;
        continue;
      }
      for (strip.next = std::max(strip.next, first); strip.next < next; ++strip.next) {
        const size_t row = Size(strip.next & 3);
        Stretch(&originals[row][1], &across[left], Size(strip.width), &stretched[row][left]);
      }
    }
    join_up_to(width);
  }
  return result;
}

}  // namespace

PixPointer Scaled(PixPointer picture, double x_scale, double y_scale) {
  PixPointer scaled = ScaledToPlain(std::move(picture), x_scale, y_scale);
  if (pixGetDepth(scaled.get()) == 8) TurnFromPlain(scaled.get());
  return scaled;
}

PixPointer ScaledToPlain(PixPointer picture, double x_scale, double y_scale) {
  const auto x = static_cast<float>(x_scale), y = static_cast<float>(y_scale);
  if (pixGetDepth(picture.get()) == 1) {
    if (x >= 1 && y >= 1) return Checked(pixScaleBySampling(picture.get(), x, y));
    picture = Checked(pixConvert1To8(nullptr, picture.get(), kPaper, 0));
  }
  if (x < 1 || y < 1) {
    PixPointer smaller = Checked(pixScaleGeneral(picture.get(), x, y, 0.0f, 0));
    TurnToPlain(smaller.get());
    return smaller;
  }
  const auto width = static_cast<int32_t>(pixGetWidth(picture.get()) * x_scale);
  const auto height = static_cast<int32_t>(pixGetHeight(picture.get()) * y_scale);
  return Enlarged(std::move(picture), width, height);
}

}  // namespace dorvane
