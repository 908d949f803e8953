#include "ipcore/ip_run_maps.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace dorvane {
namespace {

constexpr int kMapDepth = 8;
constexpr int kGreyDepth = 4;
constexpr int kLongestRun = 255;

// The size of the image inside a border; false when there is nothing to do.
struct InnerSize {
  InnerSize(int32_t full_width, int32_t full_height)
      : width(full_width - 2 * kIpMargin), height(full_height - 2 * kIpMargin) {}
  bool IsEmpty() const { return width < 1 || height < 1; }

  int32_t width, height;
};

// Calls run(first, end) for every black run of a row.
template <typename Run>
void ForEachRun(const uint32_t* row, int32_t width, Run run) {
  const int64_t words = IpRowWords(width);
  int64_t start = -1;  // of the open run
  for (int64_t i = 0; i < words; ++i) {
    const uint32_t word = i + 1 < words ? row[i] : row[i] & IpLastWordMask(width);
    if (word == (start < 0 ? 0 : ~0u)) continue;
    for (int bit = 0; bit < 32;) {
      const uint32_t rest = word << bit;
      bit += start < 0 ? std::countl_zero(rest) : std::countl_one(rest);
      if (bit >= 32) break;
      if (start < 0) {
        start = 32 * i + bit;
      } else {
        run(start, 32 * i + bit);
        start = -1;
      }
    }
  }
  if (start >= 0) run(start, int64_t{width});
}

// Turns the first four pixels of a word into four bytes of 0 or 255.
uint32_t SpreadPixels(uint32_t word) {
  return ((word >> 28) * 0x00204081 & 0x01010101) * 0xFF;
}

// The pixels of one word, black where black(first[x], second[x]) holds for the bytes of two maps.
template <typename Black>
uint32_t ComparePixels(const uint8_t* first, const uint8_t* second, int32_t bytes, Black black) {
  alignas(uint32_t) uint8_t answers[32] = {};
  if (bytes == 32) {
    for (int i = 0; i < 32; ++i) answers[i] = black(first[i], second[i]);
  } else {
    for (int32_t i = 0; i < bytes; ++i) answers[i] = black(first[i], second[i]);
  }
  uint32_t four_answers[8];
  std::memcpy(four_answers, answers, sizeof(answers));
  uint32_t pixels = 0;
  for (const uint32_t four : four_answers) pixels = pixels << 4 | (four * 0x01020408 >> 24 & 0xF);
  return pixels;
}

template <int kFactor>
IpStatus ReduceToGrey(IpRows destination, InnerSize size, IpSourceRows source) {
  if (size.IsEmpty()) return kIpOk;
  if (!destination.Hold(size.width, kGreyDepth) || !source.Hold(int64_t{size.width} * kFactor)) {
    return kIpBadArgument;
  }
  constexpr int kBlockPixels = kFactor * kFactor, kPixelsPerWord = 32 / kGreyDepth;
  for (int32_t y = 0; y < size.height; ++y) {
    const uint32_t* blocks = source.Inside()[int64_t{y} * kFactor];
    uint32_t* row = destination.Inside(kGreyDepth)[y];
    for (int32_t x = 0; x < size.width; x += kPixelsPerWord) {
      uint32_t pixels = 0;
      for (int i = 0; i < std::min(kPixelsPerWord, size.width - x); ++i) {
        const int64_t column = int64_t{x + i} * kFactor;
        int black = 0;
        for (int line = 0; line < kFactor; ++line) {
          const uint32_t word = blocks[column / 32 + int64_t{source.stride / 4} * line];
          black += std::popcount(word << column % 32 >> (32 - kFactor));
        }
        const uint32_t grey = 15u * static_cast<uint32_t>(kBlockPixels - black) / kBlockPixels;
        pixels |= grey << (32 - kGreyDepth - i * kGreyDepth);
      }
      row[x / kPixelsPerWord] = pixels;
    }
  }
  return kIpOk;
}

}  // namespace

IpStatus IpRowRunLengthMap(IpContext*, IpSourceRows source, int32_t full_width, int32_t full_height,
                           IpRows map) {
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!source.Hold(size.width) || !map.Hold(size.width, kMapDepth)) return kIpBadArgument;
  const int64_t map_words = IpRowWords(size.width, kMapDepth);
  const IpRowConverter to_library_order = IpSelectRowConverter(false);

  for (int32_t y = 0; y < size.height; ++y) {
    uint32_t* row = map.Inside(kMapDepth)[y];
    auto* bytes = reinterpret_cast<uint8_t*>(row);
    std::fill_n(row, map_words, 0);
    ForEachRun(source.Inside()[y], size.width, [&](int64_t first, int64_t end) {
      std::memset(bytes + first, static_cast<int>(std::min<int64_t>(end - first, kLongestRun)),
                  static_cast<size_t>(end - first));
    });
    to_library_order(row, row, static_cast<size_t>(map_words));
  }
  return kIpOk;
}

// Downwards, every black pixel counts the run so far; upwards, the count of the run's last pixel
// spreads over the run. Bytes are alike in either pass, so their order in a word does not matter.
IpStatus IpColumnRunLengthMap(IpContext*, IpSourceRows source, int32_t full_width,
                              int32_t full_height, IpRows map) {
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!source.Hold(size.width) || !map.Hold(size.width, kMapDepth)) return kIpBadArgument;
  const int64_t map_words = IpRowWords(size.width, kMapDepth);
  const auto lengths_of = [&](int32_t y) {
    return reinterpret_cast<uint8_t*>(map.Inside(kMapDepth)[y]);
  };

  for (int32_t y = 0; y < size.height; ++y) {
    const uint32_t* pixels = source.Inside()[y];
    uint32_t* row = map.Inside(kMapDepth)[y];
    for (int64_t i = 0; i < map_words; i += 8) {
      uint32_t word = pixels[i / 8];
      for (int64_t j = i; j < std::min(i + 8, map_words); ++j, word <<= 4) {
        row[j] = SpreadPixels(word);
      }
    }
    row[map_words - 1] &= IpLastWordMask(size.width, kMapDepth);

    uint8_t* lengths = lengths_of(y);
    if (y == 0) {
      for (int64_t x = 0; x < 4 * map_words; ++x) lengths[x] &= 1;
    } else {
      const uint8_t* above = lengths_of(y - 1);
      for (int64_t x = 0; x < 4 * map_words; ++x) {
        lengths[x] &= static_cast<uint8_t>(above[x] + (above[x] < kLongestRun));
      }
    }
  }
  for (int32_t y = size.height - 2; y >= 0; --y) {
    uint8_t* lengths = lengths_of(y);
    const uint8_t* below = lengths_of(y + 1);
    for (int64_t x = 0; x < 4 * map_words; ++x) {
      const uint8_t of_below = below[x];
      lengths[x] = std::max<uint8_t>(lengths[x], lengths[x] != 0 ? of_below : 0);
    }
  }
  return kIpOk;
}

IpStatus IpCompareMapsRatio(IpContext*, IpSourceRows map_a, uint32_t term_a, IpSourceRows map_b,
                            uint32_t term_b, int32_t full_width, int32_t full_height, int depth,
                            IpRows destination) {
  if (depth != kMapDepth) return kIpBadDepth;
  if (term_a == 0 && term_b == 0) return kIpBadArgument;
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!map_a.Hold(size.width, kMapDepth) || !map_b.Hold(size.width, kMapDepth) ||
      !destination.Hold(size.width)) {
    return kIpBadArgument;
  }
  // The map with the smaller term is scaled down to the other one's measure.
  const bool scale_a = term_a < term_b;
  const auto share =
      static_cast<uint32_t>((uint64_t{std::min(term_a, term_b)} << 16) / std::max(term_a, term_b));
  for (int32_t y = 0; y < size.height; ++y) {
    const auto* a = reinterpret_cast<const uint8_t*>(map_a.Inside(kMapDepth)[y]);
    const auto* b = reinterpret_cast<const uint8_t*>(map_b.Inside(kMapDepth)[y]);
    uint32_t* row = destination.Inside()[y];
    for (int32_t x = 0; x < size.width; x += 32) {
      const int32_t bytes = std::min<int32_t>(32, (size.width - x + 3) / 4 * 4);
      row[x / 32] = scale_a ? ComparePixels(b + x, a + x, bytes,
                                            [=](uint32_t of_b, uint32_t of_a) {
                                              return of_b < (of_a * share >> 16);
                                            })
                            : ComparePixels(b + x, a + x, bytes, [=](uint32_t of_b, uint32_t of_a) {
                                return (of_b * share >> 16) < of_a;
                              });
    }
    row[IpRowWords(size.width) - 1] &= IpLastWordMask(size.width);
  }
  return kIpOk;
}

IpStatus IpReduceToGrey2(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<2>(destination, InnerSize(full_width, full_height), source);
}

IpStatus IpReduceToGrey4(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<4>(destination, InnerSize(full_width, full_height), source);
}

IpStatus IpReduceToGrey8(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<8>(destination, InnerSize(full_width, full_height), source);
}

}  // namespace dorvane
