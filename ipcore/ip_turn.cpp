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

// Turns a square of pixels, one word a row, about its diagonal: the off-diagonal quarters change
// places, then those of every quarter, down to single pixels.
template <int kDepth>
using Square = std::array<uint32_t, 32 / kDepth>;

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

bool SizesFit(IpRows destination, IpSourceRows source, int64_t width, int64_t height,
              int64_t turned_width, int depth) {
  return width >= 0 && height >= 0 && source.Hold(width, depth) &&
         destination.Hold(turned_width, depth);
}

}  // namespace

IpStatus IpRotate180(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                     int32_t height, int depth) {
  return IpForDepth(depth, [&](auto kDepth) -> IpStatus {
    const int64_t w = int64_t{width} - 2 * kIpMargin;
    const int64_t h = int64_t{height} - 2 * kIpMargin;
    if (!SizesFit(destination, source, w, h, w, kDepth)) return kIpBadArgument;
    const IpRows target = destination.Inside(kDepth);
    const IpSourceRows image = source.Inside(kDepth);
    return target.first == image.first ? TurnInPlace<kDepth>(context, target, w, h)
                                       : TurnRows<kDepth>(context, target, image, w, h);
  });
}

IpStatus IpRotate90Ccw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                       int32_t height, int depth) {
  return IpForDepth(depth, [&](auto kDepth) -> IpStatus {
    const int64_t w = int64_t{width} - 2 * kIpMargin;
    const int64_t h = int64_t{height} - 2 * kIpMargin;
    if (!SizesFit(destination, source, w, h, h, kDepth)) return kIpBadArgument;
    const int64_t step = destination.stride / 4;
    return TurnBands<kDepth>(context, destination.Inside(kDepth)[w - 1], -step,
                             source.Inside(kDepth)[0], source.stride / 4, w, h);
  });
}

IpStatus IpRotate90Cw(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                      int32_t height, int depth) {
  return IpForDepth(depth, [&](auto kDepth) -> IpStatus {
    const int64_t w = int64_t{width} - 2 * kIpMargin;
    const int64_t h = int64_t{height} - 2 * kIpMargin;
    if (!SizesFit(destination, source, w, h, h, kDepth)) return kIpBadArgument;
    const int64_t step = source.stride / 4;
    return TurnBands<kDepth>(context, destination.Inside(kDepth)[0], destination.stride / 4,
                             source.Inside(kDepth)[h - 1], -step, w, h);
  });
}

}  // namespace dorvane
