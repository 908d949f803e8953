#include "ipcore/ip_subsample.h"

#include <algorithm>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// Every pair of pixels joined into one; the result is in the lower half.
uint32_t JoinPairs(uint32_t pixels) {
  pixels = (pixels | pixels >> 1) & 0x55555555u;
  pixels = (pixels | pixels >> 1) & 0x33333333u;
  pixels = (pixels | pixels >> 2) & 0x0F0F0F0Fu;
  pixels = (pixels | pixels >> 4) & 0x00FF00FFu;
  return (pixels | pixels >> 8) & 0x0000FFFFu;
}

// One word made of four: each is joined to 2 pixels in every byte, then the pixels of all four are
// sorted at once.
uint32_t JoinFours(const uint32_t* source) {
  uint32_t joined = 0;
  for (int i = 0; i < 4; ++i) {
    uint32_t pixels = source[i];
    pixels |= pixels >> 1;
    pixels = (pixels | pixels >> 2) & 0x11111111u;
    pixels = (pixels | pixels >> 3) & 0x03030303u;
    joined = joined << 2 | pixels;
  }
  uint32_t changes = (joined ^ joined >> 6) & 0x00CC00CCu;
  joined ^= changes ^ changes << 6;
  changes = (joined ^ joined >> 12) & 0x0000F0F0u;
  return joined ^ changes ^ changes << 12;
}

// One word made of eight: each is joined to a pixel in every byte, and a product gathers these in
// its highest one.
uint32_t JoinEights(const uint32_t* source) {
  uint32_t joined = 0;
  for (int i = 0; i < 8; ++i) {
    uint32_t pixels = source[i];
    pixels |= pixels >> 1;
    pixels |= pixels >> 2;
    pixels = (pixels | pixels >> 4) & 0x01010101u;
    joined = joined << 4 | (pixels * 0x01020408u >> 24 & 15);
  }
  return joined;
}

// One word made of `factor` words.
template <int kFactor>
uint32_t Join(const uint32_t* source) {
  if constexpr (kFactor == 1) {
    return *source;
  } else if constexpr (kFactor == 4) {
    return JoinFours(source);
  } else if constexpr (kFactor == 8) {
    return JoinEights(source);
  } else {
    return JoinPairs(Join<kFactor / 2>(source)) << 16 |
           JoinPairs(Join<kFactor / 2>(source + kFactor / 2));
  }
}

template <int kFactor>
void JoinRows(IpRows destination, int64_t pixel_count, int64_t row_count, IpSourceRows source) {
  const int64_t full_words = pixel_count / 32;
  const int64_t rest = IpRowWords(pixel_count * kFactor) - full_words * kFactor;
  for (int64_t y = 0; y < row_count; ++y) {
    const uint32_t* from = source[y];
    uint32_t* to = destination[y];
    for (int64_t i = 0; i < full_words; ++i, from += kFactor) to[i] = Join<kFactor>(from);
    if (rest == 0) continue;
    uint32_t last[kFactor] = {};
    std::copy_n(from, rest, last);
    to[full_words] = Join<kFactor>(last) & IpLastWordMask(pixel_count);
  }
}

}  // namespace

IP_WIDE_LOOPS
IpStatus IpSubsample2(IpContext*, IpRows destination, int32_t pixel_count, int32_t row_count,
                      IpSourceRows source, int factor) {
  if (pixel_count < 1) return kIpOk;
  if (!destination.Hold(pixel_count) || !source.Hold(pixel_count, factor)) return kIpBadArgument;
  switch (factor) {
    case 2:
      return JoinRows<2>(destination, pixel_count, row_count, source), kIpOk;
    case 4:
      return JoinRows<4>(destination, pixel_count, row_count, source), kIpOk;
    case 8:
      return JoinRows<8>(destination, pixel_count, row_count, source), kIpOk;
    case 16:
      return JoinRows<16>(destination, pixel_count, row_count, source), kIpOk;
    case 32:
      return JoinRows<32>(destination, pixel_count, row_count, source), kIpOk;
    default:
      return kIpBadDepth;
  }
}

}  // namespace dorvane
