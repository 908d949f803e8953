#include "ipcore/ip_turn.h"

#include <algorithm>
#include <array>

#include "ipcore/ip_depth.h"

namespace dorvane {
namespace {

// Every second group of `bits` bits of a word, the last one first.
constexpr uint32_t EverySecond(int bits) {
  return ~0u / ((1u << bits) + 1);
}

template <int kDepth>
uint32_t ReversePixels(uint32_t word) {
  word = __builtin_bswap32(word);
  for (int bits = 4; bits >= kDepth; bits /= 2) {
    word = (word >> bits & EverySecond(bits)) | (word & EverySecond(bits)) << bits;
  }
  return word;
}

// `width` in pixels. The bits after the last pixel become 0.
template <int kDepth>
void ReverseRow(const uint32_t* source, uint32_t* destination, int64_t width) {
  const int64_t count = IpRowWords(width, kDepth);
  for (int64_t i = 0; i < count; ++i) destination[count - 1 - i] = ReversePixels<kDepth>(source[i]);
  const int unused = static_cast<int>(count * 32 - width * kDepth);
  if (unused == 0) return;
  for (int64_t i = 0; i + 1 < count; ++i) {
    destination[i] = destination[i] << unused | destination[i + 1] >> (32 - unused);
  }
  destination[count - 1] <<= unused;
}

template <int kDepth>
IpStatus TurnRows(IpContext* context, IpRows destination, IpSourceRows source, int64_t width,
                  int64_t height) {
  for (int64_t y = 0; y < height; ++y) {
    ReverseRow<kDepth>(source[y], destination[height - 1 - y], width);
    if (IpCancelled(context)) return kIpCancelled;
  }
  return kIpOk;
}

template <int kDepth>
IpStatus TurnInPlace(IpContext* context, IpRows image, int64_t width, int64_t height) {
  const auto count = static_cast<size_t>(IpRowWords(width, kDepth));
  const IpWork<uint32_t> scratch(context, count);
  if (!scratch) return kIpNoMemory;
  for (int64_t upper = 0, lower = height - 1; upper <= lower; ++upper, --lower) {
    ReverseRow<kDepth>(image[upper], scratch.get(), width);
    if (upper < lower) ReverseRow<kDepth>(image[lower], image[upper], width);
    std::copy_n(scratch.get(), count, image[lower]);
    if (IpCancelled(context)) return kIpCancelled;
  }
  return kIpOk;
}

// As many rows of one word as a word has pixels.
template <int kDepth>
using Square = std::array<uint32_t, 32 / kDepth>;

// Mirrors a square at its diagonal: the quarters beside the diagonal change places, then those of
// every quarter, down to single pixels.
template <int kDepth>
void Transpose(Square<kDepth>& rows) {
  constexpr int kSide = 32 / kDepth;
  for (int half = kSide / 2; half > 0; half /= 2) {
    const int bits = half * kDepth;
    for (int block = 0; block < kSide; block += 2 * half) {
      for (int i = block; i < block + half; ++i) {
        const uint32_t swapped = (rows[i] ^ rows[i + half] >> bits) & EverySecond(bits);
        rows[i] ^= swapped;
        rows[i + half] ^= swapped << bits;
      }
    }
  }
}

// Turns bands of as many source rows as a destination word has pixels. `source` is the first
// band's first row and `destination` the row that the source's first column becomes; a step leads
// to the next row of either, in words.
template <int kDepth>
IpStatus TurnBands(IpContext* context, uint32_t* destination, int64_t destination_step,
                   const uint32_t* source, int64_t source_step, int64_t width, int64_t height) {
  constexpr int kSide = 32 / kDepth;
  for (int64_t band = 0; band < IpRowWords(height, kDepth); ++band) {
    uint32_t* turned = destination + band;
    for (int64_t x = 0; x < width; x += kSide) {
      Square<kDepth> square;
      const uint32_t* column = source + x / kSide;
      for (uint32_t& row : square) {
        row = *column;
        column += source_step;
      }
      Transpose<kDepth>(square);
      for (int64_t i = 0; i < std::min<int64_t>(kSide, width - x); ++i) {
        *turned = square[static_cast<size_t>(i)];
        turned += destination_step;
      }
    }
    source += kSide * source_step;
    if (IpCancelled(context)) return kIpCancelled;
  }
  return kIpOk;
}

// Hands `turn` the image's own size, once it is known to be there in both buffers.
template <typename Turn>
IpStatus TurnImage(IpContext* context, IpRows destination, IpSourceRows source, int32_t full_width,
                   int32_t full_height, int depth, bool quarter, const Turn& turn) {
  return IpForDepth(depth, [&](auto kDepth) -> IpStatus {
    const int64_t width = int64_t{full_width} - 2 * kIpMargin;
    const int64_t height = int64_t{full_height} - 2 * kIpMargin;
    if (width < 0 || height < 0 || !source.Hold(width, kDepth) ||
        !destination.Hold(quarter ? height : width, kDepth)) {
      return kIpBadArgument;
    }
    if (context == nullptr) return kIpNoMemory;
    return turn(kDepth, destination.Inside(kDepth), source.Inside(kDepth), width, height);
  });
}

}  // namespace

IpStatus IpRotate180(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                     int32_t height, int depth) {
  return TurnImage(context, destination, source, width, height, depth, false,
                   [&](auto kDepth, IpRows to, IpSourceRows from, int64_t w, int64_t h) {
                     return to.first == from.first ? TurnInPlace<kDepth>(context, to, w, h)
                                                   : TurnRows<kDepth>(context, to, from, w, h);
                   });
}

IpStatus IpRotate90Ccw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                       int32_t height, int depth) {
  return TurnImage(context, destination, source, width, height, depth, true,
                   [&](auto kDepth, IpRows to, IpSourceRows from, int64_t w, int64_t h) {
                     return TurnBands<kDepth>(context, to[w - 1], -int64_t{to.stride / 4}, from[0],
                                              from.stride / 4, w, h);
                   });
}

IpStatus IpRotate90Cw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                      int32_t height, int depth) {
  return TurnImage(context, destination, source, width, height, depth, true,
                   [&](auto kDepth, IpRows to, IpSourceRows from, int64_t w, int64_t h) {
                     return TurnBands<kDepth>(context, to[0], to.stride / 4, from[h - 1],
                                              -int64_t{from.stride / 4}, w, h);
                   });
}

}  // namespace dorvane
